#pragma once

#include <QDBusMessage>
#include <chrono>

// Calls to the services of the system, such as UDisks2 and logind.
namespace SystemBus {

// Waits for the answer, at most for the limit, also when the service or the bus itself is stuck. A failure is
// an answer of the type ErrorMessage. May ask the user for an administrator's consent. Not for the main
// thread.
QDBusMessage call(const QDBusMessage& request, std::chrono::duration<double> limit);

}  // namespace SystemBus
