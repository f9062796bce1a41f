#pragma once

#include <QUrl>

#include "Platform/ServiceAnnouncement.h"
#include "Support/Observable.h"
#include "TallowmereRemote/LocalAddresses.h"
#include "TallowmereRemote/RemoteRouter.h"

// Serves phones in the local network. Lives on the main thread and never waits for a request there: one may
// be waiting for the main thread in turn.
class RemoteServer : public Observable {
public:
    struct Configuration {
        quint16 port = 8787;                    // 0: any free one
        QString serviceName = u"Vasterline"_s;  // under which the network is told; empty: it is not
        int maxConnections = 32;
        int maxStrangers = 8;  // of them, from devices that have not shown that they are paired
        double patience = 60;  // seconds, see RemoteConnection
    };
    struct Status {
        enum class Kind { stopped, running, failed };
        Kind kind = Kind::stopped;
        quint16 port = 0;  // when running
        LText message;     // when failed, for the user
        bool operator==(const Status&) const = default;
    };

    explicit RemoteServer(std::shared_ptr<RemoteRouter> router) : RemoteServer(std::move(router), {}) {}
    RemoteServer(std::shared_ptr<RemoteRouter> router, Configuration configuration);
    ~RemoteServer() override;

    void start();
    void stop();
    const Status& status() const { return status_; }

    // A new access token: every phone is out at once.
    void rotateToken(const QString& token);

    // The links that pair a phone, the likeliest first. They change with the network, and may when the status
    // does. They hold the token: never log them.
    QList<QUrl> pairingURLs(QStringList addresses = LocalAddresses::current()) const;

private:
    class Listener;
    void set(const Status& status);

    const std::shared_ptr<RemoteRouter> router;
    const Configuration configuration;
    Status status_;
    std::shared_ptr<Listener> listener;  // while running
    std::unique_ptr<ServiceAnnouncement> announcement;
    QString localHost;  // "studio.local", once it is known
};
