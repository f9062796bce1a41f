/*
 * Checks when a mounted drive is granted the id that it carries, and when it counts as another
 * disk with the same one. The tests connect made-up drives, note copies or jobs of them, and ask
 * through hasID. What speaks for or against a drive is played one by one: our folders on it, its
 * table, its serial number, hash lists of other computers, and a twin that is there at the same
 * time. Further tests let a disk hang or fall silent, and follow how the history counts drives
 * whose dock lends them one serial number.
 */
#include "Automation/ProvedVolumes.h"

#include <gtest/gtest.h>

#include <QDir>
#include <future>

#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestQueue.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

using namespace std::chrono_literals;

class ProvedVolumesTest : public testing::Test {
protected:
    using Drive = FakeVolumes::Drive;

    const TemporaryFolder folder;
    const std::shared_ptr<FakeVolumes> mounted = std::make_shared<FakeVolumes>();
    const std::shared_ptr<History> history = std::make_shared<History>(folder.path(u"history.json"_s));
    const std::shared_ptr<JobStore> jobs = std::make_shared<JobStore>(folder.path(u"Jobs"_s));
    std::shared_ptr<ProvedVolumes> volumes;

    void SetUp() override { restart(); }
    // Only the ProvedVolumes is made anew. What it kept to itself is gone, while the connected
    // drives, the history and the jobs stay the same objects.
    void restart() { volumes = std::make_shared<ProvedVolumes>(mounted, history, jobs); }

    // Tests still change the folder of the drive after this, to play what happened to it while it
    // was away.
    void disconnect(const VolumeInfo& drive) { mounted->remove(drive.mountPath); }

    // A card is copied to these drives.
    CardRecord copyTo(const QList<VolumeInfo>& drives, const QString& roll = u"A001"_s) {
        CardRecord record{.cardName = roll, .status = CardStatus::verified, .secondReadDone = true};
        // Has to fit the text “clip” that is written below, which is 4 bytes long.
        record.files = {{u"C1.MXF"_s, 4}};
        for (const VolumeInfo& drive : drives) {
            TestFiles::write(drive.mountPath + u"/Film/"_s + roll + u"/C1.MXF"_s, "clip");
            record.copies << VerifiedCopy{.volumeUUID = drive.uuid,
                                          .volumeName = drive.name,
                                          .physicalIdentity = drive.physicalIdentity,
                                          .rollPath = drive.mountPath + u"/Film/"_s + roll,
                                          .pathInVolume = u"Film/"_s + roll,
                                          .verifiedAt = currentDate()};
        }
        history->upsertKeepingUserEdits(record);
        // Read back, so that the caller gets the record as the history keeps it and not as it was
        // put together here.
        return *history->record(record.id);
    }
    // Leaves what a camera would: the disk is in use, but nothing on it is a copy of ours.
    static void shoot(const VolumeInfo& drive) {
        TestFiles::write(drive.mountPath + u"/DCIM/A001C001.MOV"_s, "clip");
    }

    // Tells whether the drive is granted its id. Either way it has to be found, to tell the id
    // that is written on it, and to be the same in the list of all volumes; the checks for that
    // fail the test whatever is returned.
    bool hasID(const VolumeInfo& drive) {
        const auto found = volumes->info(drive.mountPath);
        EXPECT_TRUE(found && found->writtenUUID() == drive.uuid) << qPrintable(drive.mountPath);
        EXPECT_TRUE(volumes->mountedVolumes().contains(found.value_or(VolumeInfo())));
        return found && found->uuid;
    }
};

TEST_F(ProvedVolumesTest, ATwinOfABackupDriveIsAnotherDisk) {
    const Drive filmB{.name = u"FILM_B"_s, .uuid = u"ID"_s, .tableID = u"B"_s};
    const Drive twin{.name = u"SSD"_s, .uuid = u"ID"_s, .tableID = u"T"_s};
    // In the first round the twin is unplugged before the drive comes back and is connected again
    // after it. In the second it stays, so the drive returns while its twin is there.
    for (const bool isTwinFirst : {false, true}) {
        const VolumeInfo drive = mounted->connect(filmB);
        copyTo({drive});
        disconnect(drive);
        const VolumeInfo ssd = mounted->connect(twin);
        // The twin has to be told from the drive by the history alone, without any memory of
        // having seen the other.
        restart();
        EXPECT_FALSE(hasID(ssd));
        if (!isTwinFirst) disconnect(ssd);
        const VolumeInfo back = mounted->connect(filmB);
        if (!isTwinFirst) mounted->connect(twin);
        EXPECT_TRUE(hasID(back));
        EXPECT_FALSE(hasID(ssd));
        disconnect(back);
        EXPECT_FALSE(hasID(ssd)) << "once it was told from the other, it stays another disk";
        disconnect(ssd);
    }
}

TEST_F(ProvedVolumesTest, AKnownDriveIsKnownInAnyDockAndWhenItWasEmptied) {
    const Drive drive{.name = u"FILM_A"_s, .serial = u"DOCK1"_s};
    const VolumeInfo first = mounted->connect(drive);
    copyTo({first});
    disconnect(first);
    Drive elsewhere = drive;
    // Only the serial number changes, as a dock may report its own in place of that of the disk.
    elsewhere.serial = u"DOCK2"_s;
    const VolumeInfo second = mounted->connect(elsewhere);
    EXPECT_TRUE(hasID(second));

    disconnect(second);
    // The drive has been recognised in the second dock by now. From here on, no folder of ours
    // speaks for it any more.
    ASSERT_TRUE(QDir(second.mountPath + u"/Film"_s).removeRecursively());
    EXPECT_TRUE(hasID(mounted->connect(elsewhere)));
}

// Without any copy on it, a disk is theirs by what it tells of itself.
TEST_F(ProvedVolumesTest, AnEmptiedDriveIsToldByItsDisk) {
    // The table decides first, then the serial number, and only without both does it matter
    // whether clips lie there. So “OTHER” with the right serial number is not theirs, while
    // “TABLE” with a wrong one is. A table that reads like the id of the volume, here “ID”, counts
    // as none, and an empty serial number tells nothing.
    const struct {
        const char *what, *table, *serial;
        bool hasClips, isTheirs;
    } cases[] = {
        {"the same table", "TABLE", "OTHER", true, true},
        {"another table", "OTHER", "SERIAL", false, false},
        {"no table, the same serial number", "ID", "SERIAL", true, true},
        {"no table, another serial number", "ID", "OTHER", false, false},
        {"neither, and empty", "ID", "", false, true},
        {"neither, and clips", "ID", "", true, false},
    };
    const VolumeInfo theirs =
        mounted->connect({.name = u"FILM"_s, .uuid = u"ID"_s, .tableID = u"TABLE"_s, .serial = u"SERIAL"_s});
    copyTo({theirs});
    disconnect(theirs);
    ASSERT_TRUE(QDir(theirs.mountPath + u"/Film"_s).removeRecursively());
    for (const auto& entry : cases) {
        const VolumeInfo disk = mounted->connect(
            {.name = QString(entry.what), .uuid = u"ID"_s, .tableID = entry.table, .serial = entry.serial});
        if (entry.hasClips) shoot(disk);
        EXPECT_EQ(hasID(disk), entry.isTheirs) << entry.what;
        disconnect(disk);
    }
}

// Drives of one batch go to several computers.
TEST_F(ProvedVolumesTest, ATwinWithCopiesOfAnotherComputerIsAnotherDisk) {
    const VolumeInfo drive = mounted->connect({.name = u"FILM_B"_s, .uuid = u"ID"_s});
    copyTo({drive});
    disconnect(drive);
    const VolumeInfo twin = mounted->connect({.name = u"FILM_X"_s, .uuid = u"ID"_s});
    const TestFile clip{.path = "C1.MXF", .size = 4};
    // Clips with a hash list, in a folder that the history knows nothing of.
    TestFiles::make(twin.mountPath + u"/Other/B001"_s, {clip});
    TestHashLists::write(twin.mountPath + u"/Other/B001"_s, {clip});
    EXPECT_FALSE(hasID(twin));
    disconnect(twin);

    // Their copies were moved on the drive itself, whose table nobody knows.
    ASSERT_TRUE(QDir(drive.mountPath + u"/Film"_s).removeRecursively());
    const VolumeInfo moved =
        mounted->connect({.name = u"MOVED"_s, .uuid = u"ID"_s, .tableID = u"ID"_s, .serial = u"DOCK"_s});
    // The same clip with its list, but now in a folder named after the roll that was copied, A001,
    // and on a disk that tells no table of its own. A new place on the drive must not cost it its
    // id.
    TestFiles::make(moved.mountPath + u"/Archive/A001"_s, {clip});
    TestHashLists::write(moved.mountPath + u"/Archive/A001"_s, {clip});
    EXPECT_TRUE(hasID(moved));
}

TEST_F(ProvedVolumesTest, OfTwoCopiesTheOneWithOurFoldersCounts) {
    // A duplicator has made both: even their tables are alike.
    const VolumeInfo drive = mounted->connect({.name = u"Z"_s, .uuid = u"ID"_s, .tableID = u"T"_s});
    copyTo({drive});
    disconnect(drive);
    // The twin comes back first, and its name sorts first, so neither order may settle which of
    // the two is ours.
    const VolumeInfo twin = mounted->connect({.name = u"A"_s, .uuid = u"ID"_s, .tableID = u"T"_s});
    EXPECT_TRUE(hasID(twin)) << "nothing speaks against it";
    const VolumeInfo back = mounted->connect({.name = u"Z"_s, .uuid = u"ID"_s, .tableID = u"T"_s});
    EXPECT_TRUE(hasID(back));
    // The id that was granted a moment ago is taken back: the other drive has the folder of the
    // copy, and that outweighs having been there before.
    EXPECT_FALSE(hasID(twin));
}

TEST_F(ProvedVolumesTest, OfTwoNewDrivesTheFirstCountsAndCardsKeepTheirIDs) {
    const VolumeInfo first = mounted->connect({.name = u"Z"_s, .uuid = u"ID"_s});
    EXPECT_TRUE(hasID(first));
    const VolumeInfo second = mounted->connect({.name = u"A"_s, .uuid = u"ID"_s});
    EXPECT_FALSE(hasID(second));
    // Asked again after the second has come, as a newcomer must not take the id from the first.
    EXPECT_TRUE(hasID(first));
    copyTo({first});
    EXPECT_TRUE(hasID(first));
    // Same id and same physical identity at another path: that is one disk seen twice and no twin,
    // so both places keep the id.
    VolumeInfo again = first;  // mounted at a second place
    again.mountPath += u"/Film"_s;
    mounted->set(again);
    EXPECT_TRUE(hasID(first) && hasID(again));

    VolumeInfo cards[] = {mounted->connect({.name = u"C1"_s, .uuid = u"CARD"_s}),
                          mounted->connect({.name = u"C2"_s, .uuid = u"CARD"_s})};
    // Both get their clips before either is asked about. Two cards with one id both keep it, where
    // two drives would not.
    for (const VolumeInfo& card : cards) shoot(card);
    for (const VolumeInfo& card : cards) EXPECT_TRUE(hasID(card));
}

TEST_F(ProvedVolumesTest, ADriveThatHangsKeepsNobodyFromAnotherOne) {
    NEEDS_DISKS();
    const VolumeInfo film = mounted->connect({.name = u"FILM"_s});
    EXPECT_TRUE(hasID(film));
    TestDrive disk({.faulty = true});
    VolumeInfo hanging = mounted->connect({.name = u"HANGING"_s});
    // The made-up drive is taken out and set again with the path of the test disk, so that reading
    // its folder really meets the faults of that disk.
    disconnect(hanging);
    hanging.mountPath = disk.path();
    mounted->set(hanging);
    // Gives the drive a copy to be proved by, and so a reason to read from it.
    copyTo({hanging});
    disk.eject();
    disk.connect();  // what lies there has to be read again
    disk.faults().strike(Fault::Hang, Transfer::Read);
    auto all = std::async(std::launch::async, [&] { return volumes->mountedVolumes(); });
    // Without this, the next question could be answered before the other thread has got stuck, and
    // the test would show nothing.
    EXPECT_TRUE(disk.faults().waitUntilStruck());
    // Would block here if one drive were read while the others are locked out.
    EXPECT_TRUE(volumes->info(film.mountPath));
    EXPECT_EQ(all.wait_for(0s), std::future_status::timeout) << "it had to wait, too";
    // Comes back though the fault is not healed yet: the hanging drive is given up and left out of
    // the list.
    EXPECT_EQ(all.get(), QList{film});
    disk.faults().heal();
    EXPECT_TRUE(happens([&] { return volumes->info(hanging.mountPath).has_value(); }));
}

TEST_F(ProvedVolumesTest, AStoppedCopyProvesItsDriveAndASilentDiskIsLeftOut) {
    const Drive drive{.name = u"FILM"_s, .uuid = u"ID"_s, .tableID = u"T"_s};
    const VolumeInfo film = mounted->connect(drive);
    JobState job;
    // The record gets no copies, only the id of this job. Where the stopped copy lies is known
    // from the destination alone.
    job.destinations << DestinationState::on(film, film.mountPath + u"/Film/A001"_s, film.physicalIdentity);
    jobs->save(job, true);
    CardRecord record{.status = CardStatus::partial};
    record.jobIDs << job.id;
    history->upsert(record);
    // Half of a clip. The folder speaks for the drive even though nothing in it is whole.
    TestFiles::write(film.mountPath + u"/Film/A001/C1.MXF"_s, "cl");
    EXPECT_TRUE(hasID(film));
    const VolumeInfo twin = mounted->connect({.name = u"SSD"_s, .uuid = u"ID"_s, .tableID = u"U"_s});
    EXPECT_FALSE(hasID(twin));

    disconnect(film);
    const VolumeInfo back = mounted->connect(drive);
    const QString away = back.mountPath + u".away"_s;
    ASSERT_TRUE(QDir().rename(back.mountPath, away));
    // The folder of the drive is gone, as with a disk that does not answer. Nothing is told of it
    // then, which is not the same as a drive that is found but denied its id.
    EXPECT_FALSE(volumes->info(back.mountPath));
    ASSERT_TRUE(QDir().rename(away, back.mountPath));
    EXPECT_TRUE(hasID(back));
}

// An archive of bare disks grows in one dock.
TEST_F(ProvedVolumesTest, DisksOfOneDockAreToldApartOnceTheFirstIsBack) {
    const Drive a{.name = u"FILM_A"_s, .serial = u"DOCK-1"_s}, b{.name = u"FILM_B"_s, .serial = u"DOCK-1"_s};
    const VolumeInfo first = mounted->connect(a);
    // Called for what it notes, not for what it returns: the drive has to be seen while it is
    // connected.
    volumes->mountedVolumes();
    CardRecord record = copyTo({first});
    disconnect(first);
    const VolumeInfo second = mounted->connect(b);
    volumes->mountedVolumes();
    VerifiedCopy copy = copyTo({second}, u"A002"_s).copies.first();
    // Leaves the copy without a note of which disk it was proved on. Both copies then come with
    // the serial number of the dock, and count as one drive.
    copy.provedAs.reset();
    history->addCopy(record, copy);
    record = *history->record(record.id);
    EXPECT_EQ(record.driveCount(), 1) << "the dock's disk may have been erased between the copies";
    ASSERT_TRUE(record.doubtfulDrives());
    EXPECT_TRUE(record.doubtfulDrives()->en.endsWith(u"Please connect “FILM_A” once more."_s));
    const auto isOpen = [&] {
        const auto id = [](const SharedRecord& card) { return card->id; };
        return std::ranges::count(history->open().others, record.id, id) == 1;
    };
    EXPECT_TRUE(isOpen());
    restart();
    volumes->mountedVolumes();
    EXPECT_EQ(record.driveCount(), 1) << "FILM_B alone proves nothing";

    disconnect(second);
    // The first disk turns up under another serial number, so it still exists and DOCK-1 belonged
    // to the dock. The record is not fetched again: its count goes from 1 to 2 by what is now
    // known of that number.
    mounted->connect({.name = u"FILM_A"_s, .serial = u"ELSEWHERE"_s});
    volumes->mountedVolumes();
    EXPECT_EQ(record.driveCount(), 2);
    EXPECT_FALSE(record.doubtfulDrives());
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(history->data().sharedSerials, QList<QString>{u"DOCK-1"_s});
}

TEST_F(ProvedVolumesTest, DisksWithOneSerialNumberAreTwoWhenBothAreThere) {
    const VolumeInfo a = mounted->connect({.name = u"A"_s, .serial = u"CHEAP"_s});
    // While only one disk is there, an equal serial number is enough to take two identities for
    // one drive, even with different tables.
    EXPECT_TRUE(PhysicalIdentity::shareADrive(a.physicalIdentity, "disk:TABLE-B|serial:CHEAP"));
    const VolumeInfo b = mounted->connect({.name = u"B"_s, .serial = u"CHEAP"_s});
    volumes->mountedVolumes();
    EXPECT_FALSE(PhysicalIdentity::shareADrive(a.physicalIdentity, b.physicalIdentity));
}

TEST_F(ProvedVolumesTest, TheCDOfADriveIsNoSecondDrive) {
    const VolumeInfo drive = mounted->connect({.name = u"A"_s, .serial = u"WITH-CD"_s});
    VolumeInfo cd = mounted->connect({.name = u"Tools"_s, .serial = u"WITH-CD"_s});
    // On Linux, sr0 is an optical drive. A stick that brings its own CD shows both under one
    // serial number, which must not count as two disks sharing it, or the check below would fail.
    cd.physicalDisks = {u"sr0"_s};
    mounted->set(cd);
    volumes->mountedVolumes();
    EXPECT_TRUE(PhysicalIdentity::shareADrive(drive.physicalIdentity, "disk:TABLE-B|serial:WITH-CD"));
}

}  // namespace
