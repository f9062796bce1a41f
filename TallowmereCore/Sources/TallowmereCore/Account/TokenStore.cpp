/*
 * Stores, reads and removes the token under a service name made from program and signer, with a
 * mark in the preferences beside it. write() and remove() set that mark first and lift it once the
 * keyring has done its part, so a failure or a crash in between leaves the old token distrusted.
 * read() looks at the mark before anything else, then at the present place, and last at the legacy
 * one.
 */
#include "Account/TokenStore.h"

#include "Account/UpdateInstaller.h"
#include "Platform/Preferences.h"
#include "Support/Program.h"

namespace {

const QString account = u"device-token"_s;
const QString signedOut = u"signed-out"_s;  // stands for no token, where an item could not be removed

using Reading = TokenStore::Reading;

Reading readFrom(const QString& place) {
    const Reading reading = Secrets::read(place, account);
    // The substitute text must not get out as a token, so it reads as none.
    return reading.secret == signedOut ? Reading{Reading::none} : reading;
}

bool removeFrom(const QString& place) {
    return Secrets::remove(place, account, signedOut);
}

}  // namespace

TokenStore::TokenStore()
    : service(
          serviceName(Program::identifier(), UpdateInstaller::teamID(UpdateInstaller::installedFolder()))),
      legacyService(u"tallowmere.account"_s) {}

TokenStore::TokenStore(const QString& service) : service(service) {}

QString TokenStore::serviceName(const std::optional<QString>& program, const std::optional<QString>& team) {
    return u"vasterline.account.%1.%2"_s.arg(program.value_or(u"unknown"_s), team.value_or(u"adhoc"_s));
}

Reading TokenStore::read() {
    if (isDistrusted()) {
        // That stays noted until another token is stored: whoever linked an account meanwhile has to sign in
        // again.
        removeFrom(service);
        // Refused and not none: the token may still be there, and the mark stays even if this
        // removal worked.
        return {Reading::refused};
    }
    const Reading current = readFrom(service);
    if (current.outcome != Reading::none || !legacyService || Preferences::accountLegacyKeychainDone.value())
        return current;

    const Reading legacy = readFrom(*legacyService);
    if (legacy.outcome != Reading::found) return legacy;
    // If this fails, the legacy token is still returned and the move is tried again at the next
    // read().
    if (Secrets::write(service, account, legacy.secret)) {
        Preferences::accountLegacyKeychainDone.set(true);
        // The old item goes only after the new one has been read back and is the same.
        if (readFrom(service) == legacy) removeFrom(*legacyService);
    }
    return legacy;
}

bool TokenStore::write(const QString& token) {
    distrust();
    if (!Secrets::write(service, account, token)) return false;
    Preferences::accountDistrusted.remove(service);
    if (legacyService) Preferences::accountLegacyKeychainDone.set(true);
    return true;
}

void TokenStore::remove() {
    distrust();
    if (removeFrom(service)) Preferences::accountDistrusted.remove(service);
    if (!legacyService) return;
    removeFrom(*legacyService);
    // From here on read() leaves the legacy place alone, even if the item there could not be
    // removed.
    Preferences::accountLegacyKeychainDone.set(true);
}

void TokenStore::distrust() {
    Preferences::accountDistrusted.set(true, service);
}

bool TokenStore::isDistrusted() const {
    return Preferences::accountDistrusted.value(service);
}
