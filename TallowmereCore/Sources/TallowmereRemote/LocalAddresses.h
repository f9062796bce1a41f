#pragma once

#include <QStringList>

#include "Platform/NetworkAddresses.h"

// The addresses under which phones in the same network may find this computer, the likeliest first.
namespace LocalAddresses {

QStringList current();

// The rule behind it: first the way that leads out, last tunnels and virtual bridges.
QStringList ordered(QList<NetworkAddress> addresses);

}  // namespace LocalAddresses
