/*
 * Pairs new phones by asking the server again and again while a code is shown. start() opens a
 * pairing, refresh() sends ask() to a serial queue, and take() brings the answer into the members
 * on the main thread and sets the timer for the next round. The members belong to the main thread;
 * the queue works on copies. Since answers come late, each request carries the count of pairings
 * or accounts it was made under, and is not taken over once that count has moved on.
 */
#include "Model/PhonePairing.h"

#include "Support/MainThread.h"
#include "Support/WorkQueue.h"

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 5min;
constexpr double shortestCode = 25;  // seconds: scanning takes its time

// One request after the other. Never destroyed, since one may be under way when the program ends.
WorkQueue& requests() {
    static auto* const queue = new WorkQueue(u"tallowmere.pair"_s);
    return *queue;
}

void cancel(const std::shared_ptr<AccountClient>& account, const QString& code) {
    requests().async([account, code] {
        try {
            account->cancelPairCode(code);
        } catch (const std::exception&) {
            // It runs out by itself.
        }
    });
}

}  // namespace

// What one round brings back from the queue. No `phones` means that the list could not be fetched,
// which is different from an empty list.
struct PhonePairing::Answer {
    std::optional<QList<Phone>> phones;
    std::optional<AccountClient::PairCode> code;
    std::optional<LText> error;  // why there is no code
};

PhonePairing::PhonePairing(std::shared_ptr<AccountClient> account, std::function<bool()> isPossible,
                           std::chrono::milliseconds pause)
    : account(std::move(account)), isPossible(std::move(isPossible)), pause(pause) {
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, [this] { refresh(); });
}

void PhonePairing::load() {
    if (!isPossible()) return showPhones({});
    // The queue holds the account itself, so a request can finish after this object is gone;
    // `self` is used on the main thread only.
    requests().async([account = account, self = QPointer(this), number = accounts] {
        std::optional<QList<Phone>> phones;
        try {
            phones = account->phones();
        } catch (const std::exception&) {
            // Said below.
        }
        MainThread::post(self, [self, number, phones] {
            // forget() may have run meanwhile, and then the list belongs to another account. After
            // a failure the old list stays and only the error is added.
            if (number != self->accounts || !self->isPossible()) return;
            if (phones) return self->showPhones(*phones);
            self->phonesError_ = text("Liste der Handys gerade nicht abrufbar (kein Netz?).",
                                      "Phone list not available right now (no network?).");
            emit self->changed();
        });
    });
}

void PhonePairing::showPhones(const QList<Phone>& phones) {
    if (phones == phones_ && !phonesError_) return;
    phones_ = phones;
    phonesError_.reset();
    emit changed();
}

void PhonePairing::start() {
    if (!isPossible()) return;
    // Ends an earlier pairing first: its code is cancelled and its late answers no longer count.
    stop();
    running = true;
    known.reset();
    newPhone_.reset();
    end = std::chrono::steady_clock::now() + patience;
    emit changed();
    refresh();
}

void PhonePairing::stop() {
    timer.stop();
    // From here on an answer under way is for an earlier pairing; refresh() then cancels the code
    // it brings, if that is a new one.
    ++pairings;
    if (code_) cancel(account, code_->code);
    code_.reset();
    codeError_.reset();
    if (std::exchange(running, false)) emit changed();
}

void PhonePairing::refresh() {
    if (!running) return;
    if (!isPossible() || std::chrono::steady_clock::now() >= end) return stop();
    // A code with 30 seconds left stays, one with 20 is replaced, so that nobody scans a code that
    // runs out in their hands.
    const bool isFresh = code_ && code_->expiresAt - secondsSince1970(currentDate()) >= shortestCode;
    requests().async(
        [account = account, self = QPointer(this), number = pairings, known = known, code = code_, isFresh] {
            const Answer answer = ask(*account, known, code, isFresh);
            // Posted without `self` as receiver, since a new code must be cancelled even if this
            // object no longer exists. A fresh one was in `code_` already, and stop() has
            // cancelled that.
            MainThread::post([self, account, number, answer, isFresh] {
                if (self && self->pairings == number) return self->take(answer);
                // The pairing that it was for is over.
                if (answer.code && !isFresh) cancel(account, answer.code->code);
            });
        });
}

// First the phones: whoever has an old one would be told that it is new.
PhonePairing::Answer PhonePairing::ask(AccountClient& account, const std::optional<QSet<QString>>& known,
                                       const std::optional<AccountClient::PairCode>& code, bool isFresh) {
    Answer answer;
    try {
        answer.phones = account.phones();
    } catch (const std::exception& error) {
        answer.error = errorText(error);
    }
    // A fresh code stays on show even if the phones could not be fetched just now.
    if (isFresh) {
        answer.code = code;
        return answer;
    }
    // Without any list to compare with, a new phone could not be told from an old one, so no code
    // is asked for yet.
    if (!known && !answer.phones) return answer;
    try {
        answer.code = account.pairCode(code ? std::optional(code->code) : std::nullopt);
    } catch (const std::exception& error) {
        answer.error = errorText(error);
    }
    return answer;
}

void PhonePairing::take(const Answer& answer) {
    // A missing code does not end the pairing: the error is shown, and the timer below leads to
    // another try until the time is up.
    code_ = answer.code;
    codeError_.reset();
    if (!code_)
        codeError_ = text("Kein Koppel-Code vom Server: %1", "No pairing code from the server: %1",
                          answer.error.value_or(text("?", "?")));
    if (answer.phones) {
        showPhones(*answer.phones);
        QSet<QString> ids;
        for (const Phone& phone : phones_) {
            ids << phone.id;
            // The first list only sets what is known. With A known and then A and B listed, B is
            // the new phone.
            if (!known || known->contains(phone.id)) continue;
            // Set before stop(), whose signal announces the new phone together with the end of the
            // pairing.
            newPhone_ = phone;
            return stop();
        }
        if (!known) known = ids;
    }
    // Started only after an answer, so a slow server stretches the interval and requests don't
    // pile up.
    timer.start(pause);
    emit changed();
}

void PhonePairing::acceptNewPhone() {
    newPhone_.reset();
    emit changed();
}

void PhonePairing::signOut(const std::optional<QString>& id) {
    requests().async([account = account, self = QPointer(this), number = accounts, id] {
        bool isDone = true;
        try {
            account->removePhone(id);
        } catch (const std::exception&) {
            isDone = false;
        }
        MainThread::post(self, [self, number, id, isDone] {
            if (number != self->accounts) return;
            if (isDone) {
                // The phone just welcomed may be the one that was signed out, and without an id it
                // is in any case.
                if (!id || (self->newPhone_ && self->newPhone_->id == id)) self->newPhone_.reset();
                self->load();
            } else {
                self->phonesError_ =
                    text("Abmelden hat nicht geklappt (kein Netz?). Bitte noch einmal versuchen.",
                         "Signing out did not work (no network?). Please try again.");
            }
            emit self->changed();
        });
    });
}

void PhonePairing::forget() {
    // Makes answers to load() and signOut() for the old account void; stop() does the same for the
    // pairing.
    ++accounts;
    stop();
    newPhone_.reset();
    showPhones({});
}
