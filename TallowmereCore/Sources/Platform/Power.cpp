/*
 * Tells how the computer is powered and how long nobody has touched it, and keeps it from sleeping
 * or ending the session. The reading functions ask sysfs and the desktop anew on each call.
 * keepAwake() and keepSession() return a handle that owns an open descriptor, a bus connection or
 * both; the request ends when the last copy of the handle goes. An empty handle means that nothing
 * was granted.
 */
#include "Platform/Power.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusUnixFileDescriptor>
#include <QDir>
#include <QUuid>

#include "Platform/Buses.h"

using namespace std::chrono_literals;

// The root goes in front of the sysfs path, so that a folder with the same layout can be read in
// its place.
QList<PowerSupply> Power::supplies(const QString& root) {
    const QString folder = root + u"/sys/class/power_supply"_s;
    QList<PowerSupply> supplies;
    for (const QString& name : QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        const auto text = [&](const char* fact) {
            // A missing or unreadable file counts as empty text, so a supply without a "scope" is
            // kept.
            QFile file(folder + u'/' + name + u'/' + QLatin1String(fact));
            return file.open(QIODevice::ReadOnly) ? file.read(100).trimmed() : QByteArray();
        };
        // These supply only a device of their own, such as a wireless mouse, and not the computer.
        if (text("scope") == "Device") continue;
        PowerSupply supply;
        supply.isBattery = text("type") == "Battery";
        // A battery gives power only while it discharges; a full or charging one doesn't. Anything
        // else does when it is online.
        supply.givesPower = supply.isBattery ? text("status") == "Discharging" : text("online") == "1";
        bool isNumber = false;
        const int percent = text("capacity").toInt(&isNumber);
        // Without a readable number the percentage stays unset, which is not the same as an empty
        // battery at 0.
        if (isNumber) supply.percent = percent;
        supplies << supply;
    }
    return supplies;
}

std::chrono::duration<double> Power::untouchedFor() {
    // Gives nothing on an error or an answer without a value, so that the next service is tried.
    // An idle time of 0 is a real answer and ends the search.
    const auto ask = [](const char* service, const char* object, const char* method) {
        const auto request = QDBusMessage::createMethodCall(QLatin1String(service), QLatin1String(object),
                                                            QLatin1String(service), QLatin1String(method));
        const auto answer = SessionBus::call(request, 2s);
        const QVariant milliseconds = answer.arguments().value(0);
        return answer.type() == QDBusMessage::ReplyMessage && milliseconds.isValid()
                   ? std::optional(std::chrono::milliseconds(milliseconds.toLongLong()))
                   : std::nullopt;
    };
    // GNOME, then KDE.
    if (const auto time =
            ask("org.gnome.Mutter.IdleMonitor", "/org/gnome/Mutter/IdleMonitor/Core", "GetIdletime"))
        return *time;
    if (const auto time = ask("org.freedesktop.ScreenSaver", "/ScreenSaver", "GetSessionIdleTime"))
        return *time;

    // Other desktops tell logind once they take the user for gone.
    auto request = QDBusMessage::createMethodCall(u"org.freedesktop.login1"_s, u"/org/freedesktop/login1"_s,
                                                  u"org.freedesktop.DBus.Properties"_s, u"GetAll"_s);
    request << u"org.freedesktop.login1.Manager"_s;
    const auto state = qdbus_cast<QVariantMap>(SystemBus::call(request, 2s).arguments().value(0));
    // Microseconds on the monotonic clock, which steady_clock also reads on Linux; that is why the
    // two can be subtracted below. If the call failed, the map is empty and the result is 0, as if
    // somebody had just been there.
    const std::chrono::microseconds since(state.value(u"IdleSinceHintMonotonic"_s).toLongLong());
    if (!state.value(u"IdleHint"_s).toBool() || since <= 0s) return 0s;
    // Keeps the result from going below zero.
    return std::max<std::chrono::duration<double>>(
        0s, std::chrono::steady_clock::now().time_since_epoch() - since);
}

namespace {

std::shared_ptr<void> inhibit(const QString& what, const QString& reason) {
    auto request = QDBusMessage::createMethodCall(u"org.freedesktop.login1"_s, u"/org/freedesktop/login1"_s,
                                                  u"org.freedesktop.login1.Manager"_s, u"Inhibit"_s);
    request << what << u"Vasterline"_s << reason << u"block"_s;
    const auto answer = SystemBus::call(request, 10s).arguments();
    // The lock lasts as long as the descriptor is open.
    const auto lock = answer.value(0).value<QDBusUnixFileDescriptor>();
    // The descriptor moves into shared ownership, so the lock outlives this function and ends with
    // the last copy of the pointer.
    return lock.isValid() ? std::make_shared<QDBusUnixFileDescriptor>(lock) : nullptr;
}

// A request to the desktop's session manager, which lasts as long as the connection.
class SessionRequest {
public:
    explicit SessionRequest(const QString& reason) {
        // Each request has a connection under a random name, so ending one leaves other requests
        // and the program's shared connection alone.
        const auto bus = QDBusConnection::connectToBus(SessionBus::address(), name);
        if (!bus.isConnected()) return;
        auto request =
            QDBusMessage::createMethodCall(u"org.gnome.SessionManager"_s, u"/org/gnome/SessionManager"_s,
                                           u"org.gnome.SessionManager"_s, u"Inhibit"_s);
        // The desktop's flags are bits, of which 1 stands for logging out. Window 0 says that no
        // window belongs to the request.
        constexpr uint noWindow = 0, loggingOut = 1;
        request << u"vasterline"_s << noWindow << reason << loggingOut;
        isHeld = bus.call(request, QDBus::Block, 5000).type() == QDBusMessage::ReplyMessage;
    }
    ~SessionRequest() { QDBusConnection::disconnectFromBus(name); }
    // A copy would have the same name, and its destructor would cut the connection that the
    // original still needs.
    SessionRequest(const SessionRequest&) = delete;
    SessionRequest& operator=(const SessionRequest&) = delete;

    bool isHeld = false;

private:
    // Initialized before the constructor's body runs, which already connects under this name.
    const QString name = QUuid::createUuid().toString();
};

}  // namespace

std::shared_ptr<void> Power::keepAwake(const QString& reason) {
    // "sleep" too: desktops decide for themselves when nobody has been there for long enough, and then ask
    // for sleep.
    return inhibit(u"sleep:idle"_s, reason);
}

std::shared_ptr<void> Power::keepSession(const QString& reason) {
    using Held = std::pair<std::shared_ptr<void>, std::shared_ptr<SessionRequest>>;
    // Both ways are tried, since a desktop may heed only one of them. One that succeeds is enough;
    // if both fail, the pair is dropped here and the connection closes with it.
    const auto held =
        std::make_shared<Held>(inhibit(u"shutdown"_s, reason), std::make_shared<SessionRequest>(reason));
    return held->first || held->second->isHeld ? held : nullptr;
}
