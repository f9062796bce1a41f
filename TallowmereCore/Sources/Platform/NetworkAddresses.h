#pragma once

#include <QList>
#include <QString>
#include <optional>

// An IPv4 address of this computer, on an interface that is up. The loopback is left out.
struct NetworkAddress {
    QString interface;
    QString address;
    bool isVirtual = false;             // a tunnel, or a bridge that no cable and no radio belongs to
    std::optional<qint64> routeMetric;  // when a way out leads through it; the lowest one is taken
};

QList<NetworkAddress> networkAddresses();
