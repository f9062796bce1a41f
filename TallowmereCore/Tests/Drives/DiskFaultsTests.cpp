/*
 * Checks that the simulated disk faults strike where they are meant to, as the drive tests rely on
 * them. A fault is tied to a piece of the file's content and to reading or writing. Faults act on
 * transfers to and from the disk, so the helpers here drop cached data before reading and force
 * writes out.
 */
#include "Kit/DiskFaults.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QFile>

#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"
#include "Support/TimedCall.h"

namespace {

const TestFile clip{"CLIP.MOV", 3 << 20};
// 1,048,576 + 5,000 = 1,053,576, well inside the 3,145,728 bytes of the clip.
const qint64 middle = (1 << 20) + 5000;

// Reads a file from the disk, never from memory; fewer bytes when it fails.
QByteArray readBack(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return {};
    // Drops the cached pages; data not yet written out would stay, so writeOut() ends with fsync.
    posix_fadvise(file.handle(), 0, 0, POSIX_FADV_DONTNEED);
    QByteArray all;
    for (QByteArray block; !(block = file.read(4096)).isEmpty();) all += block;
    return all;
}

bool writeOut(const QString& root) {
    TestFiles::make(root, {clip});
    QFile file(root + u'/' + clip.path);
    // Without fsync a failing write might go unnoticed, as the data would still wait in memory.
    return file.open(QIODevice::ReadWrite) && fsync(file.handle()) == 0;
}

}  // namespace

TEST(DiskFaults, AreMetAtTheirPlace) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const QByteArray place = TestFiles::bytesAt(clip, middle);

    drive.faults().strike(Fault::Change, Transfer::Write, place);
    ASSERT_TRUE(writeOut(drive.path()));
    const QByteArray damaged = readBack(drive.path(clip.path));
    ASSERT_EQ(damaged.size(), clip.size);
    EXPECT_FALSE(damaged.contains(place));
    drive.faults().heal();

    ASSERT_TRUE(writeOut(drive.path()));
    const QByteArray sound = readBack(drive.path(clip.path));
    // 1,053,576 / 16 * 16 = 1,053,568: the piece starts at a multiple of 16 bytes.
    EXPECT_EQ(sound.indexOf(place), middle / 16 * 16);

    drive.faults().strike(Fault::Fail, Transfer::Read, place);
    EXPECT_LE(readBack(drive.path(clip.path)).size(), middle);
    drive.faults().heal();
    // Struck once, so the first read differs and the second is sound again.
    drive.faults().strike(Fault::Change, Transfer::Read, place, 1);
    EXPECT_NE(readBack(drive.path(clip.path)), sound);
    EXPECT_EQ(readBack(drive.path(clip.path)), sound);

    drive.faults().strike(Fault::Fail, Transfer::Write, place);
    EXPECT_FALSE(writeOut(drive.path()));
}

TEST(DiskFaults, AHangingDriveCanBeReleasedOrPulled) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    ASSERT_TRUE(writeOut(drive.path()));
    const QString path = drive.path(clip.path);
    for (const bool pulled : {false, true}) {
        drive.faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(clip, middle));
        // -1 stands for a read that has not returned.
        const auto size = std::make_shared<std::atomic<qint64>>(-1);
        std::thread reader([=] { *size = readBack(path).size(); });
        EXPECT_TRUE(drive.faults().waitUntilStruck(1));
        EXPECT_EQ(*size, -1);
        // Both ways end the hanging read, which join() below depends on, but pulling the drive
        // cuts it short.
        if (pulled)
            drive.pull();
        else
            drive.faults().heal();
        reader.join();
        EXPECT_EQ(*size == clip.size, !pulled);
    }
    drive.connect();
    EXPECT_EQ(readBack(path).size(), clip.size);
}

TEST(DiskFaults, ADriveCanBeFullOrSlow) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    ASSERT_TRUE(writeOut(drive.path()));
    QElapsedTimer timer;
    timer.start();
    drive.faults().setSpeed(10 << 20);
    EXPECT_EQ(readBack(drive.path(clip.path)).size(), clip.size);
    // 3 MiB at 10 MiB per second take 300 ms; the limit leaves some margin.
    EXPECT_GT(timer.elapsed(), 250);
    drive.faults().heal();

    drive.fillUp(1 << 20);
    EXPECT_THROW(TestFiles::make(drive.path(), {{"MORE.MOV", 2 << 20}}), std::runtime_error);
}
