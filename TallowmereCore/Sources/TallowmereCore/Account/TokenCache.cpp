#include "Account/TokenCache.h"

#include "Support/MainThread.h"

TokenCache::TokenCache(std::unique_ptr<TokenStore> store, std::chrono::duration<double> retryAfter)
    : store(std::move(store)), retryAfter(retryAfter), queue(u"tallowmere.keyring"_s) {}

bool TokenCache::isDue() const {
    return !known || (known->retryAt && std::chrono::steady_clock::now() >= *known->retryAt);
}

std::optional<QString> TokenCache::token() {
    std::unique_lock guard(lock);
    if (isDue()) {
        if (!MainThread::isCurrent()) {
            guard.unlock();
            queue.sync([this] { ask(); });
            guard.lock();
        } else if (!isAsking) {
            isAsking = true;
            queue.async([this] { ask(); });
        }
    }
    return known ? known->token : std::nullopt;
}

void TokenCache::ask() {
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
        if (reading.outcome == Secrets::Reading::refused)
            known->retryAt =
                std::chrono::steady_clock::now() + std::chrono::duration_cast<Moment::duration>(retryAfter);
    }
    announce();
}

bool TokenCache::isRefused() const {
    const std::lock_guard guard(lock);
    return known && known->retryAt;
}

void TokenCache::set(const std::optional<QString>& token) {
    std::unique_lock guard(lock);
    replace(token, guard);
}

void TokenCache::forget(const QString& token) {
    std::unique_lock guard(lock);
    if (known && known->token == token) replace(std::nullopt, guard);
}

void TokenCache::replace(const std::optional<QString>& token, std::unique_lock<std::mutex>& guard) {
    known = Known{token};
    ++changes;
    store->distrust();  // in case the program ends before the keyring has answered
    queue.async([this, token] {
        if (token)
            store->write(*token);
        else
            store->remove();
    });
    guard.unlock();
    if (!MainThread::isCurrent()) queue.sync([] {});
    announce();
}

void TokenCache::setObserver(std::function<void()> callback) {
    *observer = std::move(callback);
}

void TokenCache::announce() {
    MainThread::post([weak = std::weak_ptr(observer)] {
        const auto observer = weak.lock();
        if (observer && *observer) (*observer)();
    });
}
