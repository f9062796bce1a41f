#include "Platform/Buses.h"

#include <QDBusConnection>
#include <QDBusError>
#include <atomic>

#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

QDBusMessage callOn(const QString& address, bool mayAskUser, const QDBusMessage& request,
                    std::chrono::duration<double> limit) {
    const int milliseconds = int(std::clamp(limit.count(), 0.0, 86'400.0) * 1000);
    // A stuck service ends the call at the limit, and only a stuck bus leaves the thread behind.
    const auto answer = callWithin(limit + 1s, [address, mayAskUser, request, milliseconds] {
        // A connection of its own: the shared one stays dead once the bus was away.
        static std::atomic<int> count;
        const QString name = u"vasterline-%1"_s.arg(++count);
        QDBusMessage answer;
        {
            const auto bus = QDBusConnection::connectToBus(address, name);
            if (bus.isConnected()) {
                QDBusMessage message = request;
                message.setInteractiveAuthorizationAllowed(mayAskUser);
                answer = bus.call(message, QDBus::Block, milliseconds);
            } else {
                answer = QDBusMessage::createError(bus.lastError());
            }
        }
        QDBusConnection::disconnectFromBus(name);
        return answer;
    });
    return answer.value_or(
        QDBusMessage::createError(QDBusError::NoReply, u"%1 does not answer"_s.arg(request.service())));
}

}  // namespace

QString SystemBus::address() {
    return qEnvironmentVariable("DBUS_SYSTEM_BUS_ADDRESS", u"unix:path=/run/dbus/system_bus_socket"_s);
}

QDBusMessage SystemBus::call(const QDBusMessage& request, std::chrono::duration<double> limit) {
    return callOn(address(), true, request, limit);
}

QDBusMessage SessionBus::call(const QDBusMessage& request, std::chrono::duration<double> limit) {
    const QString usual =
        u"unix:path=%1/bus"_s.arg(qEnvironmentVariable("XDG_RUNTIME_DIR", u"/nonexistent"_s));
    return callOn(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS", usual), false, request, limit);
}
