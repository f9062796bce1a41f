#pragma once

#include <QSet>
#include <QTimer>

#include "Account/AccountClient.h"
#include "Support/Observable.h"

// The phones that reach this computer from anywhere, through the account: a new one comes in by a code that
// works once, and each can be signed out.
class PhonePairing : public Observable {
public:
    using Phone = AccountClient::Phone;

    // `isPossible` tells whether phones may come in at all; only then is the server asked.
    PhonePairing(std::shared_ptr<AccountClient> account, std::function<bool()> isPossible,
                 std::chrono::milliseconds pause = std::chrono::seconds(5));

    const QList<Phone>& phones() const { return phones_; }
    const std::optional<LText>& phonesError() const { return phonesError_; }

    bool isRunning() const { return running; }
    const std::optional<AccountClient::PairCode>& code() const { return code_; }
    const std::optional<LText>& codeError() const { return codeError_; }
    const std::optional<Phone>& newPhone() const { return newPhone_; }

    void load();  // the list of phones
    void start();
    void stop();  // also by itself: after five minutes, and when a new phone is there
    void acceptNewPhone();
    void signOut(const std::optional<QString>& id);  // none: all of them
    void forget();  // another account, or none: nothing that is known holds for it

private:
    struct Answer;
    void refresh();
    static Answer ask(AccountClient& account, const std::optional<QSet<QString>>& known,
                      const std::optional<AccountClient::PairCode>& code, bool isFresh);
    void take(const Answer& answer);
    void showPhones(const QList<Phone>& phones);

    const std::shared_ptr<AccountClient> account;
    const std::function<bool()> isPossible;
    const std::chrono::milliseconds pause;  // between two questions for a new phone
    QList<Phone> phones_;
    std::optional<LText> phonesError_;
    bool running = false;
    int pairings = 0, accounts = 0;  // tell answers that belong to an earlier one
    std::chrono::steady_clock::time_point end;
    std::optional<QSet<QString>> known;  // the phones that were there before
    std::optional<AccountClient::PairCode> code_;
    std::optional<LText> codeError_;
    std::optional<Phone> newPhone_;
    QTimer timer;
};
