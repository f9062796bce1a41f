#include "Platform/DeviceTree.h"

#include <QDir>
#include <QRegularExpression>
#include <QUuid>
#include <filesystem>

#include "Platform/DeviceContent.h"
#include "Support/Paths.h"
#include "Support/TimedProbe.h"

using namespace std::chrono_literals;

namespace {

std::optional<QString> text(const QString& folder, const char* name) {
    QFile file(folder + u'/' + QLatin1String(name));
    if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
    const QString value = QString::fromUtf8(file.read(4096)).trimmed();
    return value.isEmpty() ? std::nullopt : std::optional(value);
}

quint64 number(const QString& folder, const char* name) {
    return text(folder, name).value_or(QString()).toULongLong();
}

QString subsystem(const QString& folder) {
    return QFileInfo(QFileInfo(folder + u"/subsystem"_s).canonicalFilePath()).fileName();
}

QStringList entries(const QString& folder) {
    return QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
}

// As it is written. The system's links lead straight to their folders, and are read for every disk and mount.
QString linkTarget(const QString& path) {
    std::error_code isNone;
    return QFile::decodeName(
        std::filesystem::read_symlink(QFile::encodeName(path).toStdString(), isNone).c_str());
}

// The device's own folder and those of everything it is attached to, nearest first.
QStringList chain(QString folder) {
    QStringList folders;
    for (; folder.contains(QLatin1String("/devices/")); folder = Paths::parent(folder)) folders << folder;
    return folders;
}

bool isPartition(const QString& folder) {
    return QFile::exists(folder + u"/partition"_s);
}

QString wholeDisk(const QString& folder) {
    return QFileInfo(isPartition(folder) ? Paths::parent(folder) : folder).fileName();
}

// Root hubs and other hubs are devices of their own: their names and serial numbers are not the drive's.
bool isUSBDevice(const QString& folder) {
    return QFile::exists(folder + u"/idVendor"_s) && text(folder, "bDeviceClass") != QLatin1String("09");
}

// What a USB device says about itself. The kernel keeps us waiting while the device is being reset, perhaps
// for ever. Throws when there is no answer and none is known from before.
std::optional<QString> usbText(const QString& folder, const char* name) {
    using Text = std::optional<QString>;
    static TimedProbe<Text> devices(300s);
    static std::mutex lock;
    static QHash<QString, Text> known;  // guarded by the lock

    // The next device in the same port has another number.
    const QString device = folder + u'#' + text(folder, "devnum").value_or(QString());
    const QString fact = device + QLatin1String(name);
    const auto answer =
        devices.ask(device, 2s, [folder, name] { return std::make_optional(text(folder, name)); });
    const std::lock_guard guard(lock);
    if (answer) known[fact] = *answer;
    if (!known.contains(fact)) throw TMError::io(u"read "_s + folder, ETIMEDOUT);
    return known[fact];
}

struct Attachment {
    std::optional<QString> bus;
    bool isExternal = false;
    bool isRemovable = false;  // the medium, not the drive
};

Attachment attachment(const QString& disk) {
    Attachment found;
    if (QFile::exists(disk + u"/loop"_s)) return {.bus = u"Disk Image"_s, .isExternal = true};
    found.isRemovable = number(disk, "removable") == 1;
    const auto nearest = [&](const char* bus) {
        if (!found.bus) found.bus = QLatin1String(bus);
    };
    for (const QString& folder : chain(disk)) {
        const QString kind = subsystem(folder);
        if (kind == QLatin1String("mmc")) {
            // Memory that is soldered in speaks the same protocol as a card, but is none.
            found.isRemovable = text(folder, "type") != QLatin1String("MMC");
            nearest(found.isRemovable ? "Secure Digital" : "MMC");
        } else if (kind == QLatin1String("usb")) {
            nearest("USB");
            found.isExternal = true;
        } else if (kind == QLatin1String("firewire")) {
            nearest("FireWire");
            found.isExternal = true;
        } else if (QFileInfo(folder).fileName().startsWith(QLatin1String("ata"))) {
            nearest("SATA");
            // What the kernel calls removable here is a hard disk in a port for plugging.
            if (found.isRemovable && QFileInfo(disk).fileName().startsWith(QLatin1String("sd"))) {
                found.isRemovable = false;
                found.isExternal = true;
            }
        } else if (kind.startsWith(QLatin1String("nvme"))) {
            nearest("PCI-Express");
        } else if (kind == QLatin1String("pci")) {
            // Thunderbolt: behind a port that leads out of the computer.
            if (text(folder, "removable") == QLatin1String("removable")) found.isExternal = true;
        }
    }
    return found;
}

std::optional<QString> serialNumber(const QString& disk) {
    for (const QString& folder : chain(disk)) {
        // Whether the kernel knows more of a USB drive depends on the driver that the port allows.
        if (isUSBDevice(folder)) return usbText(folder, "serial");
        if (const auto serial = text(folder, "serial")) return serial;
    }
    // SCSI's "unit serial number": four bytes of header, then the text.
    QFile page(disk + u"/device/vpd_pg80"_s);
    if (!page.open(QIODevice::ReadOnly)) return std::nullopt;
    const QString serial = QString::fromLatin1(page.read(4096).mid(4)).trimmed();
    return serial.isEmpty() ? std::nullopt : std::optional(serial);
}

}  // namespace

QString DeviceTree::folder(const QString& name) const {
    const QString classes = root + u"/sys/class/block/"_s;
    const QString target = linkTarget(classes + name);
    return target.isEmpty() ? QFileInfo(classes + name).canonicalFilePath()
                            : QDir::cleanPath(QDir(classes).filePath(target));
}

QString DeviceTree::nameOf(const QString& number) const {
    return Paths::name(linkTarget(root + u"/sys/dev/block/"_s + number));
}

DeviceContent DeviceTree::content(const QString& name) const {
    const auto notes = DeviceContent::fromUdev(text(folder(name), "dev").value_or(QString()), root);
    if (notes && contents != Contents::fromDevices) return *notes;
    auto content = root.isEmpty() ? DeviceContent::fromDevice(name) : std::nullopt;
    if (content && notes) content->leftToUs = notes->leftToUs;
    return content ? *content : notes.value_or(DeviceContent());
}

QStringList DeviceTree::names() const {
    QStringList names = entries(root + u"/sys/class/block"_s);
    names.removeIf([&](const QString& name) {
        return name.startsWith(QLatin1String("ram")) || name.startsWith(QLatin1String("zram")) ||
               number(root + u"/sys/class/block/"_s + name, "size") == 0;
    });
    return names;
}

QStringList DeviceTree::partitions(const QString& disk) const {
    QStringList partitions = names();
    partitions.removeIf([&](const QString& name) { return name == disk || diskOf(name) != disk; });
    std::ranges::sort(partitions, std::greater(),
                      [](const QString& name) { return std::pair(name.size(), name); });
    return partitions;
}

QStringList DeviceTree::physicalDisks(const QString& name) const {
    const QString disk = wholeDisk(folder(name));
    QStringList disks;
    for (const QString& part : entries(folder(disk) + u"/slaves"_s)) disks << physicalDisks(part);
    return disks.isEmpty() ? QStringList(disk) : disks;
}

std::optional<QString> DeviceTree::volumeUUID(const QString& name, const DeviceContent& written) const {
    const auto& id = written.id;
    if (!id) return std::nullopt;
    if (id->size() == 36 && !QUuid(*id).isNull()) return id->toUpper();
    // FAT, exFAT and NTFS have only a serial number, which is short: the number of sectors adds to it.
    static const QUuid space(u"{6f0c0f6e-3d0e-4c39-9d0c-5b8f6d1f7a52}"_s);
    const QString text = *id + u'/' + QString::number(number(folder(name), "size"));
    return QUuid::createUuidV5(space, text).toString(QUuid::WithoutBraces).toUpper();
}

std::optional<QString> DeviceTree::diskID(const QString& disk, const DeviceContent& written) const {
    if (written.tableID) return written.tableID->toUpper();
    if (const auto uuid = volumeUUID(disk, written)) return uuid;
    const QString device = folder(disk);
    QMap<quint64, QString> partitions;
    for (const QString& name : entries(device))
        if (const quint64 place = number(device + u'/' + name, "partition")) partitions[place] = name;
    for (const QString& name : partitions)
        if (const auto uuid = volumeUUID(name, content(name))) return uuid;
    return std::nullopt;
}

quint64 DeviceTree::medium(const QString& name) const {
    return number(folder(wholeDisk(folder(name))), "diskseq");
}

bool DeviceTree::isWriteProtected(const QString& disk) const {
    return number(folder(disk), "ro") != 0;
}

std::optional<DiskInfo> DeviceTree::describe(const QString& name) const {
    if (name.isEmpty() || name.contains(u'/')) return std::nullopt;
    const QString device = folder(name);
    if (device.isEmpty()) return std::nullopt;

    DiskInfo info;
    info.name = name;
    info.wholeDisk = wholeDisk(device);
    QStringList carriers{name};
    // A btrfs volume lies on several devices without anything between them and it.
    for (const QString& volume : entries(root + u"/sys/fs/btrfs"_s)) {
        const QStringList devices = entries(root + u"/sys/fs/btrfs/"_s + volume + u"/devices"_s);
        if (devices.contains(name)) carriers = devices;
    }
    for (const QString& carrier : carriers) info.physicalDisks << physicalDisks(carrier);
    info.physicalDisks.removeDuplicates();
    info.physicalDisks.sort();
    info.medium = medium(name);
    info.size = number(device, "size") * 512;  // in units of 512 bytes, whatever the sector size
    for (const QString& disk : info.physicalDisks) {
        const QString drive = folder(disk);
        const Attachment attached = attachment(drive);
        info.isRemovable |= attached.isRemovable;
        info.isEjectable |= attached.isRemovable || attached.isExternal;
        info.isInternal |= !attached.isExternal;
        if (!info.busProtocol) info.busProtocol = attached.bus;
        if (!info.mediaName) info.mediaName = text(drive + u"/device"_s, "model");
        if (!info.mediaName) info.mediaName = text(drive + u"/device"_s, "name");
    }
    info.imagePath = text(device + u"/loop"_s, "backing_file");

    const DeviceContent written = content(name);
    try {
        if (!isPartition(device) && contents != Contents::overview) {
            info.diskID = diskID(name, written);
            info.serial = serialNumber(device);
        }
    } catch (const TMError&) {
        return std::nullopt;
    }
    info.fileSystem = written.fileSystem;
    info.volumeName = written.label;
    info.volumeUUID = volumeUUID(name, written);
    info.partitionType = written.partitionType;
    info.leftToUs = written.leftToUs;
    return info;
}

QList<QVariantMap> DeviceTree::properties(const QString& name) const {
    QList<QVariantMap> list;
    for (const QString& folder : chain(folder(name))) {
        QVariantMap properties;
        if (isUSBDevice(folder)) {
            const auto copy = [&](const char* file, const char* key) {
                try {
                    if (const auto value = usbText(folder, file)) properties[QLatin1String(key)] = *value;
                } catch (const TMError&) {
                    // It does not answer.
                }
            };
            copy("manufacturer", "USB Vendor Name");
            copy("product", "USB Product Name");
            copy("serial", "USB Serial Number");
            // "3.20" stands for 0x0320
            const QString version = text(folder, "version").value_or(QString()).remove(u'.');
            if (const int bcd = version.toInt(nullptr, 16)) properties[u"bcdUSB"_s] = bcd;
            const double megabits = text(folder, "speed").value_or(QString()).toDouble();
            if (megabits > 0) properties[u"UsbLinkSpeed"_s] = qint64(megabits * 1'000'000);
        }
        list << properties;
    }
    return list;
}

QString DeviceTree::diskOf(const QString& device) {
    // After a digit the kernel sets the partition's number off with a "p".
    static const QRegularExpression partition(
        u"^(?:(disk.+)s\\d*|((?:sd|hd|vd|xvd)[a-z]+)\\d+|([a-z].*\\d)p\\d+)$"_s);
    const auto match = partition.match(device);
    return match.hasMatch() ? match.captured(match.lastCapturedIndex()) : device;
}
