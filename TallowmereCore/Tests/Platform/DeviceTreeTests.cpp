/*
 * Builds small copies of /sys and /run/udev in a temporary folder and checks what DeviceTree makes
 * of them. FakeTree writes the files and links of each device, addUSBDisk plugs in a whole USB
 * drive with two partitions, and the tests then ask for descriptions, properties and partitions.
 * Every query gets a new DeviceTree on the same root, so changes to the files show up in the next
 * one. The last test replaces a file by a FIFO to imitate a device that does not answer.
 */
#include "Platform/DeviceTree.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <QDir>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

// A copy of the kernel's folders with the devices that a test plugs in.
class FakeTree {
public:
    // A device by its path below /sys/devices, with its text files.
    void add(const QString& device, const QMap<QString, QString>& files, const QString& subsystem = {}) {
        // The parents of a device are separate calls: each call writes only the files of the
        // folder it is given.
        const QString folder = "sys/devices/" + device + '/';
        for (auto file = files.begin(); file != files.end(); ++file)
            TestFiles::write(root.path(folder + file.key()), file.value().toUtf8() + '\n');
        // As in the real tree, the name of the subsystem is the last part of the link's target.
        if (!subsystem.isEmpty()) link("sys/class/" + subsystem, folder + "subsystem");
        const QString name = device.section('/', -1);
        // A size marks a block device, and those must come with "dev" too, as it names the second
        // link: "8:16" for sdb.
        if (!files.contains("size")) return;
        link(folder, "sys/class/block/" + name);
        link(folder, "sys/dev/block/" + files["dev"]);
        // For a whole disk this leads from 4:0:0:0/block/sdb up to 4:0:0:0, the folder that holds
        // the model.
        if (device.contains("/block/")) link(folder + "../..", folder + "device");
    }

    // udev names its notes on block devices by number, so sdb1 with "dev" 8:17 has them in b8:17.
    // Tests call this again to replace the notes of a device.
    void udev(const QString& number, const QByteArray& properties) {
        TestFiles::write(root.path("run/udev/data/b" + number), properties);
    }

    // Both paths are below the root, the target first. A missing target is created as an empty
    // folder, so that a link to a class leads somewhere.
    void link(const QString& target, const QString& path) {
        QDir().mkpath(root.path(target));
        QDir().mkpath(QFileInfo(root.path(path)).path());
        QFile::link(root.path(target), root.path(path));
    }

    DeviceTree tree() const { return DeviceTree(root.path()); }

    TemporaryFolder root;
};

// From the left: the PCI controller, the USB root hub, the drive's USB device 1-2, its interface,
// the SCSI host and target, and the disk.
const QString usbDisk = "pci0/usb1/1-2/1-2:1.0/host4/target4/4:0:0:0/block/sdb";

// The entries of the given map belong to the USB device 1-2 and replace the defaults of the same
// name. The hub above it has a serial number of its own, which must never pass for the drive's.
void addUSBDisk(FakeTree& fake, const QMap<QString, QString>& device) {
    fake.add("pci0", {}, "pci");
    fake.add("pci0/usb1", {{"idVendor", "1d6b"}, {"bDeviceClass", "09"}, {"serial", "0000:00:14.0"}}, "usb");
    QMap<QString, QString> files{{"idVendor", "0bda"}, {"bDeviceClass", "00"}};
    files.insert(device);
    fake.add("pci0/usb1/1-2", files, "usb");
    fake.add("pci0/usb1/1-2/1-2:1.0/host4/target4/4:0:0:0", {{"model", "SSD T5  "}}, "scsi");
    // Sizes are in sectors of 512 bytes, whatever the disk's own sector size: the 1000000 of sdb1
    // are 512,000,000 bytes.
    fake.add(usbDisk, {{"size", "2000000"}, {"dev", "8:16"}, {"removable", "0"}, {"diskseq", "7"}}, "block");
    fake.add(usbDisk + "/sdb1", {{"size", "1000000"}, {"dev", "8:17"}, {"partition", "1"}}, "block");
    fake.add(usbDisk + "/sdb2", {{"size", "900000"}, {"dev", "8:18"}, {"partition", "2"}}, "block");
}

}  // namespace

TEST(DeviceTree, DescribesAnExternalDriveAndItsVolume) {
    FakeTree fake;
    addUSBDisk(fake, {{"manufacturer", "Samsung"},
                      {"product", "T5"},
                      {"serial", "S1"},
                      {"version", " 3.20"},
                      {"speed", "10000"}});
    fake.udev("8:16", "I:123\nE:ID_PART_TABLE_UUID=9b2c06b0-1111-4222-8333-444455556666\n");
    // udev writes a space as \x20. Exactly two digits belong to the code, so "Tag\x201" is "Tag 1"
    // and the last 1 is part of the name.
    fake.udev("8:17",
              "E:ID_FS_USAGE=filesystem\nE:ID_FS_TYPE=vfat\nE:ID_FS_UUID_ENC=1A2B-3C4D\nE:ID_FS_LABEL_ENC="
              "Tag\\x201\nE:X=\n");

    const auto volume = *fake.tree().describe("sdb1");
    EXPECT_EQ(volume.wholeDisk, "sdb");
    EXPECT_EQ(volume.physicalDisks, QStringList("sdb"));
    // The partition has no diskseq of its own; the 7 is that of its disk.
    EXPECT_EQ(volume.medium, 7u);
    EXPECT_EQ(volume.size, 512'000'000u);
    EXPECT_EQ(volume.fileSystem, "msdos");
    EXPECT_EQ(volume.volumeName, "Tag 1");
    EXPECT_EQ(volume.busProtocol, "USB");
    // The SCSI model goes before the USB product "T5", without the spaces that pad it.
    EXPECT_EQ(volume.mediaName, "SSD T5");
    EXPECT_TRUE(volume.isEjectable);
    EXPECT_FALSE(volume.isInternal);
    EXPECT_FALSE(volume.isRemovable);
    // Ids are given in upper case, though udev notes them in lower case.
    EXPECT_EQ(fake.tree().describe("sdb")->diskID, "9B2C06B0-1111-4222-8333-444455556666");

    // The serial number alone is too short: the same one on a volume of another size is another volume.
    EXPECT_EQ(volume.volumeUUID->size(), 36);
    // Same serial number, but 900000 sectors instead of 1000000, so the ids must differ. Without a
    // serial number there is no id at all, rather than one made from the size.
    fake.udev("8:18", "E:ID_FS_TYPE=vfat\nE:ID_FS_UUID_ENC=1A2B-3C4D\n");
    EXPECT_NE(fake.tree().describe("sdb2")->volumeUUID, volume.volumeUUID);
    fake.udev("8:18", "E:ID_FS_TYPE=vfat\n");
    EXPECT_EQ(fake.tree().describe("sdb2")->volumeUUID, std::nullopt);

    const auto properties = fake.tree().properties("sdb");
    // Some entries of the list may be empty; the first that is not must describe the USB device.
    const auto device =
        std::find_if(properties.begin(), properties.end(), [](const auto& p) { return !p.empty(); });
    ASSERT_NE(device, properties.end());
    EXPECT_EQ(device->value("USB Serial Number").toString(), "S1");
    // " 3.20" is read as binary-coded decimal, with its leading space ignored: 3 and 20 become
    // 0x0320.
    EXPECT_EQ(device->value("bcdUSB").toInt(), 0x0320);
    // The kernel gives the speed in Mbit/s, the property is in bit/s: 10000 times 1,000,000.
    EXPECT_EQ(device->value("UsbLinkSpeed").toLongLong(), 10'000'000'000);
}

TEST(DeviceTree, ListsThePartitionsOfADiskFromTheLast) {
    FakeTree fake;
    addUSBDisk(fake, {});
    // Compared as text, sdb10 would come between sdb1 and sdb2. The order must follow the
    // partition numbers.
    fake.add(usbDisk + "/sdb10", {{"size", "2000"}, {"dev", "8:26"}, {"partition", "10"}}, "block");
    EXPECT_EQ(fake.tree().partitions("sdb"), QStringList({"sdb10", "sdb2", "sdb1"}));
    EXPECT_EQ(fake.tree().partitions("sdb1"), QStringList());
}

// Two drives must never seem to be one drive's two names, nor one drive two.
TEST(DeviceTree, KnowsADriveByWhatStaysWithIt) {
    const QByteArray table = "E:ID_PART_TABLE_UUID=0a1b2c3d\n";
    const QByteArray volume = "E:ID_FS_TYPE=ext4\nE:ID_FS_UUID_ENC=7f3c06b0-1111-4222-8333-444455556666\n";
    const struct {
        const char* serial;
        QByteArray disk, secondPartition;
        std::optional<QString> id;
    } cases[] = {
        {"S1", table, volume, "0A1B2C3D"},
        {"S1", "", volume, "7F3C06B0-1111-4222-8333-444455556666"},
        {"S1", "", "", std::nullopt},  // it may be the dock's
        {"", "", "", std::nullopt},    // and never the hub's
    };
    for (const auto& entry : cases) {
        FakeTree fake;
        addUSBDisk(fake, {{"serial", entry.serial}});
        fake.udev("8:16", entry.disk);
        fake.udev("8:18", entry.secondPartition);
        EXPECT_EQ(fake.tree().describe("sdb")->diskID, entry.id);
        EXPECT_EQ(fake.tree().describe("sdb")->serial.value_or(""), entry.serial);
        // The id belongs to the whole disk; a partition has none, even if its volume supplied it.
        EXPECT_EQ(fake.tree().describe("sdb2")->diskID, std::nullopt);
    }
}

TEST(DeviceTree, TellsCardsFromBuiltInMemory) {
    FakeTree fake;
    // The type decides, not the kernel's "removable": this card says 0 there and must still count
    // as removable.
    fake.add("pci0/mmc0/mmc0:1", {{"type", "SD"}, {"name", "SD64G"}, {"serial", "0x1f"}}, "mmc");
    fake.add("pci0/mmc0/mmc0:1/block/mmcblk0", {{"size", "64"}, {"dev", "179:0"}, {"removable", "0"}},
             "block");
    fake.add("pci0/mmc1/mmc1:1", {{"type", "MMC"}}, "mmc");
    fake.add("pci0/mmc1/mmc1:1/block/mmcblk1", {{"size", "64"}, {"dev", "179:8"}}, "block");
    const auto card = *fake.tree().describe("mmcblk0");
    EXPECT_EQ(card.busProtocol, "Secure Digital");
    EXPECT_EQ(card.mediaName, "SD64G");
    EXPECT_EQ(card.serial, "0x1f");
    EXPECT_TRUE(card.isInternal && card.isRemovable);
    const auto memory = *fake.tree().describe("mmcblk1");
    EXPECT_EQ(memory.busProtocol, "MMC");
    EXPECT_TRUE(memory.isInternal && !memory.isRemovable);
}

TEST(DeviceTree, FindsTheDrivesUnderWhatIsBuiltOnThem) {
    FakeTree fake;
    addUSBDisk(fake, {});
    fake.add("pci0/ata1/host0/0:0:0:0/block/sda", {{"size", "64"}, {"dev", "8:0"}}, "block");
    fake.add("pci0/ata2/host1/1:0:0:0/block/sdc", {{"size", "64"}, {"dev", "8:32"}, {"removable", "1"}},
             "block");
    fake.add("virtual/block/dm-0", {{"size", "64"}, {"dev", "253:0"}}, "block");
    // One device built on a partition and on a whole disk. The answer names whole disks, sorted,
    // so sdb1 turns into sdb.
    fake.link("sys/class/block/sdb1", "sys/devices/virtual/block/dm-0/slaves/sdb1");
    fake.link("sys/class/block/sda", "sys/devices/virtual/block/dm-0/slaves/sda");
    // A btrfs file system over sdb2 and sda: whoever asks for sdb2 must learn of both drives,
    // while sdb1, which is no part of it, stays with sdb alone.
    fake.link("sys/class/block/sdb2", "sys/fs/btrfs/7f3c/devices/sdb2");
    fake.link("sys/class/block/sda", "sys/fs/btrfs/7f3c/devices/sda");
    EXPECT_EQ(fake.tree().describe("dm-0")->physicalDisks, (QStringList{"sda", "sdb"}));
    // One internal drive underneath is enough, though the other is on USB.
    EXPECT_TRUE(fake.tree().describe("dm-0")->isInternal);
    EXPECT_EQ(fake.tree().describe("sdb2")->physicalDisks, (QStringList{"sda", "sdb"}));
    EXPECT_EQ(fake.tree().describe("sdb1")->physicalDisks, QStringList("sdb"));
    EXPECT_EQ(fake.tree().describe("sdb9"), std::nullopt);

    // A drive in a bay is no card.
    const auto bay = *fake.tree().describe("sdc");
    EXPECT_EQ(bay.busProtocol, "SATA");
    EXPECT_TRUE(!bay.isInternal && !bay.isRemovable);
}

// The kernel keeps us waiting for the serial number of a USB device that hangs.
TEST(DeviceTree, ADeviceThatHangsHidesNoOther) {
    FakeTree fake;
    addUSBDisk(fake, {{"devnum", "7"}, {"product", "T5"}});
    const QString serial = "sys/devices/pci0/usb1/1-2/serial";
    const auto hang = [&] {
        QFile::remove(fake.root.path(serial));
        // Opening a FIFO for reading blocks until somebody writes, much as the kernel does for a
        // device that hangs. The old file has to go first, as mkfifo fails where one exists.
        ASSERT_EQ(mkfifo(fake.root.path(serial).toUtf8(), 0600), 0);
    };
    const auto answer = [&] {
        TestFiles::write(fake.root.path(serial), "S1\n");  // to those who wait
        // The FIFO gives way to a plain file, or the next reading would block again.
        QFile::remove(fake.root.path(serial));
        TestFiles::write(fake.root.path(serial), "S1\n");
    };
    const auto serialOf = [&](const char* disk) {
        return fake.tree().describe(disk).value_or(DiskInfo()).serial;
    };

    hang();
    const auto start = std::chrono::steady_clock::now();
    // Forty queries in all: if each waited half a second for the serial number, they would take 20
    // s and miss the limit below.
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(fake.tree().describe("sdb"), std::nullopt);  // it can't be told from others now
        EXPECT_EQ(fake.tree().describe("sdb1")->mediaName, "SSD T5");
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    answer();
    // The blocked reading may need a moment to finish after the answer.
    EXPECT_TRUE(eventually([&] { return serialOf("sdb") == "S1"; }));
    hang();
    // Each query has a new DeviceTree, so the known serial number must outlive the object that
    // read it.
    EXPECT_EQ(serialOf("sdb"), "S1");  // what was known stays
    // Releases a reading that may still be blocked on the FIFO before the test ends.
    answer();
}
