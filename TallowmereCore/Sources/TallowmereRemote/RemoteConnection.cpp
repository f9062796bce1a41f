/*
 * Serves one socket in a blocking loop: nextRequest collects bytes until the parser has a whole
 * request, the router answers it, and send writes the answer before the next request is looked at.
 * Waiting for the socket goes through waitFor, which gives up at a deadline or once close was
 * called from another thread. How long it may take depends on whether the phone has shown a valid
 * token on this connection. Files are read and sent piece by piece, other answers in one go.
 */
#include "TallowmereRemote/RemoteConnection.h"

#include <errno.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr qint64 pieceSize = 1 << 20;  // of a file: more is never in memory
constexpr RemoteConnection::Seconds forStrangers = 5s;

}  // namespace

RemoteConnection::RemoteConnection(int socket, std::shared_ptr<RemoteRouter> router, Seconds patience)
    : socket(socket), router(std::move(router)), patience(patience) {}

RemoteConnection::~RemoteConnection() {
    ::close(socket);
}

// The descriptor itself stays open until the destructor, since the serving thread may still use it
// and its number could otherwise be given to another file. The shutdown wakes a poll that is under
// way; the token makes later waits fail at once.
void RemoteConnection::close() {
    closed.cancel();
    shutdown(socket, SHUT_RDWR);
}

void RemoteConnection::serve() {
    QByteArray buffer;
    bool keepAlive = true;
    while (keepAlive) {
        auto next = nextRequest(buffer);
        if (const auto* invalid = std::get_if<HTTPParser::Invalid>(&next)) {
            // After a malformed request nobody knows where the next one begins, so the connection
            // ends with this answer.
            keepAlive = false;
            const QString text = RL(u"Ungültige Anfrage."_s, u"Invalid request."_s);
            if (!send(HTTPResponse::error(invalid->status, text), false, keepAlive)) return;
        } else if (auto* complete = std::get_if<HTTPParser::Complete>(&next)) {
            // What is left may already be the start of the next request, which the phone sent
            // without waiting for the answer.
            buffer.remove(0, complete->consumed);
            const HTTPRequest request = std::move(complete->request);
            keepAlive = request.keepAlive();
            // Once paired, a connection stays so. This comes before the answer, so that even the
            // first one is sent with the full patience.
            paired = paired || router->auth().isAuthorized(request);
            if (!send(router->handle(request, [this] { return hasGone(); }), request.method == "HEAD"_L1,
                      keepAlive))
                return;
        } else {
            return;
        }
    }
    sayGoodbye();
}

// Incomplete when the peer has gone or takes too long.
HTTPParser::Result RemoteConnection::nextRequest(QByteArray& buffer) {
    // This first deadline covers the wait for a request to begin. A stranger has 5 seconds for the
    // first byte and, when it arrives, another 5 for the rest.
    auto deadline = after(ownPatience());
    for (;;) {
        // Parsing comes before waiting, because the buffer may already hold a whole request from
        // the last read.
        auto result = HTTPParser::parse(buffer);
        if (!std::holds_alternative<HTTPParser::Incomplete>(result) || !waitFor(POLLIN, deadline))
            return result;
        std::array<char, 65536> bytes;
        const ssize_t count = recv(socket, bytes.data(), bytes.size(), 0);
        if (count < 0 && (errno == EAGAIN || errno == EINTR)) continue;
        if (count <= 0) return HTTPParser::Incomplete();
        // The whole request has to be here in time, however often a byte arrives.
        if (buffer.isEmpty()) deadline = after(ownPatience());
        buffer.append(bytes.data(), qsizetype(count));
    }
}

bool RemoteConnection::send(const HTTPResponse& response, bool isHead, bool keepAlive) {
    const QByteArray head = response.serializedHead(keepAlive);
    if (isHead) return write(head);
    if (const auto* part = std::get_if<HTTPResponse::FileBody>(&response.body))
        return stream(response, *part, keepAlive);
    return write(head + std::get<QByteArray>(response.body));
}

bool RemoteConnection::stream(const HTTPResponse& response, const HTTPResponse::FileBody& body,
                              bool keepAlive) {
    const ByteRange& range = body.range;
    // Both ends of the range are included: 0 to 2,500,000 is sent in pieces of 1,048,576,
    // 1,048,576 and 402,849 bytes.
    for (qint64 offset = range.lower; offset <= range.upper;) {
        if (!router->options().allowBrowse) return false;  // it was switched off meanwhile
        const qint64 count = std::min(pieceSize, range.upper - offset + 1);
        std::optional<RemoteFile::Piece> piece;
        try {
            // The closure has its own copies and refers to nothing in this call.
            piece = router->drives().ask(
                body.file.place.root, [file = body.file, offset, count] { return file.read(offset, count); });
        } catch (const std::exception&) {
            // Later than at the beginning, only the missing bytes can tell that something is wrong.
            if (offset != range.lower) return false;
            const QString text = RL(u"Datei nicht lesbar."_s, u"File not readable."_s);
            return send(HTTPResponse::error(404, text), false, keepAlive);
        }
        // The head waits for the first piece, so that a file that can't be read still gets a
        // proper 404.
        if (offset == range.lower && !write(response.serializedHead(keepAlive))) return false;
        if (!write(piece->bytes())) return false;
        offset += count;
    }
    return true;
}

bool RemoteConnection::write(QByteArrayView bytes) {
    while (!bytes.isEmpty()) {
        // Without MSG_NOSIGNAL, writing to a peer that has gone would raise SIGPIPE, which by
        // default ends the process.
        const ssize_t sent = ::send(socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
        if (sent > 0)
            bytes = bytes.sliced(sent);
        else if (errno == EAGAIN ? !waitFor(POLLOUT, after(ownPatience())) : errno != EINTR)
            return false;
    }
    return true;
}

bool RemoteConnection::waitFor(short event, Clock::time_point deadline) const {
    while (!closed.isCancelled()) {
        // Rounded up, since 0.4 ms would otherwise become 0 and end the wait too early.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now());
        if (left <= 0ms) return false;
        pollfd request{socket, event, 0};
        const int ready = poll(&request, 1, int(std::min(left, 60'000ms).count()));
        // Ready may also mean an error or a hang-up; the recv or send that follows finds out.
        if (ready > 0) return true;
        if (ready < 0 && errno != EINTR) return false;
    }
    return false;
}

// A phone that has ended only its side still gets its answer, but nothing is waited for.
bool RemoteConnection::hasGone() const {
    pollfd request{socket, POLLRDHUP, 0};
    return closed.isCancelled() || poll(&request, 1, 0) > 0;
}

RemoteConnection::Seconds RemoteConnection::ownPatience() const {
    // With a patience of 30 seconds a stranger gets 5, with one of 3 both get 3.
    return paired ? patience : std::min(patience, forStrangers);
}

RemoteConnection::Clock::time_point RemoteConnection::after(Seconds time) const {
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(time);
}

// A socket that is closed while the peer still sends takes the answer back: first only our side ends.
void RemoteConnection::sayGoodbye() {
    shutdown(socket, SHUT_WR);
    // One deadline for all that is left: a peer that goes on sending can't hold the thread longer
    // than about 2 seconds.
    const auto deadline = after(2s);
    std::array<char, 65536> rest;
    while (waitFor(POLLIN, deadline)) {
        const ssize_t count = recv(socket, rest.data(), rest.size(), 0);
        if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR)) return;
    }
}
