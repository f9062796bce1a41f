/*
 * Speaks HTTP/1.1 by hand over one blocking TCP socket, so a test controls the bytes that go out
 * and when. ask() builds a request and send() writes it; receive() reads the answer through
 * receiveBytes(), which keeps surplus bytes in a buffer for the next call. get() and post() do
 * both in turn, so the answer they return belongs to their own request only if earlier answers
 * were read.
 */
#include "Kit/Phone.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <stdexcept>
#include <thread>

#include "Support/JSON.h"

Phone::Phone(quint16 port, const QString& token, int device)
    : token(token), socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const timeval limit{20, 0};
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK - 1 + device);
    bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address);
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
        throw std::runtime_error("The server does not accept the phone");
}

Phone::~Phone() {
    close(socket);
}

bool Phone::send(const QByteArray& bytes) {
    qsizetype done = 0;
    while (done < bytes.size()) {
        const ssize_t count = ::send(socket, bytes.data() + done, size_t(bytes.size() - done), MSG_NOSIGNAL);
        if (count <= 0) return false;
        done += count;
    }
    return true;
}

// `headers` are inserted as they are, so each line in them must end with "\r\n".
void Phone::ask(const QByteArray& method, const QString& path, const QByteArray& headers,
                const QByteArray& body) {
    QByteArray request = method + ' ' + path.toUtf8() + " HTTP/1.1\r\nHost: cart\r\n" + headers;
    if (!token.isEmpty()) request += "Cookie: tm_session=" + token.toUtf8() + "\r\n";
    if (method == "POST") request += "X-Tallowmere: 1\r\n";
    if (!body.isEmpty()) request += "Content-Length: " + QByteArray::number(body.size()) + "\r\n";
    // The result is dropped; a closed connection shows in receive() as status 0.
    send(request + "\r\n" + body);
}

void Phone::endSending() {
    shutdown(socket, SHUT_WR);
}

QByteArray Phone::receiveBytes(qsizetype count) {
    std::array<char, 65536> bytes;
    while (buffer.size() < count) {
        const ssize_t got = recv(socket, bytes.data(), bytes.size(), 0);
        if (got <= 0) break;
        buffer.append(bytes.data(), got);
    }
    const QByteArray result = buffer.left(count);
    buffer.remove(0, result.size());
    return result;
}

Phone::Answer Phone::receive(bool isHead) {
    QByteArray head;
    while (!head.endsWith("\r\n\r\n")) {
        const QByteArray byte = receiveBytes(1);
        if (byte.isEmpty()) return {};
        head += byte;
    }
    const auto lines = QString::fromUtf8(head).split(u"\r\n"_s, Qt::SkipEmptyParts);
    Answer answer{lines[0].section(u' ', 1, 1).toInt(), {}, {}};
    for (const QString& line : lines.mid(1))
        answer.headers[line.section(u':', 0, 0).toLower()] = line.section(u':', 1).trimmed();
    // The answer to HEAD names the length of a body that doesn't come; waiting for it would last
    // 20 s. Without the header the length is 0.
    if (!isHead) answer.body = receiveBytes(answer.headers[u"content-length"_s].toLongLong());
    return answer;
}

Phone::Answer Phone::get(const QString& path, const QByteArray& headers) {
    ask("GET", path, headers);
    return receive();
}

Phone::Answer Phone::post(const QString& path, const QByteArray& body) {
    ask("POST", path, {}, body);
    return receive();
}

// Reads from the socket, past the buffer. A byte that arrives, or 20 s of silence, means false.
bool Phone::isClosed() {
    char byte;
    const ssize_t got = recv(socket, &byte, 1, 0);
    return got == 0 || (got < 0 && errno == ECONNRESET);
}

void Phone::follow(const std::atomic<bool>& isOver, std::atomic<int>& answers,
                   std::chrono::milliseconds pause) {
    quint64 revision = 0;
    while (!isOver) {
        // The revision of one answer goes into the next question, starting with 0.
        const Answer answer = get(u"/api/state?since=%1"_s.arg(revision));
        if (answer.status != 200) return;
        revision = parseJSON(answer.body).value("revision", quint64(0));
        ++answers;
        std::this_thread::sleep_for(pause);
    }
}
