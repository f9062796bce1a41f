#include "Volumes/PhysicalIdentity.h"

#include <QRegularExpression>

namespace {

const QString serialMark = u"|serial:"_s;

bool isSameDrive(const QString& a, const QString& b) {
    const auto id = [](const QString& drive) { return drive.section(serialMark, 0, 0); };
    const auto serial = [](const QString& drive) { return drive.section(serialMark, 1); };
    return id(a) == id(b) || (!serial(a).isEmpty() && serial(a) == serial(b));
}

}  // namespace

QStringList PhysicalIdentity::drives(const QString& identity) {
    // The path of a disk image may hold a "+" of its own.
    static const QRegularExpression joint(u"\\+(?=disk:|image:)"_s);
    return identity.split(joint);
}

QString PhysicalIdentity::ofDisk(const QString& id, const std::optional<QString>& serial) {
    return u"disk:"_s + id + (serial ? serialMark + *serial : QString());
}

bool PhysicalIdentity::shareADrive(const QString& a, const QString& b) {
    const QStringList others = drives(b);
    const QStringList own = drives(a);
    return std::ranges::any_of(own, [&](const QString& drive) {
        return std::ranges::any_of(others, [&](const QString& other) { return isSameDrive(drive, other); });
    });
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
