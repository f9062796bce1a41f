#pragma once

#include <QDBusMessage>
#include <chrono>

#include "Support/TimedCall.h"

// Calls to other programs' services over D-Bus. They wait for the answer, at most for the limit, also when
// the service or the bus itself is stuck. A failure is an answer of the type ErrorMessage. Not for the main
// thread.

// The services of the system, such as UDisks2 and logind.
namespace SystemBus {

// For whoever needs a connection that lasts.
QString address();

// May ask the user for an administrator's consent.
QDBusMessage call(const QDBusMessage& request, std::chrono::duration<double> limit);

}  // namespace SystemBus

// Those of the user's desktop, such as the keyring, notices and the file manager. Without a desktop there is
// no such bus, and none is started.
namespace SessionBus {

using Ask = std::function<QDBusMessage(const QDBusMessage& request)>;

QString address();

QDBusMessage call(const QDBusMessage& request, std::chrono::duration<double> limit);

// Several calls that belong together: some services know their callers by the connection. `talk` runs on
// another thread and may outlive the limit, so it owns what it touches.
template <class Talk>
auto converse(std::chrono::duration<double> limit, Talk talk);

// Connects the calling thread for as long as `talk` runs.
void connected(std::chrono::duration<double> limit, const std::function<void(const Ask&)>& talk);

}  // namespace SessionBus

template <class Talk>
auto SessionBus::converse(std::chrono::duration<double> limit, Talk talk) {
    // A stuck service ends its call at the limit, and only a stuck bus leaves the thread behind.
    return callWithin(limit + std::chrono::seconds(1), [limit, talk = std::move(talk)] {
        std::optional<decltype(talk(Ask()))> result;
        connected(limit, [&](const Ask& ask) { result = talk(ask); });
        return *result;
    });
}
