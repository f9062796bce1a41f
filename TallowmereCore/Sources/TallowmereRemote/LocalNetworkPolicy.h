#pragma once

#include <QString>

namespace LocalNetworkPolicy {

// Whether an address ("192.168.1.20", "fe80::1%eth0") belongs to this computer or its own network, the only
// place that phones may connect from. Names do not.
bool isLocal(const QString& address);

}  // namespace LocalNetworkPolicy
