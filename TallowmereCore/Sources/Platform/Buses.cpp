/*
 * Sends D-Bus requests and waits for the answers, each talk over a private connection that closes
 * when the talk ends. A single call passes through callOn, which runs talkOn under callWithin, so
 * a hanging bus does not hold the caller beyond the limit and one second. Both buses share this
 * path and differ in their address and in whether the user may be asked for consent.
 */
#include "Platform/Buses.h"

#include <QDBusConnection>
#include <QDBusError>
#include <atomic>

using namespace std::chrono_literals;

namespace {

using Limit = std::chrono::duration<double>;
using Ask = SessionBus::Ask;

// A connection of its own for each talk: the shared one stays dead once the bus was away.
void talkOn(const QString& address, bool mayAskUser, Limit limit,
            const std::function<void(const Ask&)>& talk) {
    // Qt keeps connections by name for the whole process, so talks that run at the same time on
    // several threads need different names.
    static std::atomic<int> count;
    const QString name = u"vasterline-%1"_s.arg(++count);
    const auto start = std::chrono::steady_clock::now();
    {
        const auto bus = QDBusConnection::connectToBus(address, name);
        talk([&](const QDBusMessage& request) {
            if (!bus.isConnected()) return QDBusMessage::createError(bus.lastError());
            // The limit covers the whole talk: with 10 seconds allowed and 4 gone, the next call
            // gets 6.
            const Limit left = limit - (std::chrono::steady_clock::now() - start);
            QDBusMessage message = request;
            message.setInteractiveAuthorizationAllowed(mayAskUser);
            // Qt takes a negative timeout as its own default, so a spent limit still gives 1
            // millisecond. The cap of a day keeps the milliseconds within an int.
            return bus.call(message, QDBus::Block, int(std::clamp(left.count(), 0.001, 86'400.0) * 1000));
        });
    }
    QDBusConnection::disconnectFromBus(name);
}

QDBusMessage callOn(const QString& address, bool mayAskUser, const QDBusMessage& request, Limit limit) {
    // A stuck service ends the call at the limit, and only a stuck bus leaves the thread behind.
    const auto answer = callWithin(limit + 1s, [=] {
        // The lambda holds copies of the arguments, since its thread may still run when the caller
        // has already been given NoReply.
        QDBusMessage answer;
        talkOn(address, mayAskUser, limit, [&](const Ask& ask) { answer = ask(request); });
        return answer;
    });
    return answer.value_or(
        QDBusMessage::createError(QDBusError::NoReply, u"%1 does not answer"_s.arg(request.service())));
}

}  // namespace

QString SystemBus::address() {
    return qEnvironmentVariable("DBUS_SYSTEM_BUS_ADDRESS", u"unix:path=/run/dbus/system_bus_socket"_s);
}

QDBusMessage SystemBus::call(const QDBusMessage& request, Limit limit) {
    return callOn(address(), true, request, limit);
}

QString SessionBus::address() {
    const QString usual =
        u"unix:path=%1/bus"_s.arg(qEnvironmentVariable("XDG_RUNTIME_DIR", u"/nonexistent"_s));
    return qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS", usual);
}

QDBusMessage SessionBus::call(const QDBusMessage& request, Limit limit) {
    return callOn(address(), false, request, limit);
}

void SessionBus::connected(Limit limit, const std::function<void(const Ask&)>& talk) {
    talkOn(address(), false, limit, talk);
}
