#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <optional>

#include "Kit/DiskFaults.h"

// A card or a drive: a disk image with a partition table, one partition and a real file system, mounted like
// a drive that somebody plugged in. Needs root: begin such a test with NEEDS_DISKS().
//
//     NEEDS_DISKS();
//     TestDrive card({.name = "A001", .fileSystem = "exfat"});
//     TestFiles::make(card.path(), {{"DCIM/A001C001.MOV", 5'000'000}});
//     card.pull();
class TestDrive {
public:
    struct Options {
        QString name = "DRIVE";       // the volume's name and the last part of its mount point
        QString fileSystem = "ext4";  // or "exfat"; or "vfat", which only some kernels can mount
        qint64 size = 64 << 20;       // of the whole disk; the image only takes the space that is written
        quint32 firstSector = 2048;   // of the partition: at 1 MiB, as on most cards
        quint32 sectorsBehind = 0;    // that stay free at the end of the disk
        bool readOnly = false;        // how it is mounted
        bool connected = true;
        bool byDesktop = false;  // whether UDisks2 mounts it, as a desktop does: slower
        bool faulty = false;     // whether faults() may be used
        // Twins have the same ids. Random ones by default; a disk may have none in its table.
        std::optional<quint32> volumeID = {}, tableID = {};
        static constexpr quint32 noTable = 0;
        // Where tests show disk images as drives on USB: what the drive says, or the dock in which it is.
        QString serial = {};
    };

    explicit TestDrive(Options options);
    TestDrive() : TestDrive(Options()) {}
    ~TestDrive();
    TestDrive(const TestDrive&) = delete;
    TestDrive& operator=(const TestDrive&) = delete;

    // The mount point, the same after each connect() unless the desktop chooses it.
    QString path() const { return mountPoint; }
    QString path(const QString& relative) const { return mountPoint + u'/' + relative; }

    QString disk() const;       // "/dev/loop3"
    QString partition() const;  // "/dev/loop3p1"
    QString image() const { return imagePath; }

    // The next connect() is in this dock, or in none.
    void putInto(const QString& dock);

    // Plugs the drive in and mounts it.
    void connect();
    // Unmounts it and takes it away.
    void eject();
    // Takes it away without a warning: every transfer that runs or follows fails, and the mount disappears.
    void pull();
    // Makes it new, with other ids.
    void format();
    // Nobody can write on it until it thaws: whoever tries waits. Only a drive with ext4 freezes.
    void freeze(bool isFrozen = true);
    // The card is in its camera, where no application sees it. It comes back with connect().
    void inCamera(const std::function<void(const QString& path)>& use);

    // Makes the drive fail in chosen ways.
    DiskFaults& faults() const;
    // Leaves only this much free space.
    void fillUp(qint64 bytesLeft);
    // Limits the speed of a drive for all who use it, without the cost of faults(): for benchmarks. False
    // where the kernel can't.
    bool limitSpeed(qint64 bytesPerSecond);

    bool isConnected() const { return !diskPath.isEmpty(); }

    // What is missing for such drives here, if anything.
    static std::optional<QString> missing();

private:
    void makeFileSystem();
    void attach();
    void mount();

    Options options;
    const QString imagePath;
    QString mountPoint;
    std::unique_ptr<DiskFaults> diskFaults;
    QString diskPath;
};

#define NEEDS_DISKS() \
    if (const auto missing = TestDrive::missing()) GTEST_SKIP() << missing->toStdString()
