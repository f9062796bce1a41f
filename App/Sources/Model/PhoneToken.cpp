#include "Model/PhoneToken.h"

#include "Platform/Preferences.h"
#include "Support/MainThread.h"
#include "Support/WorkQueue.h"
#include "TallowmereRemote/RemoteAuth.h"

namespace {

// Never destroyed, since the keyring may be stuck when the program ends.
WorkQueue& keyring() {
    static auto* const queue = new WorkQueue(u"tallowmere.phone-token"_s);
    return *queue;
}

QString find(TokenStore& store) {
    const bool isReplaced = store.isDistrusted();  // its successor could not be stored
    const auto stored = store.read();
    if (stored.outcome == Secrets::Reading::found && !stored.secret.isEmpty()) return stored.secret;
    const QString legacy = Preferences::remoteToken.value();
    const QString token = legacy.isEmpty() ? RemoteAuth::generateToken() : legacy;
    // A locked keyring may hold the token of all phones. To replace it would lock them out for good.
    const bool mayStore = stored.outcome != Secrets::Reading::refused || isReplaced;
    if (mayStore && store.write(token)) Preferences::remoteToken.remove();
    return token;
}

}  // namespace

PhoneToken::PhoneToken(const QString& service) : store(std::make_shared<TokenStore>(service)) {}

void PhoneToken::load(std::function<void(const QString& token)> done) {
    keyring().async([store = store, done = std::move(done)] {
        MainThread::post([done, token = find(*store)] { done(token); });
    });
}

void PhoneToken::replace(const QString& token) {
    Preferences::remoteToken.remove();
    store->distrust();  // in case the program ends before the keyring has answered
    keyring().async([store = store, token] { store->write(token); });
}
