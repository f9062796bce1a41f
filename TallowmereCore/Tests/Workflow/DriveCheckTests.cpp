/*
 * Runs checks of a drive against the hash lists of its rolls, with real files on a test drive. A
 * test calls plugIn() first, which fills volume and names the drive as a destination that isn't
 * trusted yet, then backUp() for the rolls it needs, and then check(). What a check leaves behind
 * is read from the project and the history: a pass lifts the distrust, a changed clip marks its
 * copy as damaged, and a check that was stopped does neither.
 */
#include "Workflow/DriveCheck.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/Command.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestProduction.h"
#include "Platform/Disks.h"

using namespace std::chrono_literals;

namespace {

const QList<TestFile> clips{{u"Clip/C1.MXF"_s, 3'000'000}, {u"Clip/C2.MXF"_s, 500}};

class DriveCheckTests : public testing::Test {
protected:
    void SetUp() override { NEEDS_DISKS(); }

    // The volume is looked up once and kept, so later checks still ask for this drive after it was
    // pulled. It starts untrusted, so that a pass has something to change.
    void plugIn(bool faulty = false) {
        drive = std::make_unique<TestDrive>(TestDrive::Options{.name = u"SHOOT_A"_s, .faulty = faulty});
        volume = *film.context->volumes->info(drive->path());
        film.context->projects->mutate(film.project().id, [&](Project& project) {
            project.destinations = {{.volumeUUID = *volume.uuid, .name = volume.name, .untrusted = true}};
        });
    }

    // A card's folder with its hash list.
    void backUp(const QString& roll) {
        // Needs plugIn() first, for the drive and the volume's UUID. Files, hash list and history
        // tell the same paths and sizes, so a later difference comes from what the test changes.
        const QString folder = drive->path(roll);
        TestFiles::make(folder, clips);
        TestHashLists::write(folder, clips);
        CardRecord card{.projectID = film.project().id, .roll = roll};
        for (const TestFile& clip : clips) card.files[clip.path] = quint64(clip.size);
        card.copies = {
            {.volumeUUID = volume.uuid, .volumeName = volume.name, .rollPath = folder, .pathInVolume = roll}};
        film.context->history->upsert(card);
    }

    DriveCheck::Result check() const {
        return DriveCheck{.context = film.context, .cancel = cancel, .onProgress = onProgress, .patience = 3s}
            .drive(volume);
    }
    // Reads the verdict in three places, which must agree: the project's trust, its last check and
    // the history's entry for the volume.
    bool isPassedNoted() const {
        const ProjectDestination known = film.project().destinations.first();
        EXPECT_EQ(known.lastMHLCheck.has_value(), !known.untrusted);
        EXPECT_EQ(film.context->history->data().mhlChecks.contains(*volume.uuid), !known.untrusted);
        return !known.untrusted;
    }
    bool isDamaged(const QString& roll) const {
        for (const CardRecord& card : film.context->history->cards())
            if (card.roll == roll) return card.copies.first().damagedAt.has_value();
        return false;
    }
    static QStringList texts(const DriveCheck::Result& result) {
        QStringList texts;
        for (const LText& problem : result.problems) texts << problem.en;
        return texts;
    }

    TestProduction film;
    std::unique_ptr<TestDrive> drive;
    VolumeInfo volume;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::function<void(const DriveCheck::Progress&)> onProgress;
};

}  // namespace

TEST_F(DriveCheckTests, ReadsEveryRollAndNamesWhatHasChanged) {
    plugIn();
    EXPECT_EQ(texts(check()), QStringList{u"no checksum list on this drive"_s});
    EXPECT_FALSE(isPassedNoted());

    backUp(u"A001"_s);
    backUp(u"A002"_s);
    QList<DriveCheck::Progress> steps;
    onProgress = [&](const DriveCheck::Progress& progress) { steps << progress; };
    EXPECT_TRUE(check().passed());
    EXPECT_TRUE(isPassedNoted());
    EXPECT_EQ(steps.last().folder, drive->path(u"A002"_s));
    // Each roll has 3'000'000 + 500 bytes, so the last step must stand at 6'001'000 of 6'001'000.
    EXPECT_EQ(steps.last().done, 2 * 3'000'500u);
    EXPECT_EQ(steps.last().total, 2 * 3'000'500u);

    // Path and size stay the same, so the size alone can't give the change away.
    TestFiles::make(drive->path(u"A002"_s), {{clips[0].path, clips[0].size, {}, 1}});
    const DriveCheck::Result changed = check();
    EXPECT_TRUE(changed.isComplete());
    EXPECT_FALSE(changed.passed());
    ASSERT_EQ(changed.folders.size(), 2);
    EXPECT_TRUE(changed.folders[0].passed());
    EXPECT_EQ(changed.folders[1].mismatched, QStringList{clips[0].path});
    EXPECT_FALSE(isDamaged(u"A001"_s));
    EXPECT_TRUE(isDamaged(u"A002"_s));

    // The folder alone finds the same, and proves it when it is whole again.
    const DriveCheck folderCheck{.context = film.context};
    EXPECT_TRUE(folderCheck.folder(drive->path(u"A002"_s)).hasDifferences());
    TestFiles::make(drive->path(u"A002"_s), clips);
    EXPECT_TRUE(folderCheck.folder(drive->path(u"A002"_s)).passed());
    EXPECT_FALSE(isDamaged(u"A002"_s));
    // This folder has no list of its own, so the result has a problem that begins with its name,
    // and no folder.
    const DriveCheck::Result unlisted = folderCheck.folder(drive->path(u"A001/Clip"_s));
    EXPECT_TRUE(unlisted.folders.isEmpty());
    ASSERT_EQ(unlisted.problems.size(), 1);
    EXPECT_TRUE(unlisted.problems.first().en.startsWith(u"Clip: "_s));
}

TEST_F(DriveCheckTests, NothingIsProvedByWhatCouldNotBeRead) {
    plugIn();
    backUp(u"A001"_s);
    backUp(u"A002"_s);
    // The lists of A002 are torn while its clips and all of A001 stay whole. One good roll must
    // not earn the drive a pass.
    for (const QString& name : QDir(drive->path(u"A002/ascmhl"_s)).entryList(QDir::Files))
        TestFiles::write(drive->path(u"A002/ascmhl/"_s) + name, "torn");
    const DriveCheck::Result found = check();
    EXPECT_FALSE(found.passed());
    // The check may call itself incomplete or report differences, but it must not claim a full
    // result without any.
    EXPECT_FALSE(found.isComplete() && !found.hasDifferences());
    EXPECT_FALSE(isPassedNoted());
}

// A directory can be lost as a whole. Its lists are in the report folder as well.
TEST_F(DriveCheckTests, MissesARollThatIsGoneButNoneThatWasMoved) {
    plugIn();
    backUp(u"A001"_s);
    backUp(u"A002"_s);
    const QString lists = drive->path(u"Z_Kopierbericht/Prüfsummen/A002"_s);
    ASSERT_TRUE(QDir().mkpath(lists));
    // The target exists already, so cp -r puts the folder inside it, as A002/ascmhl.
    runTool(u"cp"_s, {u"-r"_s, drive->path(u"A002/ascmhl"_s), lists});
    EXPECT_TRUE(check().passed());
    // The history still has the old path, but the roll's own list moved along with it.
    ASSERT_TRUE(QDir().rename(drive->path(u"A002"_s), drive->path(u"Second day"_s)));
    EXPECT_TRUE(check().passed());
    ASSERT_TRUE(QDir(drive->path(u"Second day"_s)).removeRecursively());
    const DriveCheck::Result found = check();
    EXPECT_FALSE(found.passed());
    EXPECT_EQ(texts(found),
              QStringList{u"1 roll(s) are missing, only their checksum lists are left: A002"_s});
}

TEST_F(DriveCheckTests, EndsWhenItIsStoppedOrTheDriveIsEjectedOrGone) {
    plugIn();
    backUp(u"A001"_s);
    cancel->cancel();
    EXPECT_EQ(check(), (DriveCheck::Result{.isStopped = true}));
    cancel = std::make_shared<CancelToken>();

    std::thread ejecting;
    Disks::Failure failure;
    onProgress = [&](const DriveCheck::Progress& progress) {
        if (progress.folder.isEmpty()) return;  // it still looks for them
        // Only the first step with a folder starts the thread; assigning to one that can still be
        // joined would end the process. The pause keeps the check busy while the drive is being
        // unmounted.
        if (!ejecting.joinable())
            ejecting = std::thread([&, partition = drive->partition().mid(5)] {
                failure = Disks::current()->unmount(partition, 20s);
            });
        std::this_thread::sleep_for(500ms);
    };
    const DriveCheck::Result stopped = check();
    // The other thread writes failure, so it may only be read after the join.
    ejecting.join();
    EXPECT_FALSE(failure) << failure->toStdString();
    EXPECT_TRUE(stopped.isStopped);
    EXPECT_FALSE(isPassedNoted());
    // The callback holds references to the thread and would start it again in the next check.
    onProgress = nullptr;

    drive->pull();
    EXPECT_EQ(texts(check()), QStringList{u"drive no longer connected"_s});
    EXPECT_FALSE(isPassedNoted());
    EXPECT_FALSE(isDamaged(u"A001"_s));
}

TEST_F(DriveCheckTests, GivesUpADriveThatHangs) {
    plugIn(true);
    backUp(u"A001"_s);
    // Mounting anew leaves no clips in the system's cache, so the check has to read from the drive
    // itself.
    drive->eject();
    drive->connect();
    drive->faults().strike(Fault::Hang, Transfer::Read);
    EXPECT_EQ(texts(check()), QStringList{u"drive does not respond"_s});
    drive->faults().heal();
    EXPECT_FALSE(isDamaged(u"A001"_s));
}
