/*
 * Accepts TCP connections on one thread and serves each admitted one on a thread of its own, which
 * hands its requests to the router. RemoteServer holds the Listener through a shared pointer, and
 * so do these detached threads: the listening socket is closed only when the last of them lets go.
 * The Listener's mutex guards the open connections and the addresses of paired devices, from which
 * makeRoom() decides who has to leave. start() does nothing while there is a listener, but can be
 * called again after a failure.
 */
#include "TallowmereRemote/RemoteServer.h"

#include <errno.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QPointer>

#include "Support/MainThread.h"
#include "Support/TMError.h"
#include "TallowmereRemote/LocalNetworkPolicy.h"
#include "TallowmereRemote/RemoteConnection.h"

using namespace std::chrono_literals;

namespace {

// Listens for IPv6 and IPv4, or for IPv4 alone where there is nothing else. -1 and errno when it fails.
int listenOn(int family, quint16 port) {
    // Without SOCK_CLOEXEC a program started from this one would inherit the socket and could keep
    // the port occupied.
    const int socket = ::socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return -1;
    const int on = 1;
    const int off = 0;
    // Lets a restarted server take its port again while old connections still linger in the
    // system's TIME_WAIT state.
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    // The address stays zero, which means every interface in both families.
    sockaddr_storage address{};
    socklen_t size = sizeof(sockaddr_in);
    if (family == AF_INET6) {
        // Switched off, so that this one socket takes IPv4 as well, whatever the system's default
        // is.
        setsockopt(socket, IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof off);
        auto& all = reinterpret_cast<sockaddr_in6&>(address);
        all.sin6_family = AF_INET6;
        all.sin6_port = htons(port);
        size = sizeof all;
    } else {
        auto& all = reinterpret_cast<sockaddr_in&>(address);
        all.sin_family = AF_INET;
        all.sin_port = htons(port);
    }
    if (bind(socket, reinterpret_cast<sockaddr*>(&address), size) == 0 && listen(socket, 64) == 0)
        return socket;
    // close() may overwrite errno, which start() still needs to choose the next attempt and the
    // message.
    const int error = errno;
    close(socket);
    errno = error;
    return -1;
}

// Asks the socket itself, because with port 0 the system has picked the number.
quint16 portOf(int socket) {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(reinterpret_cast<sockaddr_in&>(address).sin_port);  // at the same place in both families
}

LText describe(int error, quint16 port) {
    return error == EADDRINUSE
               ? text("Port %1 ist schon belegt. Läuft Vasterline zweimal?",
                      "Port %1 is already in use. Is Vasterline running twice?", port)
               : text("Server konnte nicht starten: %1", "Server could not start: %1", systemMessage(error));
}

// No phone may end the program, which may be copying a card: not even when there is no memory left for it.
bool withoutHarm(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace

// Accepts connections on a thread of its own, until it is stopped.
class RemoteServer::Listener {
public:
    Listener(int socket, std::shared_ptr<RemoteRouter> router, const Configuration& configuration)
        : socket(socket), router(std::move(router)), configuration(configuration) {}
    ~Listener() { ::close(socket); }

    static void run(const std::shared_ptr<Listener>& self) {
        std::thread([self] {
            for (;;) {
                sockaddr_storage peer{};
                socklen_t size = sizeof peer;
                // The new connection doesn't block, but accept4() itself still waits on the
                // listening socket.
                const int connection = accept4(self->socket, reinterpret_cast<sockaddr*>(&peer), &size,
                                               SOCK_CLOEXEC | SOCK_NONBLOCK);
                // Has to be asked before the result is used: stop() wakes accept4() with an error,
                // and only the flag tells that from a passing failure.
                if (self->isStopped()) {
                    if (connection >= 0) ::close(connection);
                    return;
                }
                // When it fails, nothing is free for another phone right now.
                if (connection < 0 || !withoutHarm([&] { take(self, connection, peer, size); }))
                    std::this_thread::sleep_for(10ms);
            }
        }).detach();
    }

    // The flag is set first, so the accept thread finds it when shutdown() wakes it. take() checks
    // the same flag under the lock, so no connection can slip in after closeAll(). The socket is
    // not closed here, as its number could be given to another file while the thread still uses
    // it.
    void stop() {
        {
            const std::lock_guard guard(lock);
            stopped = true;
        }
        shutdown(socket, SHUT_RDWR);
        closeAll();
    }

    // Also used for a new token, with the server still listening. The known addresses go too,
    // since a pairing with the old token no longer counts.
    void closeAll() {
        const std::lock_guard guard(lock);
        for (const Place& place : connections) place.connection->close();
        connections.clear();
        phones.clear();
    }

private:
    static void take(const std::shared_ptr<Listener>& self, int socket, const sockaddr_storage& peer,
                     socklen_t peerSize) {
        const int on = 1;
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        const auto connection = std::make_shared<RemoteConnection>(
            socket, self->router, RemoteConnection::Seconds(self->configuration.patience));
        std::array<char, NI_MAXHOST> address{};
        // NI_NUMERICHOST avoids a name lookup, which could hold up the accept thread and with it
        // all other phones.
        if (getnameinfo(reinterpret_cast<const sockaddr*>(&peer), peerSize, address.data(), address.size(),
                        nullptr, 0, NI_NUMERICHOST) != 0 ||
            !LocalNetworkPolicy::isLocal(QString::fromLatin1(address.data())))
            return;
        {
            const std::lock_guard guard(self->lock);
            if (self->stopped || !self->makeRoom()) return;
            self->connections << Place{connection, address.data()};
        }
        // Gives the place back when a connection ends. If makeRoom() or closeAll() has already
        // removed it, the address is not remembered; otherwise a phone thrown out by a new token
        // would count as paired again.
        const auto leave = [self, connection, address = QByteArray(address.data())] {
            const std::lock_guard guard(self->lock);
            const bool wasOpen = self->connections.removeIf(
                [&](const Place& place) { return place.connection == connection; });
            if (wasOpen && connection->isPaired()) self->phones << address;
        };
        // Starting a thread throws when the system has none left. The place is already taken by
        // then and has to be given back, or it would count against the limits until closeAll().
        const bool isServed = withoutHarm([&] {
            std::thread([connection, leave] {
                // An exception that leaves a thread's function ends the whole program. Caught
                // here, it also lets leave() run after a failure.
                withoutHarm([&] { connection->serve(); });
                leave();
            }).detach();
        });
        if (!isServed) leave();
    }

    struct Place {
        std::shared_ptr<RemoteConnection> connection;
        QByteArray address;
    };

    // Whether there is a place for one more. Strangers make room for each other and for phones, or a few
    // silent connections would keep all phones out: the oldest goes of those devices that have the most. One
    // that was paired before is about to show it again, and goes last.
    bool makeRoom() {
        // Comes first so that further connections of a paired device are not counted among the
        // strangers below.
        for (const Place& place : std::as_const(connections))
            if (place.connection->isPaired()) phones << place.address;
        QMap<QByteArray, qsizetype> strangers;
        qsizetype count = 0;
        for (const Place& place : std::as_const(connections)) {
            if (place.connection->isPaired()) continue;
            // Counts every unpaired connection, while `strangers` leaves out those from known
            // addresses. With a limit of 8, five from one unknown device and three from another
            // leave no room, and the oldest of the five goes.
            ++count;
            if (!phones.contains(place.address)) ++strangers[place.address];
        }
        const bool isFull = connections.size() >= configuration.maxConnections;
        if (!isFull && count < configuration.maxStrangers) return true;
        // While there is any unknown device this is at least 1, and known addresses, which give 0,
        // are spared. When only known ones are left it is 0, and the oldest unpaired connection of
        // theirs goes.
        const qsizetype most = strangers.isEmpty() ? 0 : *std::ranges::max_element(strangers);
        const auto oldest = std::ranges::find_if(connections, [&](const Place& place) {
            return !place.connection->isPaired() && strangers.value(place.address) == most;
        });
        if (oldest == connections.end()) return false;  // they are all paired
        oldest->connection->close();
        connections.erase(oldest);
        return true;
    }

    bool isStopped() const {
        const std::lock_guard guard(lock);
        return stopped;
    }

    const int socket;
    const std::shared_ptr<RemoteRouter> router;
    const Configuration configuration;
    mutable std::mutex lock;  // guards what follows
    bool stopped = false;
    QList<Place> connections;  // the oldest first
    QSet<QByteArray> phones;   // the addresses of devices that were paired
};

RemoteServer::RemoteServer(std::shared_ptr<RemoteRouter> router, Configuration configuration)
    : router(std::move(router)), configuration(std::move(configuration)) {}

// Unlike stop() it emits nothing. The threads are not waited for; they hold the Listener and don't
// need this object.
RemoteServer::~RemoteServer() {
    if (listener) listener->stop();
}

void RemoteServer::set(const Status& status) {
    status_ = status;
    emit changed();
}

void RemoteServer::start() {
    if (listener) return;
    int socket = listenOn(AF_INET6, configuration.port);
    // A port in use is reported as such. Any other failure, such as a system without IPv6, leads
    // to a second attempt, and errno then belongs to that one.
    if (socket < 0 && errno != EADDRINUSE) socket = listenOn(AF_INET, configuration.port);
    if (socket < 0) return set({Status::Kind::failed, 0, describe(errno, configuration.port)});
    listener = std::make_shared<Listener>(socket, router, configuration);
    Listener::run(listener);

    const quint16 port = portOf(socket);
    // The name is taken over on the main thread, where the server lives, so it cannot vanish
    // between the check of the pointer and its use.
    const auto named = [self = QPointer(this)](const QString& host) {
        MainThread::post([self, host] {
            if (!self) return;
            self->localHost = host;
            emit self->changed();
        });
    };
    if (const QString& name = configuration.serviceName; !name.isEmpty())
        announcement = std::make_unique<ServiceAnnouncement>(name, u"_http._tcp"_s, port, named);
    set({Status::Kind::running, port, {}});
}

void RemoteServer::stop() {
    // Resetting the pointer alone would end nothing, as the threads keep the Listener alive.
    if (listener) listener->stop();
    listener.reset();
    announcement.reset();
    set({});
}

void RemoteServer::rotateToken(const QString& token) {
    // The new token has to be in place before the connections are closed, or a phone could come
    // back at once with the old one.
    router->setAuth({token});
    if (listener) listener->closeAll();
}

QList<QUrl> RemoteServer::pairingURLs(QStringList hosts) const {
    if (!localHost.isEmpty()) hosts << localHost;
    // The port in use may differ from the configured one, which can be 0.
    const quint16 port = status_.kind == Status::Kind::running ? status_.port : configuration.port;
    QList<QUrl> links;
    for (const QString& host : hosts) {
        const QUrl link(u"http://%1:%2/pair?k=%3"_s.arg(host).arg(port).arg(router->auth().token),
                        QUrl::StrictMode);
        if (link.isValid()) links << link;
    }
    return links;
}
