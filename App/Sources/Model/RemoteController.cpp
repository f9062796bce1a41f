/*
 * Brings two ways in for phones, a server in the Wi-Fi and a relay, in line with the preferences
 * and the account. Setters write a preference and then call apply() or, for the options, update
 * the routers in place. apply() may be called at any time: what already runs as wanted is left
 * alone. The server needs a token from the keyring, which comes later through take(), and that
 * calls apply() again.
 */
#include "Model/RemoteController.h"

#include "Automation/TestProfile.h"
#include "Platform/Preferences.h"
#include "Support/InBackground.h"
#include "Support/ScreenshotDemo.h"

RemoteController::Network RemoteController::Network::usual() {
    if (!TestProfile::isOn()) return {};
    // The phone of a test is this computer.
    return {.server = {.port = *TestProfile::remotePort(), .serviceName = u"Vasterline Test"_s},
            .addresses = [] { return QStringList{u"127.0.0.1"_s}; }};
}

// Tests and screenshots keep their token under another name, so the user's paired phones are not
// affected.
RemoteController::RemoteController(std::shared_ptr<AccountClient> account, Network network)
    : account(account),
      network(std::move(network)),
      tokens(TestProfile::isOn() || ScreenshotDemo::isOn() ? u"vasterline.phones.test"_s
                                                           : u"vasterline.phones"_s),
      pairing(account, [this] { return fromAnywhere() && hasAccount(); }) {
    connect(&pairing, &Observable::changed, this, &Observable::changed);
}

void RemoteController::setBackend(std::shared_ptr<RemoteBackend> given) {
    backend = std::move(given);
}

bool RemoteController::enabled() const {
    return Preferences::remoteEnabled.value();
}

void RemoteController::setEnabled(bool on) {
    Preferences::remoteEnabled.set(on);
    apply();
}

bool RemoteController::allowControl() const {
    return Preferences::remoteAllowControl.value();
}

void RemoteController::setAllowControl(bool on) {
    Preferences::remoteAllowControl.set(on);
    updateOptions();
}

bool RemoteController::allowBrowse() const {
    return Preferences::remoteAllowBrowse.value();
}

void RemoteController::setAllowBrowse(bool on) {
    Preferences::remoteAllowBrowse.set(on);
    updateOptions();
}

bool RemoteController::fromAnywhere() const {
    return Preferences::remoteFromAnywhere.value();
}

void RemoteController::setFromAnywhere(bool on) {
    Preferences::remoteFromAnywhere.set(on);
    apply();
    if (!on) pairing.stop();
    pairing.load();
}

bool RemoteController::pushOn() const {
    return Preferences::remotePush.value();
}

void RemoteController::setPushOn(bool on) {
    Preferences::remotePush.set(on);
    emit changed();
}

void RemoteController::apply() {
    applyServer();
    applyRelay();
    emit changed();
}

void RemoteController::accountChanged() {
    pairing.forget();
    apply();
    pairing.load();
}

std::optional<RemoteServer::Status> RemoteController::status() const {
    if (server) return server->status();
    // Without a server there are two cases: while the token is loading the status is unknown,
    // otherwise it is the default one.
    return isLoading ? std::nullopt : std::optional(RemoteServer::Status());
}

// Starting can take two rounds. The first only asks for the token and returns; take() stores it
// and comes back here through apply(). The preference is read again then, so switching off during
// the wait is respected. `auth` outlives the server, so switching on again needs no second load.
void RemoteController::applyServer() {
    if (!enabled()) {
        server.reset();
        serverRouter.reset();
        urls_.reset();
        return;
    }
    if (server || isLoading) return;
    if (!auth) {
        isLoading = true;
        // The keyring may answer after this object is gone, hence the guarded pointer.
        tokens.load([self = QPointer(this)](const QString& stored) {
            if (self) self->take(stored);
        });
        return;
    }
    serverRouter = makeRouter(*auth);
    server = std::make_unique<RemoteServer>(serverRouter, network.server);
    connect(server.get(), &Observable::changed, this, [this] {
        refreshURLs();
        emit changed();
    });
    server->start();
}

void RemoteController::take(const QString& token) {
    isLoading = false;
    if (!auth) {
        auth = RemoteAuth{token};
        return apply();
    }
    // The keyring was locked until now. Phones that were paired meanwhile stay in.
    auth = RemoteAuth{token, auth->token};
    if (serverRouter) serverRouter->setAuth(*auth);
    refreshURLs();
}

void RemoteController::applyRelay() {
    const auto address = account->baseURL;
    const bool isWanted = fromAnywhere() && hasAccount() && address;
    // One that has ended, since the account did not know this computer, does not come back by itself.
    if (relay && (!isWanted || isShutOut())) {
        // The flag tells the two reasons apart: true when the relay is no longer wanted, false
        // when it has ended by itself and a new one follows below.
        relay->stop(!isWanted);
        relay.reset();
        relayRouter.reset();
    }
    if (!isWanted || relay) return;
    // The relay's router gets a fresh token of its own, so newToken() changes nothing for phones
    // that come through a running relay.
    relayRouter = makeRouter({RemoteAuth::generateToken()});
    relay = std::make_unique<RemoteRelay>(
        relayRouter, *address, [account = account] { return account->token(); }, account->client());
    connect(relay.get(), &Observable::changed, this, &Observable::changed);
    relay->start();
}

RemoteRouter::Options RemoteController::options() const {
    return {.allowControl = allowControl(), .allowBrowse = allowBrowse()};
}

std::shared_ptr<RemoteRouter> RemoteController::makeRouter(const RemoteAuth& auth) const {
    // The backend is handed over when a router is made, which is why setBackend() has to come
    // before apply().
    return std::make_shared<RemoteRouter>(backend, auth, options());
}

void RemoteController::updateOptions() {
    // Both routers take the new options while they run, so neither the server nor the relay has to
    // restart. A router is null while its way in is off.
    for (const auto& router : {serverRouter, relayRouter})
        if (router) router->setOptions(options());
    emit changed();
}

void RemoteController::refreshURLs() {
    // The addresses are looked up in the background, so the server may have stopped by the time
    // they arrive; its state is therefore read only then. No value means that it is not running,
    // while an empty list makes hasNetwork() false.
    inBackground(this, network.addresses, [this](const QStringList& addresses) {
        const bool isRunning = server && server->status().kind == RemoteServer::Status::Kind::running;
        const auto links = isRunning ? std::optional(server->pairingURLs(addresses)) : std::nullopt;
        if (std::exchange(urls_, links) != links) emit changed();
    });
}

void RemoteController::newToken() {
    auth = RemoteAuth{RemoteAuth::generateToken()};
    isLoading = false;  // what is still on its way no longer counts
    tokens.replace(auth->token);
    if (server) server->rotateToken(auth->token);
    urls_.reset();  // the old ones lead nowhere
    refreshURLs();
    apply();
}
