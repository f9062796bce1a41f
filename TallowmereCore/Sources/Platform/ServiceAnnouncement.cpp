/*
 * Publishes a service through Avahi from a detached thread, so that the constructor need not wait
 * for D-Bus. The thread asks for the host name, makes an entry, tries other names while they
 * collide, and then sleeps. It shares a State with the object, whose destructor sets isOver there;
 * the thread then ends and drops its connection, and Avahi withdraws the entry.
 */
#include "Platform/ServiceAnnouncement.h"

#include <QDBusConnection>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QUuid>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "Platform/Buses.h"

using namespace std::chrono_literals;

struct ServiceAnnouncement::State {
    std::mutex lock;  // guards what follows
    std::condition_variable changed;
    bool isOver = false;

    // False when it is over by then.
    bool pause(std::chrono::milliseconds time) {
        std::unique_lock guard(lock);
        // wait_for() returns the value of isOver: a full wait gives true, the end of the object
        // gives false at once.
        return !changed.wait_for(guard, time, [&] { return isOver; });
    }
};

namespace {

// What Avahi answers to "GetState" of an entry.
enum GroupState { established = 2, collision = 3, failed = 4 };

class Avahi {
public:
    Avahi() : connection(QDBusConnection::connectToBus(SystemBus::address(), name)) {}
    ~Avahi() { QDBusConnection::disconnectFromBus(name); }

    // The first value of the answer; invalid when it fails.
    QVariant call(const QString& object, const char* interface, const char* method,
                  const QVariantList& arguments = {}) const {
        auto request = QDBusMessage::createMethodCall(
            service, object, u"org.freedesktop.Avahi."_s + interface, QLatin1String(method));
        request.setArguments(arguments);
        const auto answer = connection.call(request, QDBus::Block, 5000);
        if (answer.type() != QDBusMessage::ReplyMessage) return {};
        // Methods such as Commit answer without a value; `true` stands in for it, so that only a
        // failed call is invalid.
        return answer.arguments().value(0, true);
    }

private:
    const QString service = u"org.freedesktop.Avahi"_s;
    // A unique name gives each announcement a connection of its own. It must be declared before
    // `connection`, which is made with it.
    const QString name = u"vasterline-avahi-"_s + QUuid::createUuid().toString(QUuid::WithoutBraces);
    const QDBusConnection connection;
};

}  // namespace

ServiceAnnouncement::ServiceAnnouncement(const QString& name, const QString& type, quint16 port,
                                         std::function<void(const QString&)> named)
    : state(std::make_shared<State>()) {
    std::thread([state = state, name = QString(name), type, port, named = std::move(named)]() mutable {
        qDBusRegisterMetaType<QList<QByteArray>>();
        // An entry lives as long as the connection that made it.
        const Avahi avahi;
        const QString host = avahi.call(u"/"_s, "Server", "GetHostNameFqdn").toString();
        if (host.isEmpty()) return;
        // The destructor does not wait, so this may still run after the object is gone; what
        // `named` uses has to allow for that.
        named(host);
        const QString entry = avahi.call(u"/"_s, "Server", "EntryGroupNew").value<QDBusObjectPath>().path();
        const int any = -1;
        for (int attempt = 0; attempt < 10 && !entry.isEmpty(); ++attempt) {
            const bool isNew =
                avahi
                    .call(entry, "EntryGroup", "AddService",
                          {any, any, 0u, name, type, QString(), QString(), QVariant::fromValue(port),
                           QVariant::fromValue(QList<QByteArray>())})
                    .isValid() &&
                avahi.call(entry, "EntryGroup", "Commit").isValid();
            // A refused entry is treated like a collision found later and gets another name. Below
            // `established` Avahi is still busy with it, so its state is asked for every 250 ms.
            int result = isNew ? 0 : collision;
            while (isNew && result < established) {
                if (!state->pause(250ms)) return;
                result = avahi.call(entry, "EntryGroup", "GetState").value<int>();
            }
            if (result != collision) break;
            // Another computer of the same name: this one becomes "Vasterline #2".
            name = avahi.call(u"/"_s, "Server", "GetAlternativeServiceName", {name}).toString();
            avahi.call(entry, "EntryGroup", "Reset");
        }
        // An entry that stands needs `avahi` to stay alive until the object is gone. A failed
        // entry and ten used-up attempts end up waiting here too.
        std::unique_lock guard(state->lock);
        state->changed.wait(guard, [&] { return state->isOver; });
    }).detach();
}

ServiceAnnouncement::~ServiceAnnouncement() {
    const std::lock_guard guard(state->lock);
    state->isOver = true;
    state->changed.notify_all();
}
