#include "Volumes/PhysicalIdentity.h"

#include <QRegularExpression>

QStringList PhysicalIdentity::drives(const QString& identity) {
    // The path of a disk image may hold a "+" of its own.
    static const QRegularExpression joint(u"\\+(?=disk:|image:)"_s);
    return identity.split(joint);
}

bool PhysicalIdentity::shareADrive(const QString& a, const QString& b) {
    const QStringList others = drives(b);
    const QStringList own = drives(a);
    return std::any_of(own.begin(), own.end(), [&](const QString& drive) { return others.contains(drive); });
}

qsizetype PhysicalIdentity::separateDrives(const QStringList& identities) {
    // Volumes on few drives first: they get in the way of the fewest others.
    QStringList ordered = identities;
    std::stable_sort(ordered.begin(), ordered.end(),
                     [](const QString& a, const QString& b) { return drives(a).size() < drives(b).size(); });
    QStringList counted;
    for (const QString& identity : std::as_const(ordered)) {
        if (std::none_of(counted.begin(), counted.end(),
                         [&](const QString& other) { return shareADrive(identity, other); }))
            counted << identity;
    }
    return counted.size();
}
