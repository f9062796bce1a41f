/*
 * Sends one HTTP request and waits for its answer, following redirects itself if asked to. send()
 * runs a loop on a worker thread: each hop is checked by isSecure() and gets an Exchange of its
 * own, with its own network manager and event loop. Inside an Exchange, signals of the reply and a
 * timer drive read() and watch(). Whatever goes wrong there is stored by end() and thrown by
 * run(), once the loop has stopped.
 */
#include "Support/HTTPClient.h"

#include <QEventLoop>
#include <QHostAddress>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

using Moment = std::chrono::steady_clock::time_point;

constexpr int mostRedirects = 10;
constexpr double slowestSpeed = 1000;  // bytes per second, else the other side only keeps us waiting
constexpr qint64 bufferSize = 4'000'000;

TMError noAnswer() {
    return TMError::message(text(u"Keine Antwort."_s, u"No answer."_s));
}

TMError tooLarge() {
    return TMError::message(text(u"Die Antwort ist zu groß."_s, u"The answer is too large."_s));
}

TMError insecure() {
    return TMError::message(
        text(u"Die Verbindung wäre nicht verschlüsselt."_s, u"The connection would not be encrypted."_s));
}

// A line break would add a header.
QByteArray headerValue(QByteArray value) {
    // The cast matters where char is signed: bytes of UTF-8 from 0x80 up would be negative there
    // and be removed as well.
    value.removeIf([](char c) { return uchar(c) < 0x20 || c == 0x7f; });
    return value;
}

QNetworkRequest networkRequest(const HTTPClient::Request& request, const QUrl& target) {
    QNetworkRequest made(target);
    // Qt would otherwise follow redirects by itself, past the checks and the route in send().
    made.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    made.setRawHeader("Accept-Encoding",
                      "identity");  // files arrive as they are, and limits mean what they say
    if (target != request.url) made.setRawHeader("Host", request.url.host().toUtf8());
    // These come last, so a caller's header replaces one of the same name set above.
    for (const auto& [name, value] : request.headers) made.setRawHeader(name, headerValue(value));
    return made;
}

// One request on a thread that may block. It ends by itself, unless the system's search for a proxy hangs.
class Exchange {
public:
    Exchange(const HTTPClient::Request& request, const QUrl& target, Heartbeat& heart)
        : request(request), heart(heart) {
        reply.reset(manager.sendCustomRequest(networkRequest(request, target), request.method,
                                              request.body.value_or(QByteArray())));
        reply->setReadBufferSize(bufferSize);
        QObject::connect(reply.get(), &QNetworkReply::uploadProgress, &loop,
                         [this](qint64 sent, qint64) { moved(sent, uploaded); });
        QObject::connect(reply.get(), &QNetworkReply::readyRead, &loop, [this] { read(); });
        QObject::connect(reply.get(), &QNetworkReply::finished, &loop, [this] { loop.quit(); });
        QObject::connect(&timer, &QTimer::timeout, &loop, [this] { watch(); });
    }

    HTTPClient::Answer run() {
        timer.start(50);
        // A reply that has already finished would not quit the loop any more.
        if (!reply->isFinished()) loop.exec();
        // Fetches what came after the last readyRead. It can still exceed the limit or fail in
        // `receive`, so `failure` is checked after it.
        if (!failure) read();
        if (failure) std::rethrow_exception(failure);
        const auto error = reply->error();
        // Below are failures of the connection, above those that the server's status stands for.
        if (error != QNetworkReply::NoError &&
            (error < QNetworkReply::ContentAccessDenied || status() == 0)) {
            const QString reason = reply->errorString();
            throw TMError::message({reason, reason});
        }
        answer.status = status();
        return std::move(answer);
    }

    QUrl redirect() const {
        const QUrl target = reply->attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
        // A relative target is resolved against the address that was asked for, not the one that
        // `route` led to.
        return target.isEmpty() ? target : request.url.resolved(target);
    }

private:
    int status() const { return reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); }

    void moved(qint64 now, qint64& before) {
        // Only growth counts as movement; a repeated progress signal must not extend the patience.
        if (now <= before) return;
        before = now;
        lastMove = std::chrono::steady_clock::now();
    }

    void read() {
        const QByteArray piece = reply->readAll();
        if (piece.isEmpty() || failure) return;
        moved(downloaded + piece.size(), downloaded);
        // The piece that crosses the limit is not passed on; an answer of exactly the limit is
        // still accepted.
        if (downloaded > request.limit) return end(std::make_exception_ptr(tooLarge()));
        // The body of any other status goes to the answer, so `receive` never gets an error page
        // as if it were the file.
        if (!request.receive || status() != 200) {
            answer.body += piece;
            return;
        }
        // An exception must not pass through Qt's event loop, so it is kept for run() to throw.
        try {
            request.receive(piece);
        } catch (...) {
            end(std::current_exception());
        }
    }

    void watch() {
        heart.beat();
        const auto now = std::chrono::steady_clock::now();
        // Each 1000 bytes moved, in either direction, earn one more second. With a patience of 60
        // seconds, an exchange that has moved 1,000,000 bytes may take 1060 seconds in all, but
        // may still never pause for more than 60.
        const std::chrono::duration<double> earned(double(uploaded + downloaded) / slowestSpeed);
        if (request.cancel && request.cancel->isCancelled())
            end(std::make_exception_ptr(TMError::cancelled()));
        else if (now - lastMove > request.patience || now - start > request.patience + earned)
            end(std::make_exception_ptr(noAnswer()));
    }

    void end(std::exception_ptr reason) {
        if (failure) return;
        // Set before abort(), which can emit signals at once: read() then drops what comes, and
        // the first reason stays.
        failure = reason;
        timer.stop();
        reply->abort();
        loop.quit();
    }

    const HTTPClient::Request& request;
    Heartbeat& heart;
    const Moment start = std::chrono::steady_clock::now();
    Moment lastMove = start;
    qint64 uploaded = 0, downloaded = 0;
    std::exception_ptr failure;
    HTTPClient::Answer answer;
    QNetworkAccessManager manager;
    QEventLoop loop;
    QTimer timer;
    // Declared last to be destroyed first: the manager is its parent and would otherwise delete it
    // a second time.
    std::unique_ptr<QNetworkReply> reply;
};

}  // namespace

bool HTTPClient::isSecure(const QUrl& url) {
    if (url.host().isEmpty()) return false;
    if (url.scheme() == u"https") return true;
    return url.scheme() == u"http" && (url.host() == u"localhost" || QHostAddress(url.host()).isLoopback());
}

HTTPClient::Answer HTTPClient::send(const Request& request) const {
    // A cancel is left to the exchange, so that no thread still runs when the program ends.
    const auto answer = callWhileAlive(
        request.patience + 1s, [request = Request(request), route = route](Heartbeat& heart) mutable {
            for (int redirects = 0;; ++redirects) {
                if (!isSecure(request.url)) throw insecure();
                Exchange exchange(request, route ? route(request.url) : request.url, heart);
                Answer answer = exchange.run();
                const QUrl next = exchange.redirect();
                // After ten redirects the next one is not an error: the caller gets it as the
                // answer, with its status.
                if (!request.followRedirects || next.isEmpty() || redirects == mostRedirects) return answer;
                // isSecure() alone would let https lead to plain http on this computer.
                if (request.url.scheme() == u"https" && next.scheme() != u"https") throw insecure();
                request.url = next;
            }
        });
    if (!answer) throw noAnswer();
    return *answer;
}

QUrl HTTPClient::below(const QUrl& server, const QString& path,
                       const QList<std::pair<QString, QString>>& query) {
    // Works on encoded bytes, so that a "%2F" in the path stays as it is and does not turn into a
    // slash. All slashes at the end go, and one is put back: "/api/" and "v1" give "/api/v1".
    QByteArray address =
        server.toEncoded(QUrl::RemoveQuery | QUrl::RemoveFragment | QUrl::StripTrailingSlash);
    while (address.endsWith('/')) address.chop(1);
    address += '/' + path.toUtf8();
    char separator = '?';
    for (const auto& [name, value] : query) {
        address += separator + QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
        separator = '&';
    }
    return QUrl::fromEncoded(address, QUrl::StrictMode);
}

QString HTTPClient::encoded(const QString& text) {
    // Qt leaves "-._~" alone unless told otherwise: "v1.2/a" becomes "v1%2E2%2Fa".
    return QString::fromLatin1(QUrl::toPercentEncoding(text, {}, "-._~"));
}
