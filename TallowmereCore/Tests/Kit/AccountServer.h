#pragma once

#include <QUrl>
#include <memory>

#include "Support/HTTPClient.h"
#include "Support/JSON.h"

// The web account's server, as far as the application sees it: linking, profile, uploads, mail, phones, the
// relay for phones elsewhere, and files such as the update feed. It answers 400 to whatever a client should
// not have sent, and fails on request. It can only be reached from this computer.
//
// Paths are written as they are sent, without the first slash: "api/v1/me".
class AccountServer {
public:
    explicit AccountServer(int port = 0);  // 0: any free one
    ~AccountServer();
    AccountServer(const AccountServer&) = delete;
    AccountServer& operator=(const AccountServer&) = delete;

    QUrl url() const;
    HTTPClient client() const;  // leads every host name here

    // Does what the user does in the browser, and gives the address that leads back into the application.
    QUrl confirmLink(const QUrl& link);
    QString linkDevice();  // the token of a device that is linked already
    void removeDevices();  // from now on every token is revoked

    struct Call {
        QString method, path;  // without the query
        QMap<QString, QString> query;
        QMap<QString, QString> headers;  // names in lower case
        QByteArray body;                 // empty for a form
    };
    QList<Call> calls(const QString& path) const;  // that came for a path, the oldest first

    // How the next request for a path is answered in place of what would be right. Several stand in line.
    struct Answer {
        int status = 200;
        QByteArray body = {};
        QMap<QString, QString> headers = {};
        enum Fault { none, hangs, trickles, breaksOff } fault = none;
        std::chrono::milliseconds delay{0};
    };
    void answerNext(const QString& path, const Answer& answer, int times = 1);

    void publish(const QString& path, const QByteArray& file);  // anyone may fetch it
    void setProfile(const Json& profile);
    void addPhone(const Json& phone);

    QMap<QString, QByteArray> uploads() const;  // by the path in the account's storage
    QList<Json> mails() const;
    QList<Json> pushes() const;

    // The relay: what the application told of its state, the commands that wait for it, and its answers.
    QList<Json> states() const;
    void sendCommand(const Json& command);
    QMap<QString, Json> results() const;  // by the command's id

private:
    struct State;
    const std::unique_ptr<State> state;
};
