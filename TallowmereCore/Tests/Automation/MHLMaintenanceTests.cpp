/*
 * Tests how a drive is checked against its hash lists and repaired from another drive, when a
 * check is due, and when a failing disk is reported. The fixture makes two drives with the same
 * card on both; a test spoils files on the first one, lets check() run over it, and compares the
 * result, the files and what project and history have noted. The two tests at the end need no such
 * drives and work on records and a fake disk alone.
 */
#include "Automation/MHLMaintenance.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Automation/DriveHealth.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestProduction.h"

namespace {

// Two folders and three sizes, so that tests can damage a file in one way and its neighbour in
// another. Tests name them by index, so the order counts.
const QList<TestFile> clips{
    {"Clip/A001C001.MXF", 3'000'000}, {"Clip/A001C002.MXF", 500}, {"Sub/M01.XML", 50}};

// Two drives that hold a card of a project.
class MHLMaintenanceTest : public testing::Test {
protected:
    // Drives and volumes share their index, and 0 is the one that check() examines. Both start as
    // untrusted, so a test can see whether a check has cleared that.
    void SetUp() override {
        NEEDS_DISKS();
        for (const char* name : {"ONE", "TWO"}) {
            drives << std::make_shared<TestDrive>(TestDrive::Options{.name = QLatin1String(name)});
            volumes << *context().volumes->info(drives.last()->path());
        }
        context().projects->mutate(film.project().id, [&](Project& project) {
            for (const VolumeInfo& volume : volumes)
                project.destinations << ProjectDestination{
                    .volumeUUID = *volume.uuid, .name = volume.name, .untrusted = true};
        });
    }

    TallowmereContext& context() { return *film.context; }
    QString file(int drive, int clip) const { return drives[drive]->path(u"A001/"_s + clips[clip].path); }

    // Writes the same files and hash lists to both drives, and one record with a copy on each. The
    // first copy belongs to drive 0, which copy() relies on. Call it before check() or copy() in a
    // test.
    void backUp() {
        CardRecord card{.projectID = film.project().id, .roll = u"A001"_s};
        for (int drive : {0, 1}) {
            const QString roll = drives[drive]->path(u"A001"_s);
            TestFiles::make(roll, clips);
            TestHashLists::write(roll, clips);
            for (const TestFile& clip : clips) card.files[clip.path] = quint64(clip.size);
            card.copies << VerifiedCopy{.volumeUUID = volumes[drive].uuid,
                                        .volumeName = volumes[drive].name,
                                        .physicalIdentity = volumes[drive].name,
                                        .rollPath = roll,
                                        .pathInVolume = u"A001"_s};
        }
        context().history->upsert(card);
    }

    // Without repair, the check only reports and notes damage. The other drive is not named here:
    // it has to be found through the project and the history in the context.
    MHLCheckResult check(bool repair, const std::shared_ptr<CancelToken>& cancel = nullptr) {
        return MHLMaintenance::check(volumes[0], film.context, repair, cancel);
    }
    ProjectDestination destination() const { return film.project().destinations.first(); }
    VerifiedCopy copy() { return context().history->cards().first().copies.first(); }

    TestProduction film;
    QList<std::shared_ptr<TestDrive>> drives;
    QList<VolumeInfo> volumes;
};

TEST_F(MHLMaintenanceTest, RepairsWhatADriveHasLostFromTheOtherOne) {
    backUp();
    // Each clip is spoiled in its own way: the first is made anew at its full size, so its length
    // gives nothing away, the second is cut short, and the third is gone with its folder.
    TestFiles::make(drives[0]->path(u"A001"_s), {{clips[0].path, clips[0].size, {}, 1}});
    TestFiles::write(file(0, 1), "cut off");
    QDir(drives[0]->path(u"A001/Sub"_s)).removeRecursively();

    const MHLCheckResult damaged = check(false);
    EXPECT_FALSE(damaged.passed());
    // Both lists stay empty, since nothing was to be repaired. The damage shows in the copy, and
    // the drive does not get the date of a passed check.
    EXPECT_EQ(damaged.repaired + damaged.unrepaired, QStringList());
    EXPECT_TRUE(copy().damagedAt);
    EXPECT_FALSE(destination().lastMHLCheck);

    const MHLCheckResult repaired = check(true);
    EXPECT_TRUE(repaired.passed());
    EXPECT_EQ(
        QSet<QString>(repaired.repaired.begin(), repaired.repaired.end()),
        QSet<QString>({u"A001/"_s + clips[0].path, u"A001/"_s + clips[1].path, u"A001/"_s + clips[2].path}));
    // The comparison as sets leaves the order open, but would also hide a file that is listed
    // twice.
    EXPECT_EQ(repaired.repaired.size(), 3);
    const auto footage = [&](int drive) {
        auto files = TestFiles::listing(drives[drive]->path(u"A001"_s));
        files.removeIf(
            [](const auto& file) { return file.key().startsWith(u"ascmhl/"); });  // with other dates
        return files;
    };
    EXPECT_EQ(footage(0), footage(1));
    // A repaired file gets back the date of the original, not that of the repair.
    EXPECT_EQ(QFileInfo(file(0, 0)).lastModified().toSecsSinceEpoch(),
              qint64(secondsSince1970(clips[0].modified)));
    EXPECT_FALSE(copy().damagedAt);
    EXPECT_TRUE(destination().lastMHLCheck);
    // Passing after files were really read clears the mark that SetUp() gave the drive.
    EXPECT_FALSE(destination().untrusted);
    EXPECT_TRUE(context().history->data().mhlChecks.contains(*volumes[0].uuid));
}

// Say a program that corrects the name of a take in its recording.
TEST_F(MHLMaintenanceTest, KeepsWhatSomebodyHasWrittenIntoAFileThatItRepairs) {
    backUp();
    QByteArray edited = TestFiles::read(file(0, 1)), decayed = TestFiles::read(file(0, 2));
    // Inverting all bits of one byte changes the content for certain and leaves the size as it
    // was.
    edited[7] = char(~edited[7]);
    decayed[7] = char(~decayed[7]);
    TestFiles::write(file(0, 1), edited);
    TestFiles::write(file(0, 2), decayed);
    // This date is the only thing that sets the two files apart: the decayed one looks untouched,
    // while the edited one bears the time of its writing. So only the edited one may be kept under
    // ascmhl/older.
    TestFiles::setModified(file(0, 2), clips[2].modified);
    EXPECT_EQ(check(true).repaired.size(), 2);
    EXPECT_EQ(TestFiles::read(file(0, 1)), TestFiles::read(file(1, 1)));
    EXPECT_EQ(TestFiles::read(file(0, 2)), TestFiles::read(file(1, 2)));
    const QDir clips(drives[0]->path(u"A001/ascmhl/older/Clip"_s));
    ASSERT_EQ(clips.entryList(QDir::Files).size(), 1);
    EXPECT_EQ(TestFiles::read(clips.filePath(clips.entryList(QDir::Files).first())), edited);
    EXPECT_FALSE(QFile::exists(drives[0]->path(u"A001/ascmhl/older/Sub"_s)));
    // The file that was kept must not count as an unknown or damaged one in the next check.
    EXPECT_TRUE(check(true).passed());
}

// With the same clip cut off on both drives there is no source for a repair. The bad file must
// then stay as it is, since its remains may be all that is left.
TEST_F(MHLMaintenanceTest, KeepsADamagedFileWhenNoGoodOneIsLeft) {
    backUp();
    for (const int drive : {0, 1}) TestFiles::write(file(drive, 1), "cut off");
    const MHLCheckResult result = check(true);
    EXPECT_FALSE(result.passed());
    EXPECT_EQ(result.unrepaired, QStringList{u"A001/"_s + clips[1].path});
    EXPECT_EQ(TestFiles::read(file(0, 1)), "cut off");
    // Counting hidden files too shows that the attempt has left no temporary file beside the two
    // clips.
    EXPECT_EQ(QDir(drives[0]->path(u"A001/Clip"_s)).entryList(QDir::Files | QDir::Hidden).size(), 2);
    EXPECT_TRUE(destination().untrusted);
}

TEST_F(MHLMaintenanceTest, NotesOnlyChecksThatWereFinished) {
    backUp();
    const auto cancel = std::make_shared<CancelToken>();
    // Cancelled before it starts, this check can't finish. That it left no date is tested further
    // down, together with the one that finds the footage gone.
    cancel->cancel();
    EXPECT_FALSE(check(true, cancel).passed());
    // People delete old footage: it is said once, and nothing is copied back.
    QDir(drives[0]->path(u"A001"_s)).removeRecursively();
    // The other drive still has the whole roll, so a repair would be possible. A roll that is
    // missing altogether is taken for deleted and listed as lost.
    const MHLCheckResult lossy = check(true);
    EXPECT_FALSE(lossy.passed());
    EXPECT_EQ(lossy.lost, QStringList{u"A001"_s});
    EXPECT_FALSE(destination().lastMHLCheck);
    EXPECT_TRUE(copy().lostAt);
    EXPECT_FALSE(QFile::exists(drives[0]->path(u"A001"_s)));
    // From then on the drive is judged by what is left. Nothing was read, so nothing speaks for it.
    EXPECT_TRUE(check(true).passed());
    EXPECT_TRUE(destination().lastMHLCheck);
    EXPECT_TRUE(destination().untrusted);

    // A drive that is not there can't pass, and the date of its last good check must survive the
    // attempt.
    const auto before = destination().lastMHLCheck;
    drives[0]->pull();
    EXPECT_FALSE(check(true).passed());
    EXPECT_EQ(destination().lastMHLCheck, before);
}

// Each drive is named after the reason why it is due or not. EMPTY has no copy, ERASED has lost
// its only one, NEW was verified a day ago, and ELSEWHERE has a recent check in the history
// although the project knows of none. That leaves NEVER and LATE.
TEST(MHLMaintenance, RemindsOfDrivesThatWereNotCheckedFor30Days) {
    TestProduction film;
    Project project = film.project();
    const Date now = currentDate();
    const auto daysAgo = [&](double days) { return now - std::chrono::duration<double>(days * 86400); };
    project.destinations = {{.volumeUUID = u"EMPTY"_s},
                            {.volumeUUID = u"NEVER"_s},
                            {.volumeUUID = u"NOW"_s, .lastMHLCheck = daysAgo(30)},
                            {.volumeUUID = u"LATE"_s, .lastMHLCheck = daysAgo(30) - std::chrono::seconds(1)},
                            {.volumeUUID = u"ELSEWHERE"_s},
                            {.volumeUUID = u"ERASED"_s}};
    CardRecord card{.projectID = project.id};
    for (const ProjectDestination& drive : std::as_const(project.destinations))
        if (drive.volumeUUID != u"EMPTY") card.copies << VerifiedCopy{.volumeUUID = drive.volumeUUID};
    // ERASED has to be the last destination at this point, because its copy is found by its place.
    // NEW is added afterwards for that reason.
    card.copies.last().lostAt = now;
    project.destinations << ProjectDestination{.volumeUUID = u"NEW"_s};
    card.copies << VerifiedCopy{.volumeUUID = u"NEW"_s, .verifiedAt = daysAgo(1)};
    film.context->history->upsert(card);
    film.context->history->update([&](HistoryData& data) { data.mhlChecks[u"ELSEWHERE"_s] = daysAgo(1); });
    QStringList due;
    for (const ProjectDestination& drive : MHLMaintenance::due(project, *film.context->history, now))
        due << drive.volumeUUID;
    EXPECT_EQ(due, QStringList({"NEVER", "LATE"}));
}

// Health is known for the whole disk sdb, while the volume is its partition sdb1, so the one must
// be derived from the other. Unknown health gives no warning, and neither does a volume without a
// disk name, such as a network share.
TEST(DriveHealth, WarnsOfADriveThatIsAboutToFail) {
    FakeDisks disks;
    const VolumeInfo volume{.name = u"RAID"_s, .bsdName = u"sdb1"_s};
    EXPECT_FALSE(DriveHealth::issue(volume));
    disks.setHealth(u"sdb"_s, SMARTStatus::verified);
    EXPECT_FALSE(DriveHealth::issue(volume));
    disks.setHealth(u"sdb"_s, SMARTStatus::failing);
    const auto issue = DriveHealth::issue(volume);
    ASSERT_TRUE(issue);
    EXPECT_EQ(issue->message.en, "SMART reports imminent failure for “RAID”. Replace the drive.");
    EXPECT_FALSE(DriveHealth::issue({.name = u"SHARE"_s}));
}

}  // namespace
