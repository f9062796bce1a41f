#include <gtest/gtest.h>

#include "DayClosing.h"
#include "Engine/CopyEngine.h"
#include "Engine/JobStore.h"
#include "History/FootageIndex.h"
#include "History/History.h"
#include "Kit/CameraFiles.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "MHL/MHLJob.h"
#include "MHL/MHLVerifier.h"
#include "Planning/CardPlanner.h"
#include "Planning/JobFolders.h"
#include "Preflight/Preflight.h"
#include "Scan/FileScanner.h"
#include "Volumes/SystemVolumeProvider.h"

// The road of a card through the whole core, on real file systems: from the camera's card over two drives to
// "safe to format", and back to "not safe" as soon as something new is on the card.
namespace {

struct Mains : PowerSource {
    bool isOnBattery() const override { return false; }
};

class CardJourney : public testing::Test {
protected:
    using Drives = QList<const TestDrive*>;

    Project project{"Was nun?"};
    SystemVolumeProvider volumes;
    History history{TestFolder::unused("support") + "/history.json"};
    CardPlan lastPlan;
    JobState lastJob;

    CardPlan plan(const TestDrive& card, const Drives& drives) {
        const ScanResult scan = FileScanner().scan(card.path());
        EXPECT_TRUE(scan.unreadable.isEmpty());
        QList<QString> roots;
        for (const TestDrive* drive : drives) roots << drive->path();
        return CardPlanner(SystemClock())
            .plan(card.path(), volumes.volumeFor(card.path()), scan, project, history, roots);
    }

    // One offload as the application does it. It can be cancelled when the copy comes to a file.
    CardRecord offload(const TestDrive& card, const Drives& drives, const QString& cancelAt = {}) {
        const CardPlan plan = this->plan(card, drives);
        // The images of this test stand for real drives.
        const PreflightOptions asDrives{.treatDiskImagesAsSeparateDevices = true};
        QList<PreflightDestination> places;
        QList<DestinationState> destinations;
        for (const TestDrive* drive : drives) {
            const VolumeInfo volume = *volumes.volumeFor(drive->path());
            const QString roll = JobFolders::create(plan, volume).roll;
            places << PreflightDestination{roll, volume};
            destinations << DestinationState::on(volume, roll, Preflight::physicalKey(volume, asDrives));
        }
        const auto preflight =
            Preflight(std::make_shared<Mains>())
                .run(card.path(), volumes.volumeFor(card.path()), plan.scan, places, asDrives);
        for (const Issue& issue : preflight.issues)
            EXPECT_NE(issue.severity, Severity::error) << issue.code.toStdString();

        CardRecord record = plan.previous.value_or(CardRecord{.projectID = project.id,
                                                              .cardVolumeUUID = plan.cardVolumeUUID,
                                                              .cardName = plan.cardName,
                                                              .kind = plan.card.kind,
                                                              .family = plan.card.family,
                                                              .letter = plan.letter,
                                                              .cameraName = plan.cameraName,
                                                              .roll = plan.roll,
                                                              .day = plan.day,
                                                              .dayNumber = plan.dayNumber});
        record.fingerprint = plan.fingerprint;
        record.rollFolder = plan.rollComponents;
        record.status = CardStatus::copying;
        history.upsertKeepingUserEdits(record);

        JobState job(card.path(), plan.cardVolumeUUID, plan.scan, {HashAlgorithm::xxh64},
                     CopyMode::simultaneous, destinations);
        CopyOptions options;
        options.secondSourceRead = true;
        const auto cancel = std::make_shared<CancelToken>();
        CopyEngine engine(options, cancel);
        engine.afterBlockRead = [&](const QString& path, quint64) {
            if (path == cancelAt) cancel->cancel();
        };
        engine.run(job);
        if (job.phase == JobPhase::cancelled) {
            history.closeInterrupted();
            return *history.record(record.id);
        }
        EXPECT_EQ(job.phase, JobPhase::done);
        for (const Issue& issue : job.issues) ADD_FAILURE() << issue.message.en.toStdString();

        const auto lists = MHLJob::write(job, MHLCreator(), SystemClock());
        record.copies.clear();
        for (const DestinationState& destination : job.destinations) {
            EXPECT_FALSE(lists.destinations[destination.rootPath].error);
            if (!job.isVerifiedOn(destination)) continue;
            record.copies << VerifiedCopy{.volumeUUID = destination.volumeUUID,
                                          .volumeName = destination.volumeName,
                                          .physicalIdentity = destination.physicalIdentity,
                                          .rollPath = destination.rootPath,
                                          .pathInVolume = destination.pathInVolume(),
                                          .verifiedAt = currentDate(),
                                          .mhlFile = lists.destinations[destination.rootPath].file};
        }
        record.files.clear();
        for (const ScannedFile& file : job.files) {
            record.files.insert(file.relativePath, file.size);
            record.fileHashes.insert(file.relativePath,
                                     job.sourceHash(file.relativePath).value_or(QString()));
        }
        record.issues = plan.issues + job.issues;
        record.secondReadDone = job.secondReadDone;
        record.status = job.isCompleteSuccess() ? CardStatus::verified : CardStatus::partial;
        history.upsertKeepingUserEdits(record);
        lastPlan = plan;
        lastJob = job;
        return *history.record(record.id);
    }

    static void shoot(const TestDrive& card, const QString& clip, qint64 size) {
        CameraFiles::makeSonyClip(card.path(), clip, {}, TestFiles::content(size));
    }

    static std::string whyNotSafe(const CardRecord& record) {
        return record.notSafeReason().value_or(LText()).en.toStdString();
    }
};

TEST_F(CardJourney, FromTheCameraToSafeAndBack) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    shoot(card, "A001C001_260301AB", 9'000'001);
    TestFiles::make(card.path(), {{"XDROOT/Ünïcode.BIN", 0}, {"XDROOT/Sub/"}});
    const auto onCard = TestFiles::listing(card.path());

    const CardRecord first = offload(card, {&driveA, &driveB});
    EXPECT_EQ(whyNotSafe(first), "");
    EXPECT_TRUE(first.safeToFormat());
    EXPECT_EQ(TestFiles::listing(card.path()), onCard);  // nothing was written to the card

    closeTheDay(project, first, lastPlan, lastJob);

    const QString roll = driveB.path("Was nun-/DT01_2026-03-01/A-Cam_FX6/A001");
    const QString clip = "XDROOT/Clip/A001C001_260301AB.MXF";
    EXPECT_EQ(TestFiles::read(roll + '/' + clip), TestFiles::read(card.path(clip)));
    EXPECT_EQ(MHLVerifier().verify(roll, false, MHLCreator()).ok.size(), 3);
    const auto hits = FootageIndex::search("a001c001 film_b", history.cards(), {}, volumes.mountedVolumes(),
                                           true, 10, true, nullptr);
    ASSERT_EQ(hits.size(), 1);
    EXPECT_EQ(hits[0].places[1].present, true);

    // Inserted again, nothing is left to do.
    EXPECT_EQ(plan(card, {&driveA, &driveB}).unchangedSafeRecord()->id, first.id);

    // Years later a byte has changed on one drive.
    QByteArray bytes = TestFiles::read(roll + '/' + clip);
    bytes[5'000'000] = char(bytes[5'000'000] ^ 1);
    TestFiles::write(roll + '/' + clip, bytes);
    history.noteCheck(
        MHLVerifier().verify(roll, false, MHLCreator()).forHistory(*volumes.volumeFor(driveB.path())));
    EXPECT_EQ(history.record(first.id)->notSafeReason()->en, "only 1 of 2 copies verified");

    // More is shot, and only one drive is there for the copy. The card keeps its folder.
    driveB.eject();
    shoot(card, "A001C002_260301AB", 2'000'000);
    EXPECT_FALSE(plan(card, {&driveA}).unchangedSafeRecord());
    const CardRecord second = offload(card, {&driveA});
    EXPECT_EQ(second.id, first.id);
    EXPECT_EQ(whyNotSafe(second), "only 1 of 2 copies verified");
    EXPECT_EQ(second.copies[0].rollPath, first.copies[0].rollPath);
}

TEST_F(CardJourney, GoesOnAfterAnInterruption) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"}), other({.name = "A001b"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    shoot(card, "A001C001_260301AB", 1'000'000);
    shoot(card, "A001C002_260301AB", 20'000'000);

    const CardRecord stopped = offload(card, {&driveA, &driveB}, "XDROOT/Clip/A001C002_260301AB.MXF");
    EXPECT_EQ(stopped.status, CardStatus::partial);

    // Meanwhile another card comes, whose clips bear the same names.
    shoot(other, "A001C001_260301AB", 3'000'000);
    const CardRecord second = offload(other, {&driveA, &driveB});
    EXPECT_EQ(second.rollFolder->last(), "A001_2");

    card.eject();
    card.connect();
    const CardPlan again = plan(card, {&driveA, &driveB});
    ASSERT_TRUE(again.resumed);
    EXPECT_GT(again.resumed->matchedFiles, 0);
    EXPECT_EQ(again.rollComponents, stopped.rollFolder);
    const CardRecord finished = offload(card, {&driveA, &driveB});
    EXPECT_EQ(finished.id, stopped.id);
    EXPECT_EQ(whyNotSafe(finished), "");
    EXPECT_EQ(MHLVerifier().verify(finished.copies[0].rollPath, false, MHLCreator()).ok.size(), 4);
}

}  // namespace
