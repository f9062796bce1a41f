/*
 * Ranks the computer's network addresses and keeps those that LocalNetworkPolicy counts as local.
 */
#include "TallowmereRemote/LocalAddresses.h"

#include "TallowmereRemote/LocalNetworkPolicy.h"

QStringList LocalAddresses::current() {
    return ordered(networkAddresses());
}

QStringList LocalAddresses::ordered(QList<NetworkAddress> addresses) {
    // Real interfaces come before virtual ones, then the lower metric wins; an address without a
    // metric goes last in its group.
    const auto rank = [](const NetworkAddress& address) {
        return std::tuple(address.isVirtual, address.routeMetric.value_or(std::numeric_limits<qint64>::max()),
                          address.interface);
    };
    std::stable_sort(addresses.begin(), addresses.end(),
                     [&](const auto& a, const auto& b) { return rank(a) < rank(b); });
    QStringList result;
    // 169.254 addresses pass isLocal but are left out here. Of duplicates the best placed stays.
    for (const NetworkAddress& found : addresses)
        if (LocalNetworkPolicy::isLocal(found.address) && !found.address.startsWith("169.254."_L1) &&
            !result.contains(found.address))
            result << found.address;
    return result;
}
