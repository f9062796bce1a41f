#include "Account/TokenCache.h"

#include "Support/MainThread.h"
#include "Support/WorkQueue.h"

namespace {

using Clock = std::chrono::steady_clock;

// All calls to the keyring, in the order in which they were asked for. Never destroyed, since it may be stuck
// when the program ends. What was not done by then is noted in the preferences (see TokenStore).
WorkQueue& queue() {
    static auto* const instance = new WorkQueue(u"tallowmere.keyring"_s);
    return *instance;
}

}  // namespace

// Shared with the queue.
struct TokenCache::State : std::enable_shared_from_this<State> {
    struct Known {
        std::optional<QString> token;
        std::optional<Clock::time_point> retryAt;  // when the keyring refused
    };

    std::unique_ptr<TokenStore> store;
    Clock::duration retryAfter;
    std::function<void()> observer;  // touched on the main thread only

    std::mutex lock;  // guards what follows, never during a call to the keyring
    std::optional<Known> known;
    int changes = 0;
    bool isAsking = false;  // for the main thread

    bool isDue() const { return !known || (known->retryAt && Clock::now() >= *known->retryAt); }

    // On the queue.
    void ask() {
        int before = 0;
        {
            const std::lock_guard guard(lock);
            isAsking = false;
            if (!isDue()) return;
            before = changes;
        }
        const auto reading = store->read();
        {
            const std::lock_guard guard(lock);
            if (changes != before) return;  // it was set meanwhile
            known = Known();
            if (reading.outcome == Secrets::Reading::found) known->token = reading.secret;
            if (reading.outcome == Secrets::Reading::refused) known->retryAt = Clock::now() + retryAfter;
        }
        announce();
    }

    void replace(const std::optional<QString>& token, std::unique_lock<std::mutex> guard) {
        known = Known{token};
        ++changes;
        store->distrust();  // in case the program ends before the keyring has answered
        queue().async([self = shared_from_this(), token] {
            if (token)
                self->store->write(*token);
            else
                self->store->remove();
        });
        guard.unlock();
        if (!MainThread::isCurrent()) queue().sync([] {});
        announce();
    }

    void announce() {
        MainThread::post([weak = weak_from_this()] {
            const auto self = weak.lock();
            if (self && self->observer) self->observer();
        });
    }
};

TokenCache::TokenCache(std::unique_ptr<TokenStore> store, std::chrono::duration<double> retryAfter)
    : state(std::make_shared<State>()) {
    state->store = std::move(store);
    state->retryAfter = std::chrono::duration_cast<Clock::duration>(retryAfter);
}

TokenCache::~TokenCache() {
    state->observer = nullptr;
}

std::optional<QString> TokenCache::token() {
    std::unique_lock guard(state->lock);
    if (state->isDue()) {
        if (!MainThread::isCurrent()) {
            guard.unlock();
            queue().sync([this] { state->ask(); });
            guard.lock();
        } else if (!state->isAsking) {
            state->isAsking = true;
            queue().async([state = state] { state->ask(); });
        }
    }
    return state->known ? state->known->token : std::nullopt;
}

bool TokenCache::isRefused() const {
    const std::lock_guard guard(state->lock);
    return state->known && state->known->retryAt;
}

bool TokenCache::isMissing() const {
    const std::lock_guard guard(state->lock);
    return state->known && !state->known->token && !state->known->retryAt;
}

void TokenCache::set(const std::optional<QString>& token) {
    state->replace(token, std::unique_lock(state->lock));
}

void TokenCache::forget(const QString& token) {
    std::unique_lock guard(state->lock);
    if (state->known && state->known->token == token) state->replace(std::nullopt, std::move(guard));
}

void TokenCache::setObserver(std::function<void()> observer) {
    state->observer = std::move(observer);
}
