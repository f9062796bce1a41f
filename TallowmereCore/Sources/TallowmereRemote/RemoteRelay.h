#pragma once

#include <QUrl>

#include "Support/HTTPClient.h"
#include "Support/Observable.h"
#include "TallowmereRemote/RemoteRouter.h"

// Lets phones elsewhere follow and steer through the account's server: it gets the state, and commands wait
// there until they are fetched. Only some routes can be reached this way, no files. Main thread only.
class RemoteRelay : public Observable {
public:
    // `token` gives the account's device token, as long as there is one; called on other threads.
    RemoteRelay(std::shared_ptr<RemoteRouter> router, const QUrl& server,
                std::function<std::optional<QString>()> token, HTTPClient client = HTTPClient());
    ~RemoteRelay() override;

    void start();
    // From now on no command runs. With `notify` the server is told that access is off, even when the relay
    // is gone by then.
    void stop(bool notify);
    bool isRunning() const;  // ends by itself when the account doesn't know this computer any longer

    // A few words for the user, once there is anything to tell.
    const std::optional<LText>& status() const { return status_; }

    struct Command {
        QString id;
        QString method;
        QString path;
        std::optional<QMap<QString, QString>> query;
        std::optional<QString> body;      // as Base64, or as it is
        std::optional<double> expiresAt;  // seconds since 1970; all but GET need it

        JSON_FIELDS(Command, id, method, path, query, body, expiresAt)
    };
    struct Result {
        int status = 0;
        QString contentType;
        QByteArray bodyBase64;

        JSON_FIELDS(Result, status, contentType, bodyBase64)
    };

    // The request that a command stands for; none when it is not allowed from elsewhere.
    static std::optional<HTTPRequest> request(const Command& command, const RemoteAuth& auth);

private:
    class Session;

    const std::shared_ptr<RemoteRouter> router;
    const QUrl server;
    const std::function<std::optional<QString>()> token;
    const HTTPClient client;
    std::shared_ptr<Session> session;  // since the last start
    int starts = 0;
    std::optional<LText> status_;
};
