#pragma once

#include <QDBusMessage>
#include <chrono>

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

QDBusMessage call(const QDBusMessage& request, std::chrono::duration<double> limit);

}  // namespace SessionBus
