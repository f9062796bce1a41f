#pragma once

#include "Platform/Secrets.h"

// Keeps the device token, by which the account's server knows this computer, in the user's keyring. Each
// build of another maker has a place of its own there.
//
// A keyring that is locked can neither forget nor replace a token. So it is noted in the preferences that the
// stored one no longer counts, or after signing out reports would go to the old account again.
//
// Any thread but the main one; the caller sees to it that no two calls run at once.
class TokenStore {
public:
    using Reading = Secrets::Reading;

    // The store of the running program, which also takes over the token of older versions.
    TokenStore();
    // Another place, without a past.
    explicit TokenStore(const QString& service);

    Reading read();
    bool write(const QString& token);  // whether it will still be there after a restart
    void remove();

    // From now on the stored token does not count, whatever happens before the next call. Any thread.
    void distrust();
    bool isDistrusted() const;

    static QString serviceName(const std::optional<QString>& program, const std::optional<QString>& team);

private:
    const QString service;
    const std::optional<QString> legacyService;
};
