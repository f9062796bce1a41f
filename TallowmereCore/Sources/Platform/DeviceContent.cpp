/*
 * Finds out what a disk or partition holds, either from udev's notes or by probing the device with
 * libblkid. Both ways fill the same structure and translate the file system's name with
 * ourFileSystemName, so their results can be compared. No result means that nothing could be
 * learned, while an empty DeviceContent means that nothing was recognised.
 */
#include "Platform/DeviceContent.h"

#include <blkid/blkid.h>
#include <unistd.h>

#include <QFile>
#include <QMap>
#include <memory>

#include "Support/TimedProbe.h"

using namespace std::chrono_literals;

namespace {

// udev writes what is not plain in a name as "\x20".
QString decoded(const QByteArray& text) {
    // Bytes are collected first and read as UTF-8 at the end, because one letter may take several
    // escapes: "\xc3\xa9" is a single é.
    QByteArray plain;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text.mid(i, 2) == "\\x" && i + 3 < text.size()) {
            plain.append(char(text.mid(i + 2, 2).toInt(nullptr, 16)));
            // With the loop's own step this passes the four characters of an escape.
            i += 3;
        } else {
            plain.append(text[i]);
        }
    }
    return QString::fromUtf8(plain).trimmed();
}

// Missing and empty values are treated alike, as none.
std::optional<QString> present(const QString& text) {
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

QString nodeOf(const QString& device) {
    return u"/dev/"_s + device;
}

std::optional<DeviceContent> readDevice(const QString& device) {
    const std::unique_ptr<blkid_struct_probe, decltype(&blkid_free_probe)> probe(
        blkid_new_probe_from_filename(QFile::encodeName(nodeOf(device)).constData()), &blkid_free_probe);
    if (!probe) return std::nullopt;
    blkid_probe_enable_superblocks(probe.get(), true);
    blkid_probe_set_superblocks_flags(
        probe.get(), BLKID_SUBLKS_TYPE | BLKID_SUBLKS_USAGE | BLKID_SUBLKS_UUID | BLKID_SUBLKS_LABEL);
    blkid_probe_enable_partitions(probe.get(), true);
    // Without the details, libblkid gives no PART_ENTRY values, and the partition type below would
    // stay empty.
    blkid_probe_set_partitions_flags(probe.get(), BLKID_PARTS_ENTRY_DETAILS);
    DeviceContent content;
    const int result = blkid_do_safeprobe(probe.get());
    if (result == -1) return std::nullopt;  // it cannot be read now, which does not mean that it is empty
    // Nothing was found, or signatures that contradict each other. Both count as no known content.
    if (result != 0) return content;
    const auto value = [&](const char* name) {
        // The pointer stays null when the value is missing, which becomes an empty text and then
        // none.
        const char* text = nullptr;
        blkid_probe_lookup_value(probe.get(), name, &text, nullptr);
        return present(QString::fromUtf8(text).trimmed());
    };
    content.tableID = value("PTUUID");
    content.label = value("LABEL");
    content.id = value("UUID");
    content.partitionType = value("PART_ENTRY_TYPE");
    const auto type = value("TYPE");
    // Encrypted partitions and swap have a type too, but another usage. They keep their label and
    // id and get no file system.
    if (type && value("USAGE") == QLatin1String("filesystem")) content.fileSystem = ourFileSystemName(*type);
    return content;
}

}  // namespace

QString ourFileSystemName(const QString& name) {
    static const QMap<QString, QString> ours{
        {"vfat", "msdos"}, {"hfsplus", "hfs"},      {"cifs", "smbfs"},    {"smb3", "smbfs"},
        {"ntfs3", "ntfs"}, {"fuse.exfat", "exfat"}, {"fuse.ntfs", "ntfs"}};
    // Names in the table come first. For others only the prefix goes: "fuse.sshfs" becomes
    // "sshfs".
    if (ours.contains(name)) return ours[name];
    for (const char* prefix : {"fuse.", "fuseblk."})
        if (name.startsWith(QLatin1String(prefix))) return name.mid(qsizetype(strlen(prefix)));
    return name;
}

std::optional<DeviceContent> DeviceContent::fromUdev(const QString& number, const QString& root) {
    // The number is the kernel's major and minor one, so "8:1" leads to the file "b8:1".
    QFile data(root + u"/run/udev/data/b"_s + number);
    if (!data.open(QIODevice::ReadOnly)) return std::nullopt;
    QMap<QByteArray, QByteArray> properties;
    for (const QByteArray& line : data.read(1'000'000).split('\n')) {
        // Splits at the first equals sign, since the value may contain more: "E:ID_FS_TYPE=vfat"
        // gives ID_FS_TYPE and vfat.
        const qsizetype separator = line.indexOf('=');
        if (line.startsWith("E:") && separator > 0)
            properties[line.mid(2, separator - 2)] = line.mid(separator + 1);
    }
    DeviceContent content;
    // Partitions have their disk's properties as well.
    if (!properties.contains("ID_PART_ENTRY_DISK"))
        content.tableID = present(decoded(properties["ID_PART_TABLE_UUID"]));
    // The encoded forms keep characters that udev replaces in the plain ones.
    content.label = present(decoded(properties["ID_FS_LABEL_ENC"]));
    content.id = present(decoded(properties["ID_FS_UUID_ENC"]));
    content.partitionType = present(decoded(properties["ID_PART_ENTRY_TYPE"]));
    if (properties["ID_FS_USAGE"] == "filesystem")
        content.fileSystem = ourFileSystemName(QString::fromUtf8(properties["ID_FS_TYPE"]));
    content.leftToUs = properties["VASTERLINE_MOUNTS"] == "1";
    return content;
}

std::optional<DeviceContent> DeviceContent::fromDevice(const QString& device) {
    // Without the right to read the device there is no point in starting a probe.
    if (access(QFile::encodeName(nodeOf(device)).constData(), R_OK) != 0) return std::nullopt;
    static TimedProbe<DeviceContent> devices(300s);
    // The name is captured by value, since a read from a stuck device can last longer than the
    // three seconds.
    return devices.ask(device, 3s, [device] { return readDevice(device); });
}
