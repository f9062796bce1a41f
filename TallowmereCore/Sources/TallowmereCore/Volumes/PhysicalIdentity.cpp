/*
 * Decides from text whether volumes lie on the same drives. An identity joins one or more drives
 * with "+", each with an id and perhaps a serial number; drives splits it, and anyPair compares
 * the drives of two identities pair by pair. noteShared collects serial numbers that several
 * drives have in common until the process ends, and these count for less or nothing in later
 * comparisons, so the same question can get another answer afterwards.
 */
#include "Volumes/PhysicalIdentity.h"

#include <QRegularExpression>
#include <QSet>
#include <mutex>

namespace {

const QString diskMark = u"disk:"_s;
const QString serialMark = u"|serial:"_s;

std::mutex lock;
QSet<QString> sharedSerials;  // guarded by the lock

bool isShared(const QString& serial) {
    const std::lock_guard guard(lock);
    return sharedSerials.contains(serial);
}

struct Drive {
    QString id, serial;  // empty when unknown
};

// "disk:A|serial:S" gives id A and serial S. Without the disk mark the text itself is the id, as
// with "image:/a.dmg".
Drive parse(const QString& drive) {
    const qsizetype begin = drive.startsWith(diskMark) ? diskMark.size() : 0;
    const qsizetype end = drive.indexOf(serialMark);
    if (end < 0) return {drive.mid(begin), QString()};
    return {drive.mid(begin, end - begin), drive.mid(end + serialMark.size())};
}

// Calls `match` with each drive of the one and each of the other, until it is true. Where a disk had no
// table, earlier releases have written its serial number in the place of the id.
template <class Match>
bool anyPair(const QString& a, const QString& b, const Match& match) {
    const QStringList own = PhysicalIdentity::drives(a), others = PhysicalIdentity::drives(b);
    for (const QString& one : own)
        for (const QString& other : others) {
            Drive x = parse(one), y = parse(other);
            // With "disk:S" against "disk:A|serial:S", the lone S equals the other's serial
            // number, so it moves from id to serial and the two can match by it.
            if (x.serial.isEmpty() && x.id == y.serial) std::swap(x.id, x.serial);
            if (y.serial.isEmpty() && y.id == x.serial) std::swap(y.id, y.serial);
            if (match(x, y)) return true;
        }
    return false;
}

bool haveOneSerial(const Drive& a, const Drive& b) {
    return !a.serial.isEmpty() && a.serial == b.serial;
}

// What one pair of numbers says, or else another one.
struct Answer {
    bool compare(const QString& a, const QString& b) {
        if (a.isEmpty() || b.isEmpty()) return false;
        // An unequal pair sets false but does not end the search, so a later equal pair can still
        // make it true; with no comparable pair it stays empty.
        answer = a == b;
        return *answer;
    }
    std::optional<bool> answer;
};

}  // namespace

QStringList PhysicalIdentity::drives(const QString& identity) {
    // The path of a disk image may hold a "+" of its own.
    static const QRegularExpression joint(u"\\+(?=disk:|image:)"_s);
    // "disk:A+image:/b+c.dmg" becomes two drives, since no mark follows the second "+".
    return identity.contains(u'+') ? identity.split(joint) : QStringList(identity);
}

QString PhysicalIdentity::ofDisk(const QString& id, const std::optional<QString>& serial) {
    return diskMark + id + (serial ? serialMark + *serial : QString());
}

void PhysicalIdentity::noteShared(const QList<QString>& serials) {
    const std::lock_guard guard(lock);
    for (const QString& serial : serials) sharedSerials.insert(serial);
}

bool PhysicalIdentity::shareADrive(const QString& a, const QString& b) {
    return anyPair(a, b, [](const Drive& one, const Drive& other) {
        if (one.id == other.id) return true;
        // A shared serial number counts as a match only where an id is missing; when both are
        // known, their difference decides.
        const bool haveIDs = !one.id.isEmpty() && !other.id.isEmpty();
        return haveOneSerial(one, other) && !(haveIDs && isShared(one.serial));
    });
}

qsizetype PhysicalIdentity::separateDrives(const QStringList& identities) {
    // Volumes on few drives first: they get in the way of the fewest others.
    QStringList ordered = identities;
    // For A+B, A and B the order becomes A, B, A+B, which counts 2; with A+B first, both others
    // would be turned away and the count would be 1.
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

std::optional<QString> PhysicalIdentity::doubtfulSerial(const QString& a, const QString& b) {
    std::optional<QString> serial;
    anyPair(a, b, [&](const Drive& one, const Drive& other) {
        // Looks for known ids that differ while the serial number agrees. Once noteShared has the
        // number, it is no longer returned.
        if (one.id.isEmpty() || other.id.isEmpty() || one.id == other.id) return false;
        if (haveOneSerial(one, other) && !isShared(one.serial)) serial = one.serial;
        return serial.has_value();
    });
    return serial;
}

std::optional<bool> PhysicalIdentity::haveSameTable(const QString& a, const QString& b,
                                                    const QString& volumeUUID) {
    Answer answer;
    anyPair(a, b, [&](const Drive& one, const Drive& other) {
        // An id that equals the volume's UUID is not compared; if no other pair can be, the result
        // is empty.
        return one.id != volumeUUID && other.id != volumeUUID && answer.compare(one.id, other.id);
    });
    return answer.answer;
}

std::optional<bool> PhysicalIdentity::haveSameSerial(const QString& a, const QString& b) {
    Answer answer;
    anyPair(a, b, [&](const Drive& one, const Drive& other) {
        return !isShared(one.serial) && answer.compare(one.serial, other.serial);
    });
    return answer.answer;
}
