#pragma once

#include "TallowmereRemote/HTTPParser.h"
#include "TallowmereRemote/RemoteRouter.h"

// One phone's connection, served by a thread of its own: one request after the other, in order. While an
// answer is on its way nothing is read, so nobody can fill the memory.
class RemoteConnection {
public:
    using Seconds = std::chrono::duration<double>;

    // Takes the socket over. `patience`: how long a request may take to arrive, and how long the peer may
    // take nothing of an answer. Whoever plays a clip asks for the rest later.
    RemoteConnection(int socket, std::shared_ptr<RemoteRouter> router, Seconds patience);
    ~RemoteConnection();
    RemoteConnection(const RemoteConnection&) = delete;
    RemoteConnection& operator=(const RemoteConnection&) = delete;

    void serve();  // until it ends

    // Ends it, from any thread and without waiting.
    void close();

    // Whether its phone has shown that it is paired. Everybody else gets little time.
    bool isPaired() const { return paired; }

private:
    using Clock = std::chrono::steady_clock;

    HTTPParser::Result nextRequest(QByteArray& buffer);
    bool send(const HTTPResponse& response, bool isHead, bool keepAlive);
    bool stream(const HTTPResponse& response, const HTTPResponse::FileBody& body, bool keepAlive);
    bool write(QByteArrayView bytes);
    bool waitFor(short event, Clock::time_point deadline) const;
    bool hasGone() const;  // the phone, or what it waits for
    Seconds ownPatience() const;
    Clock::time_point after(Seconds time) const;
    void sayGoodbye();

    const int socket;
    const std::shared_ptr<RemoteRouter> router;
    const Seconds patience;
    CancelToken closed;
    std::atomic<bool> paired = false;
};
