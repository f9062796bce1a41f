#pragma once

#include "Model/PhonePairing.h"
#include "Model/PhoneToken.h"
#include "TallowmereRemote/RemoteRelay.h"
#include "TallowmereRemote/RemoteServer.h"

// Phone access: what the user has set, the server for phones in the same Wi-Fi, and the relay for phones
// anywhere else. What phones see and do there is the backend's. Nothing here waits for the network or the
// keyring.
class RemoteController : public Observable {
public:
    // How phones in the Wi-Fi find this computer.
    struct Network {
        RemoteServer::Configuration server;
        std::function<QStringList()> addresses = LocalAddresses::current;

        static Network usual();
    };
    explicit RemoteController(std::shared_ptr<AccountClient> account, Network network = Network::usual());
    void setBackend(std::shared_ptr<RemoteBackend> backend);  // once, before apply()

    // --- settings; each takes effect at once ---
    bool enabled() const;  // for phones in the same Wi-Fi
    void setEnabled(bool on);
    bool allowControl() const;
    void setAllowControl(bool on);
    bool allowBrowse() const;
    void setAllowBrowse(bool on);
    bool fromAnywhere() const;
    void setFromAnywhere(bool on);
    bool pushOn() const;
    void setPushOn(bool on);

    // Brings the server and the relay in line with the settings and the account.
    void apply();
    void accountChanged();           // another one is linked, or none
    void stop() { server.reset(); }  // frees the port for the next start

    // None while it starts.
    std::optional<RemoteServer::Status> status() const;
    // The links that pair a phone in the Wi-Fi, the likeliest first. They hold the token: never log them.
    QList<QUrl> urls() const { return urls_.value_or(QList<QUrl>()); }
    bool hasNetwork() const { return !urls_ || !urls_->isEmpty(); }
    void refreshURLs();  // the network may have changed
    void newToken();     // all phones in the Wi-Fi are out

    bool hasAccount() const { return account->isLinked(); }
    // The account's server has ended the access from anywhere. apply() tries again.
    bool isShutOut() const { return relay && !relay->isRunning(); }
    std::optional<LText> relayStatus() const { return relay ? relay->status() : std::nullopt; }

private:
    void applyServer();
    void take(const QString& token);
    void applyRelay();
    void updateOptions();
    RemoteRouter::Options options() const;
    std::shared_ptr<RemoteRouter> makeRouter(const RemoteAuth& auth) const;

    std::shared_ptr<RemoteBackend> backend;
    const std::shared_ptr<AccountClient> account;
    const Network network;
    PhoneToken tokens;
    std::optional<RemoteAuth> auth;    // once the keyring has answered
    bool isLoading = false;            // the token
    std::optional<QList<QUrl>> urls_;  // once they were looked for
    std::shared_ptr<RemoteRouter> serverRouter, relayRouter;
    std::unique_ptr<RemoteServer> server;
    std::unique_ptr<RemoteRelay> relay;

public:
    PhonePairing pairing;  // of phones that come from anywhere
};
