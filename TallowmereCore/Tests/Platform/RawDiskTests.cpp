/*
 * Runs RawDisk against a disk image attached as a loop device and compares what it reads and
 * writes with the image file itself. First the card is mounted, which allows reading only, then
 * the same image is attached without a mount and may be written.
 */
#include "Platform/RawDisk.h"

#include <gtest/gtest.h>

#include <QFile>
#include <cerrno>

#include "Kit/LoopDevice.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/TMError.h"

namespace {

// Returns 0 when nothing was thrown. Exceptions of other types pass through and fail the test.
int errorOf(const std::function<void()>& call) {
    try {
        call();
    } catch (const TMError& error) {
        return error.errorNumber();
    }
    return 0;
}

}  // namespace

TEST(RawDisk, ReadsAndWritesSectorsOfACardThatNobodyElseUses) {
    NEEDS_DISKS();
    // 16 MiB in sectors of 512 bytes are 32768 sectors, numbered 0 to 32767. Two sectors from
    // 32767 therefore reach one past the end.
    TestDrive card({.name = "A001", .size = 16 << 20});
    {
        const QString name = card.disk().section('/', -1);
        // Looking at a mounted card is allowed, changing it is not.
        RawDisk disk(name, false);
        EXPECT_EQ(disk.sectorSize(), 512);
        EXPECT_EQ(disk.sectorCount(), 32768u);
        EXPECT_EQ(disk.read(0, 34), TestFiles::read(card.image()).first(34 * 512));
        EXPECT_EQ(disk.read(0, 0), QByteArray());
        EXPECT_EQ(errorOf([&] { disk.read(32767, 2); }), ENXIO);
        EXPECT_EQ(errorOf([&] { RawDisk(name, true); }), EBUSY);
    }
    card.eject();

    const QString unmounted = LoopDevice::attach(card.image());
    const QByteArray sectors(3 * 512, 'x');
    {
        RawDisk disk(unmounted.section('/', -1), true);
        // Fills the last three sectors, 32765 to 32767. Starting one sector later has to be
        // refused.
        disk.write(32765, sectors);
        EXPECT_EQ(disk.read(32765, 3), sectors);
        EXPECT_EQ(errorOf([&] { disk.write(32766, sectors); }), ENXIO);
        // A single byte is not a whole sector.
        EXPECT_EQ(errorOf([&] { disk.write(0, "x"); }), EINVAL);
        disk.close();
        // Closing a second time must do no harm.
        disk.close();
    }
    LoopDevice::detach(unmounted);
    EXPECT_EQ(TestFiles::read(card.image()).last(3 * 512), sectors);
    EXPECT_EQ(errorOf([] { RawDisk("nothing", false); }), ENOENT);
}
