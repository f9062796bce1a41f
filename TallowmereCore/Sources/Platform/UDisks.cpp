/*
 * Turns requests about block devices into D-Bus calls to UDisks2, and its answers into reasons for
 * people, a health status or a descriptor. A device name becomes an object path, call() sends the
 * request with the time left until the deadline, and failure() makes either nothing or a reason of
 * the answer. Steps that may come before UDisks2 has published a device go through
 * callOnceKnown(), which asks whatChanged before each try; wipe() and removePartitions() use
 * call() directly and ask changed() themselves. makeExFAT() expects a disk that erase() has
 * emptied. The calls wait, so they don't belong on the main thread.
 */
#include "Platform/UDisks.h"

#include <fcntl.h>

#include <QDBusArgument>
#include <QDBusError>
#include <QDBusObjectPath>
#include <QDBusUnixFileDescriptor>
#include <cerrno>
#include <thread>

#include "Platform/Buses.h"
#include "Platform/DeviceTree.h"
#include "Platform/DiskInUse.h"
#include "Support/TMError.h"

using namespace std::chrono_literals;

namespace {

// Parts of an object's path hold letters, digits and "_" only; anything else is its number in hexadecimal.
QString object(const QString& device) {
    QString path = u"/org/freedesktop/UDisks2/block_devices/"_s;
    for (const char character : device.toUtf8()) {
        // "sda1" stays as it is, while "dm-0" becomes "dm_2d0". The cast keeps bytes above 127
        // from reaching isalnum() as negative numbers, for which it is undefined.
        if (isalnum(uchar(character)) || character == '_')
            path += QLatin1Char(character);
        else
            path += u"_%1"_s.arg(uchar(character), 2, 16, QLatin1Char('0'));
    }
    return path;
}

bool isBusy(const QDBusMessage& answer) {
    return answer.errorName() == "org.freedesktop.UDisks2.Error.DeviceBusy"_L1;
}

// Compared by its beginning, as UDisks2 has longer names for the same refusal, such as
// NotAuthorizedCanObtain and NotAuthorizedDismissed.
bool isForbidden(const QDBusMessage& answer) {
    return answer.errorName().startsWith("org.freedesktop.UDisks2.Error.NotAuthorized"_L1);
}

// This is also the answer for an object that UDisks2 has not published, or that lacks the
// interface, which is why callOnceKnown() tries again after it.
bool isUnknown(const QDBusMessage& answer) {
    return answer.errorName() == QDBusError::errorString(QDBusError::UnknownMethod);
}

// What went wrong, for people. UDisks2 says it itself, unless it never got the question.
QString reason(const QDBusMessage& answer) {
    // Its words are English. These two are what people meet.
    if (isBusy(answer)) return UDisks::stillInUse().current();
    if (isForbidden(answer))
        return text("Das System erlaubt es diesem Benutzer nicht.",
                    "The system does not allow this user to do it.")
            .current();
    switch (QDBusError(answer).type()) {
        case QDBusError::NoReply:
        case QDBusError::Timeout:
        case QDBusError::TimedOut:
            return text("Das Laufwerk antwortet nicht.", "The drive does not answer.").current();
        case QDBusError::ServiceUnknown:
        case QDBusError::NoServer:
        case QDBusError::Disconnected:
            return text("Der Dienst UDisks2 läuft nicht.", "The service UDisks2 is not running.").current();
        default:
            // The reason that callOnceKnown() wraps into an error of the type Failed comes through
            // here too, and so reaches the caller in its own words.
            const QString text = answer.errorMessage().trimmed();
            return text.isEmpty() ? answer.errorName() : text;
    }
}

Disks::Failure failure(const QDBusMessage& answer) {
    return answer.type() == QDBusMessage::ErrorMessage ? Disks::Failure(reason(answer)) : std::nullopt;
}

}  // namespace

// The time runs from here, not from the first call. A steady clock keeps the deadline right when
// somebody sets the system's time.
UDisks::UDisks(Disks::Limit limit, Check whatChanged)
    : deadline(std::chrono::steady_clock::now() +
               std::chrono::duration_cast<std::chrono::milliseconds>(limit)),
      whatChanged(std::move(whatChanged)) {}

// Works on the finished text, so reason() has to begin with exactly these words, and the language
// must be the same as when the failure was made.
bool isDiskInUse(const QString& failure) {
    return failure.startsWith(UDisks::stillInUse().current());
}

LText UDisks::stillInUse() {
    return text("Das Laufwerk wird noch benutzt.", "The drive is still in use.");
}

// Here `object` is a finished object path, not a device name: the parameter hides the function
// that makes one from the other.
QDBusMessage UDisks::call(const QString& object, const char* interface, const char* method,
                          const QVariantList& arguments) {
    auto request = QDBusMessage::createMethodCall(u"org.freedesktop.UDisks2"_s, object,
                                                  QLatin1String(interface), QLatin1String(method));
    request.setArguments(arguments);
    return SystemBus::call(request, deadline - std::chrono::steady_clock::now());
}

UDisks::Failure UDisks::changed() const {
    return whatChanged ? whatChanged() : std::nullopt;
}

QDBusMessage UDisks::callOnceKnown(const QString& object, const char* interface, const char* method,
                                   const QVariantList& arguments) {
    for (;;) {
        if (const auto reason = changed()) return QDBusMessage::createError(QDBusError::Failed, *reason);
        const auto answer = call(object, interface, method, arguments);
        // Gives up when the next pause would pass the deadline: with 50 ms left, the caller gets
        // the last answer at once.
        if (!isUnknown(answer) || std::chrono::steady_clock::now() + 100ms > deadline) return answer;
        std::this_thread::sleep_for(100ms);
    }
}

// An error gives an empty map, so callers find invalid values in it and must take those for "not
// known".
QVariantMap UDisks::properties(const QString& object, const char* interface) {
    const auto answer =
        call(object, "org.freedesktop.DBus.Properties", "GetAll", {QString::fromLatin1(interface)});
    return answer.type() == QDBusMessage::ReplyMessage ? qdbus_cast<QVariantMap>(answer.arguments().value(0))
                                                       : QVariantMap();
}

std::optional<QString> UDisks::drive(const QString& disk) {
    const auto path = properties(object(disk), "org.freedesktop.UDisks2.Block")
                          .value(u"Drive"_s)
                          .value<QDBusObjectPath>()
                          .path();
    // A failed query gives an empty path, which the length rules out as well.
    return path.size() > 1 ? std::optional(path) : std::nullopt;  // "/" stands for none
}

// With this option UDisks2 refuses at once where it would otherwise have the user asked for a
// password; the refusal then shows up as isForbidden().
QVariantMap UDisks::options() const {
    return mayAskUser ? QVariantMap() : QVariantMap{{u"auth.no_user_interaction"_s, true}};
}

UDisks::Failure UDisks::mount(const QString& device, const QString& options) {
    QVariantMap arguments = this->options();
    if (!options.isEmpty()) arguments[u"options"_s] = options;
    return failure(callOnceKnown(object(device), "org.freedesktop.UDisks2.Filesystem", "Mount", {arguments}));
}

UDisks::Failure UDisks::unmount(const QString& device) {
    // Whoever reads a file only for a moment, like a phone that plays a clip piece by piece, is no reason to
    // fail.
    const auto patience = std::min(deadline, std::chrono::steady_clock::now() + 2s);
    for (;;) {
        const auto answer =
            callOnceKnown(object(device), "org.freedesktop.UDisks2.Filesystem", "Unmount", {options()});
        // Only a busy device is tried again, for 2 seconds or until the deadline if that is
        // sooner. Any other answer, good or bad, ends the loop.
        if (!isBusy(answer) || std::chrono::steady_clock::now() > patience) return failure(answer);
        std::this_thread::sleep_for(10ms);
    }
}

UDisks::Failure UDisks::wipe(const QString& volume) {
    if (const auto reason = changed()) return reason;
    const auto answer =
        call(object(volume), "org.freedesktop.UDisks2.Block", "Format", {u"empty"_s, QVariantMap()});
    // Other errors are dropped on purpose: wiping is done as far as it can be, and only a refusal
    // is worth stopping for.
    return isForbidden(answer) ? failure(answer) : std::nullopt;
}

// The kernel forgets no partition that somebody has open, and UDisks2 asks it only once when it formats a
// disk: then it waits for 20 seconds and gives up. Removing a partition by itself is more patient.
UDisks::Failure UDisks::removePartitions(const QString& disk) {
    const DeviceTree tree;
    for (const QString& partition : tree.partitions(disk)) {
        if (const auto reason = changed()) return reason;
        const auto answer =
            call(object(partition), "org.freedesktop.UDisks2.Partition", "Delete", {QVariantMap()});
        if (isForbidden(answer)) return failure(answer);
        // An unknown partition has nothing left to delete. That is why this uses call():
        // callOnceKnown() would wait for it to appear.
        if (!failure(answer) || isUnknown(answer)) continue;
        // It may be gone from the table, so that it goes with the next look at that.
        const auto patience = std::min(deadline, std::chrono::steady_clock::now() + 30s);
        while (tree.partitions(disk).contains(partition)) {
            if (const auto reason = changed()) return reason;
            // The reason given is that of the failed Delete; the answers to Rescan are not looked
            // at.
            if (std::chrono::steady_clock::now() > patience) return failure(answer);
            call(object(disk), "org.freedesktop.UDisks2.Block", "Rescan", {QVariantMap()});
            std::this_thread::sleep_for(100ms);
        }
    }
    return std::nullopt;
}

UDisks::Failure UDisks::erase(const QString& disk) {
    if (const auto reason = removePartitions(disk)) return reason;
    return failure(
        callOnceKnown(object(disk), "org.freedesktop.UDisks2.Block", "Format", {u"gpt"_s, QVariantMap()}));
}

UDisks::Failure UDisks::makeExFAT(const QString& disk, const QStringList& names) {
    // All of the disk, for the type of partition that other systems expect exFAT in.
    const quint64 start = 1 << 20;
    // UDisks2 takes a size of 0 as all the room that is left. Both numbers are quint64 because the
    // method's signature wants unsigned 64-bit values; the start is 1 << 20 = 1048576 bytes, or 1
    // MiB.
    const quint64 toTheEnd = 0;
    QDBusMessage volume;
    QStringList different = names;
    // The loop tells its first round by comparing names, so a repeated first name would skip the
    // erasing.
    different.removeDuplicates();
    for (const QString& name : std::as_const(different)) {
        // The last name may only have been refused once its partition was there.
        if (name != different.first())
            if (const auto reason = erase(disk)) return reason;
        volume =
            callOnceKnown(object(disk), "org.freedesktop.UDisks2.PartitionTable", "CreatePartitionAndFormat",
                          {start, toTheEnd, u"ebd0a0a2-b9e5-4433-87c0-68b6b72699c7"_s, QString(),
                           QVariantMap(), u"exfat"_s, QVariantMap{{u"label"_s, name}}});
        // Any failure leads to the next name, not just a refused label. If none works, the failure
        // of the last one is returned.
        if (!failure(volume)) break;
    }
    if (const auto reason = failure(volume)) return reason;
    // The answer holds the new partition's object path, so its device name need not be guessed.
    const QString partition = volume.arguments().value(0).value<QDBusObjectPath>().path();
    const auto mounted =
        callOnceKnown(partition, "org.freedesktop.UDisks2.Filesystem", "Mount", {QVariantMap()});
    // The desktop may have been faster.
    const bool isMounted = mounted.errorName() == "org.freedesktop.UDisks2.Error.AlreadyMounted"_L1;
    return isMounted ? std::nullopt : failure(mounted);
}

void UDisks::lock(const QString& device) {
    call(object(device), "org.freedesktop.UDisks2.Encrypted", "Lock", {QVariantMap()});
}

void UDisks::release(const QString& disk, bool switchOff) {
    const char* interface = "org.freedesktop.UDisks2.Drive";
    if (const auto path = drive(disk)) {
        const bool hasCard = properties(*path, interface).value(u"MediaRemovable"_s).toBool();
        // A removable medium is ejected whatever switchOff says; the drive itself, such as a card
        // reader, then stays on. Without either, nothing is sent.
        if (hasCard || switchOff) call(*path, interface, hasCard ? "Eject" : "PowerOff", {QVariantMap()});
    } else {
        // A disk image has no drive object. For any other disk without one, this call just fails,
        // and the answer is ignored.
        call(object(disk), "org.freedesktop.UDisks2.Loop", "Delete", {QVariantMap()});
    }
}

SMARTStatus UDisks::health(const QString& disk) {
    const char* interface = "org.freedesktop.UDisks2.Drive.Ata";
    const auto path = drive(disk);
    const auto isSupported = path ? properties(*path, interface).value(u"SmartSupported"_s) : QVariant();
    // Without the Ata interface the map is empty and the value invalid, which is different from a
    // drive that answers "false".
    if (!isSupported.isValid()) return SMARTStatus::unknown;  // a drive that UDisks2 cannot ask
    if (!isSupported.toBool()) return SMARTStatus::notSupported;
    // What it knows may be old, or nothing yet. Nobody is asked for a password, and no disk woken, for that.
    call(*path, interface, "SmartUpdate",
         {QVariantMap{{u"auth.no_user_interaction"_s, true}, {u"nowakeup"_s, true}}});
    // Read again, as the update changes the values. If the update failed, these are the older
    // ones, and they still count unless SmartUpdated is 0, which means never read.
    const QVariantMap state = properties(*path, interface);
    if (state.value(u"SmartUpdated"_s).toULongLong() == 0) return SMARTStatus::unknown;
    return state.value(u"SmartFailing"_s).toBool() ? SMARTStatus::failing : SMARTStatus::verified;
}

int UDisks::open(const QString& disk, bool write) {
    // On a block device, O_EXCL makes opening fail while the system uses it, for instance when it
    // is mounted. Reading does without it.
    const QVariantMap options{{u"flags"_s, write ? O_EXCL : 0}};
    const auto answer = callOnceKnown(object(disk), "org.freedesktop.UDisks2.Block", "OpenDevice",
                                      {write ? u"rw"_s : u"r"_s, options});
    if (answer.type() == QDBusMessage::ErrorMessage) {
        const QString path = u"open /dev/"_s + disk;
        if (isForbidden(answer)) throw TMError::io(path, EACCES);
        const QString text = reason(answer);
        // The reason is already in the current language, so it stands for both.
        throw TMError::message({text, text});
    }
    const auto descriptor = answer.arguments().value(0).value<QDBusUnixFileDescriptor>();
    // The QDBusUnixFileDescriptor closes its own descriptor when it goes, so the caller gets a
    // duplicate and has to close that. If the answer held none, the number is -1, and fcntl()
    // fails with EBADF.
    const int device = fcntl(descriptor.fileDescriptor(), F_DUPFD_CLOEXEC, 0);
    if (device < 0) throw TMError::io(u"open /dev/"_s + disk, errno);
    return device;
}
