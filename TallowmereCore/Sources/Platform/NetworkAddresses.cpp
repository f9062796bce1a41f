/*
 * Lists the computer's IPv4 addresses together with what helps to choose among them.
 * networkAddresses() reads the default routes once through waysOut(), then walks the system's
 * interfaces and asks hasHardware() about each one it keeps. An unreadable route table only leaves
 * the metrics out, while a failing getifaddrs() gives an empty list.
 */
#include "Platform/NetworkAddresses.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>

#include <QDir>
#include <QFile>
#include <QMap>

namespace {

// Hardware has a device. A bridge or a bond stands on other interfaces.
bool hasHardware(const QString& interface, int depth = 0) {
    const QDir folder(u"/sys/class/net/"_s + interface);
    if (folder.exists(u"device"_s)) return true;
    const QStringList below = folder.entryList({u"lower_*"_s}, QDir::AllEntries | QDir::System);
    // The entry "lower_eth0" leads to "eth0", as the prefix has six characters. The depth ends the
    // search after four levels below the first interface, so links that form a circle can't keep
    // it going.
    return depth < 4 && std::any_of(below.begin(), below.end(),
                                    [&](const QString& name) { return hasHardware(name.mid(6), depth + 1); });
}

// The metric of each interface's way out into the world.
QMap<QString, qint64> waysOut() {
    QMap<QString, qint64> result;
    QFile table(u"/proc/net/route"_s);
    if (!table.open(QIODevice::ReadOnly)) return result;
    for (const QByteArray& line : table.readAll().split('\n')) {
        const auto columns = line.simplified().split(' ');
        // Destination and mask both zero mark a default route. The table's heading fails this test
        // too, and so does the empty last line.
        if (columns.size() < 8 || columns[1] != "00000000" || columns[7] != "00000000") continue;
        const QString interface = QString::fromUtf8(columns[0]);
        const qint64 metric = columns[6].toLongLong();
        // An interface may have several default routes: 600 and then 100 leaves 100. For the first
        // one, the metric is compared with itself.
        result[interface] = std::min(metric, result.value(interface, metric));
    }
    return result;
}

}  // namespace

QList<NetworkAddress> networkAddresses() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return {};
    // Frees the whole list on every way out; the loop below only borrows its entries.
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> all(first, freeifaddrs);
    const auto ways = waysOut();
    QList<NetworkAddress> result;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        // An entry may come without an address, so the pointer is tested before the family is
        // read.
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET || !(entry->ifa_flags & IFF_UP) ||
            (entry->ifa_flags & IFF_LOOPBACK))
            continue;
        std::array<char, NI_MAXHOST> address{};
        if (getnameinfo(entry->ifa_addr, sizeof(sockaddr_in), address.data(), address.size(), nullptr, 0,
                        NI_NUMERICHOST) != 0)
            continue;
        NetworkAddress found{QString::fromLocal8Bit(entry->ifa_name), QString::fromLatin1(address.data())};
        found.isVirtual = !hasHardware(found.interface);
        if (const auto way = ways.constFind(found.interface); way != ways.constEnd())
            found.routeMetric = *way;
        result << found;
    }
    return result;
}
