#pragma once

#include <QList>
#include <QUrl>
#include <chrono>
#include <functional>
#include <memory>

#include "Support/CancelToken.h"

// Asks web servers and waits for the answer, always within bounds: of time, of size, and of where a request
// may go. Any thread but the main one.
//
// Only https is spoken, except with a server on this computer.
class HTTPClient {
public:
    struct Request {
        QByteArray method = "GET";
        QUrl url;
        QList<std::pair<QByteArray, QByteArray>> headers;
        std::optional<QByteArray> body;
        std::chrono::duration<double> patience = std::chrono::seconds(60);  // how long nothing may move
        qint64 limit = 16'000'000;                                          // of the answer
        bool followRedirects = false;  // for plain downloads: a secret or an upload goes to nobody else
        std::shared_ptr<const CancelToken> cancel = nullptr;

        // Takes the pieces of a large answer of status 200 as they come, in place of Answer::body. Called on
        // another thread, maybe even after send() has given up, so it owns what it touches.
        std::function<void(const QByteArray& piece)> receive = nullptr;
    };
    struct Answer {
        int status = 0;
        QByteArray body;
    };

    // Tests lead all requests to a server of their own: `route` says where a request really goes.
    explicit HTTPClient(std::function<QUrl(const QUrl&)> route = nullptr) : route(std::move(route)) {}

    // Any answer of the server is a result, whatever its status. Without a whole answer it throws TMError.
    Answer send(const Request& request) const;

    // An address below a server's, which may end with a slash or without. The path is encoded already.
    static QUrl below(const QUrl& server, const QString& path,
                      const QList<std::pair<QString, QString>>& query = {});

    // Makes any text one piece of a path: only letters and digits stay as they are.
    static QString encoded(const QString& text);

    // Whether it may be asked at all: see above.
    static bool isSecure(const QUrl& url);

private:
    std::function<QUrl(const QUrl&)> route;
};
