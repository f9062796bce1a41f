#pragma once

#include <functional>
#include <memory>

#include "Account/TokenStore.h"

// The token by which phones in the Wi-Fi stay paired over restarts, in the user's keyring. Main thread; the
// keyring is asked elsewhere.
class PhoneToken {
public:
    explicit PhoneToken(const QString& service);

    // Gives the stored token, else a new one. While the keyring is locked, that holds for this run only.
    void load(std::function<void(const QString& token)> done);
    // The stored one never counts again, also if the keyring can't forget it.
    void replace(const QString& token);

private:
    const std::shared_ptr<TokenStore> store;
};
