/*
 * Tests a drive or card by writing and reading, and checks how slow, lying, hanging and pulled
 * devices show in the outcome. Most tests run the real work on a TestDrive, whose faults are aimed
 * at a page by the mark written into it. The cancel test hands in its own work instead, to show
 * that a run gives up on work that does not end. Progress may come from another thread, so what it
 * changes is atomic.
 */
#include "Workflow/DeviceTest.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QtEndian>
#include <atomic>
#include <thread>

#include "Files/AppPaths.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Volumes/SystemVolumeProvider.h"
#include "Workflow/DeviceVerdict.h"
#include "Workflow/ReaderDiagnosis.h"

using namespace std::chrono_literals;

namespace {

using namespace DeviceTest;

// Sends the app's support folder to a temporary one for each test, so the speeds noted there
// neither reach the user's own data nor carry over to the next test.
class DeviceTestTests : public testing::Test {
protected:
    DeviceTestTests() { AppPaths::setOverride(support.path()); }
    ~DeviceTestTests() override { AppPaths::setOverride(std::nullopt); }

    static VolumeInfo volume(const TestDrive& drive) { return *SystemVolumeProvider().info(drive.path()); }
    static QStringList filesOn(const TestDrive& drive) {
        return QDir(drive.path()).entryList(QDir::Files | QDir::Hidden);
    }
    // The mark of a page that the test writes.
    static QByteArray page(quint64 block, quint64 offset) {
        // The block number is in the upper 32 bits and the offset in the lower ones, stored
        // little-endian. Page(1, 0x123000) gives the bytes 00 30 12 00 01 00 00 00, which a fault
        // can look for in the data.
        const quint64 mark = qToLittleEndian(block << 32 | offset);
        return QByteArray(reinterpret_cast<const char*>(&mark), sizeof mark);
    }

    const Limits small{.bytes = 20 << 20, .seconds = 60, .stall = 60s};
    const TemporaryFolder support;
    CancelToken cancel;
};

TEST_F(DeviceTestTests, WritesToADriveAndReadsItBack) {
    NEEDS_DISKS();
    for (const char* fileSystem : {"ext4", "exfat"}) {
        const TestDrive drive({.name = "BACKUP", .fileSystem = fileSystem, .size = 128 << 20});
        // A file left by an earlier test is known by the full UUID in its name. It and its "._"
        // companion are removed, while the similar name with only an x and the user's film stay.
        const QString leftOver = ".Vasterline-Test-2B5C8A4E-0000-4000-8000-000000000000.tmp";
        for (const QString& name : {leftOver, "._" + leftOver, u".Vasterline-Test-x.tmp"_s, u"film.mov"_s})
            TestFiles::write(drive.path(name), "12345");
        const VolumeInfo info = volume(drive);
        std::atomic<double> last = 0;
        const auto outcome =
            run(Target(info, Kind::drive, true), small, cancel, [&](double done) { last = done; });
        ASSERT_TRUE(outcome);
        EXPECT_EQ(outcome->writeBytes, 16u << 20);  // whole blocks
        // When the system answers from its memory, the drive's reading was not measured. No bytes
        // are counted then, and the history gets one entry instead of two.
        EXPECT_EQ(outcome->readBytes, outcome->fromMemory ? 0 : 16u << 20);
        EXPECT_EQ(outcome->errors, 0);
        EXPECT_FALSE(outcome->wrongData || outcome->vanished || outcome->stalled);
        EXPECT_EQ(last, 1);
        EXPECT_EQ(filesOn(drive), QStringList({".Vasterline-Test-x.tmp", "film.mov"}));
        EXPECT_EQ(ReaderDiagnosis::history().value("drive:" + *info.uuid).size(),
                  outcome->fromMemory ? 1 : 2);

        // Where it may not write, or lacks the room, it reads what is there.
        for (const auto& [mayWrite, bytes] :
             {std::pair(false, small.bytes), std::pair(true, quint64(1) << 30)}) {
            // The second round may write, but asks for 1 GiB on a drive of 128 MiB. Both rounds
            // must therefore leave the drive unwritten and make do with the files on it.
            const auto read = run(Target(info, Kind::drive, mayWrite), {.bytes = bytes}, cancel, nullptr);
            ASSERT_TRUE(read);
            EXPECT_EQ(read->writeBytes, 0u);
            EXPECT_EQ(read->readBytes, read->fromMemory ? 0 : 5);
        }
    }
    // A card is never written to, even when the caller allows it.
    EXPECT_FALSE(Target({}, Kind::card, true).mayWrite);
}

// Its file system runs as a program where the kernel has none: then the system's memory seems to be the
// drive.
TEST_F(DeviceTestTests, FindsASlowDrive) {
    NEEDS_DISKS();
    TestDrive drive({.name = "SLOW", .fileSystem = "exfat", .size = 192 << 20, .faulty = true});
    const VolumeInfo info = volume(drive);
    // At 20 MB/s the 67,108,864 bytes take more than 3 seconds, enough for a speed to be given.
    // The limit of 25 leaves some room for measuring.
    drive.faults().setSpeed(20'000'000);
    const auto outcome =
        run(Target(info, Kind::drive, true), {.bytes = 64 << 20, .seconds = 60}, cancel, nullptr);
    drive.faults().heal();
    ASSERT_TRUE(outcome);
    ASSERT_TRUE(outcome->writeMBps());
    EXPECT_LT(*outcome->writeMBps(), 25);
    EXPECT_LT(outcome->readMBps().value_or(0), 25);
    EXPECT_EQ(judge(*outcome, Kind::drive, false).verdict, Verdict::warning);
}

TEST_F(DeviceTestTests, FindsADriveThatReturnsOtherBytes) {
    NEEDS_DISKS();
    TestDrive drive({.name = "LIAR", .size = 128 << 20, .faulty = true});
    drive.faults().strike(Fault::Change, Transfer::Read, page(1, 0x123000));
    const auto outcome = run(Target(volume(drive), Kind::drive, true), small, cancel, nullptr);
    ASSERT_TRUE(outcome);
    EXPECT_TRUE(outcome->wrongData);
    // Wrong bytes are no read error: the drive reported success, so they are told apart in the
    // outcome.
    EXPECT_EQ(outcome->errors, 0);
}

TEST_F(DeviceTestTests, FindsADriveThatHangs) {
    NEEDS_DISKS();
    TestDrive drive({.name = "SLEEPY", .size = 128 << 20, .faulty = true});
    drive.faults().strike(Fault::Hang, Transfer::Write, page(1, 0x123000));
    Limits limits = small;
    // Three seconds instead of 60, or the test would wait a minute for the stuck write.
    limits.stall = 3s;
    const auto outcome = run(Target(volume(drive), Kind::drive, true), limits, cancel, nullptr);
    drive.faults().heal();
    ASSERT_TRUE(outcome);
    EXPECT_TRUE(outcome->stalled);
    EXPECT_EQ(outcome->writeBytes, 0u);
}

TEST_F(DeviceTestTests, FindsADriveThatIsPulledOut) {
    NEEDS_DISKS();
    TestDrive drive({.name = "LOOSE", .size = 128 << 20});
    const VolumeInfo info = volume(drive);
    std::atomic<bool> pulled = false;
    const auto outcome = run(Target(info, Kind::drive, true), small, cancel, [&](double done) {
        // Progress is reported again and again, so the exchange lets only the first report above
        // zero pull the drive.
        if (done > 0 && !pulled.exchange(true)) drive.pull();
    });
    ASSERT_TRUE(outcome);
    EXPECT_TRUE(outcome->vanished);
    EXPECT_GT(outcome->errors, 0);
}

TEST_F(DeviceTestTests, EndsSoonWhenItIsCancelled) {
    const Target target({.mountPath = "/"}, Kind::card, false);
    const auto patient = [&](const Work& work) { return run(target, small, cancel, nullptr, work); };
    EXPECT_FALSE(patient([](const auto&...) { return Outcome(); })->vanished);

    const auto ended = std::make_shared<std::atomic<bool>>(false);
    // Cancels from a second thread after 50 ms. The thread is joined when it goes out of scope,
    // and the token stays cancelled from then on.
    const auto cancelSoon = [&] {
        return std::jthread([&] {
            std::this_thread::sleep_for(50ms);
            cancel.cancel();
        });
    };
    {
        const auto user = cancelSoon();
        // The work watches the token that it is given, and the user's cancel must reach it there.
        // The run returns no outcome, though the work gives one.
        EXPECT_FALSE(patient([ended](const Target&, const Limits&, const CancelToken& own, const Progress&) {
            while (!own.isCancelled()) std::this_thread::sleep_for(1ms);
            *ended = true;
            return Outcome();
        }));
        EXPECT_TRUE(*ended);  // it had the time to clean up
    }
    // Not even then does it wait for a device that hangs.
    const auto release = std::make_shared<std::atomic<bool>>(false);
    // This work ignores the token, so it still runs when the call has returned. It shares
    // ownership of release because a reference to a local could be gone by then.
    EXPECT_FALSE(patient([release](const auto&...) {
        while (!*release) std::this_thread::sleep_for(1ms);
        return Outcome();
    }));
    *release = true;
}

TEST_F(DeviceTestTests, TellsSpeedsOnlyFromEnoughData) {
    // A speed needs 2 seconds or 100,000,000 bytes. So 50,000,000 bytes give none after 1.5 s but
    // 25 MB/s after 2 s, and 99,999,999 bytes in 1 s are just too few. Without any bytes or any
    // time there is none either.
    const struct {
        quint64 bytes;
        double seconds;
        std::optional<double> speed;
    } cases[] = {{50'000'000, 1.5, std::nullopt}, {50'000'000, 2, 25},
                 {99'999'999, 1, std::nullopt},   {100'000'000, 1, 100},
                 {100'000'000, 0, std::nullopt},  {0, 5, std::nullopt}};
    for (const auto& [bytes, seconds, speed] : cases) {
        EXPECT_EQ((Outcome{.readBytes = bytes, .readSeconds = seconds}.readMBps()), speed);
        EXPECT_EQ((Outcome{.writeBytes = bytes, .writeSeconds = seconds}.writeMBps()), speed);
    }
}

}  // namespace
