#pragma once

#include <functional>
#include <memory>

#include "Account/TokenStore.h"

// The token by which phones in the Wi-Fi stay paired over restarts, in the user's keyring. Where there is no
// keyring, it lies in a file that only the user can read. Main thread; the keyring is asked elsewhere.
class PhoneToken {
public:
    explicit PhoneToken(const QString& service,
                        std::chrono::duration<double> retryAfter = std::chrono::seconds(10));

    // Gives the stored token, else a new one. While the keyring is locked, that is for this run; once it has
    // opened and holds another token, that one is given too.
    void load(std::function<void(const QString& token)> done);
    // The stored one never counts again, also if the keyring can't forget it.
    void replace(const QString& token);

private:
    struct State;
    const std::shared_ptr<State> state;
};
