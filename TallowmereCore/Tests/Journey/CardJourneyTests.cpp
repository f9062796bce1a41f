#include <gtest/gtest.h>

#include "DayClosing.h"
#include "Engine/CopyEngine.h"
#include "Engine/JobStore.h"
#include "History/FootageIndex.h"
#include "History/History.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "MHL/MHLJob.h"
#include "MHL/MHLVerifier.h"
#include "Preflight/Preflight.h"
#include "Projects/FolderTemplate.h"
#include "Projects/Project.h"
#include "Scan/FileScanner.h"
#include "Scan/Fingerprint.h"
#include "Volumes/SystemVolumeProvider.h"

// The road of a card through the whole core, on real file systems: from the camera's card over two drives to
// "safe to format", and back to "not safe" as soon as something new is on the card.
namespace {

struct Mains : PowerSource {
    bool isOnBattery() const override { return false; }
};

class CardJourney : public testing::Test {
protected:
    const Project project{"Was nun?"};
    SystemVolumeProvider volumes;
    History history{TestFolder::unused("support") + "/history.json"};
    JobState lastJob;

    // One offload as the application does it.
    CardRecord offload(const TestDrive& card, const QList<const TestDrive*>& drives) {
        const VolumeInfo cardVolume = *volumes.volumeFor(card.path());
        const ScanResult scan = FileScanner().scan(card.path());
        EXPECT_TRUE(scan.unreadable.isEmpty());
        const QString roll = FolderTemplate::sanitize(project.name) + "/A001";

        QList<PreflightDestination> places;
        QList<DestinationState> destinations;
        for (const TestDrive* drive : drives) {
            const VolumeInfo volume = *volumes.volumeFor(drive->path());
            places << PreflightDestination{drive->path(roll), volume};
            destinations << DestinationState::on(volume, drive->path(roll));
        }
        PreflightOptions asDrives;  // the images of this test stand for real drives
        asDrives.treatDiskImagesAsSeparateDevices = true;
        const auto preflight =
            Preflight(std::make_shared<Mains>()).run(card.path(), cardVolume, scan, places, asDrives);
        for (const Issue& issue : preflight.issues)
            EXPECT_NE(issue.severity, Severity::error) << issue.code.toStdString();

        CardRecord record =
            history.previousRecord(project.id, cardVolume.uuid, scan)
                .value_or(CardRecord{.projectID = project.id,
                                     .cardVolumeUUID = cardVolume.uuid,
                                     .cardName = cardVolume.name,
                                     .fingerprint = Fingerprint::compute(scan, cardVolume.uuid),
                                     .kind = CardKind::video,
                                     .family = CardFamily::sonyXDCAM,
                                     .letter = "A",
                                     .cameraName = "A-Cam",
                                     .roll = "A001",
                                     .day = "2026-12-31",
                                     .dayNumber = 1});
        record.status = CardStatus::copying;
        history.upsertKeepingUserEdits(record);

        JobState job(card.path(), cardVolume.uuid, scan, {HashAlgorithm::xxh64}, CopyMode::simultaneous,
                     destinations);
        CopyOptions options;
        options.secondSourceRead = true;
        CopyEngine(options, std::make_shared<CancelToken>()).run(job);
        EXPECT_EQ(job.phase, JobPhase::done);
        for (const Issue& issue : job.issues) ADD_FAILURE() << issue.message.en.toStdString();

        const auto lists = MHLJob::write(job, MHLCreator(), SystemClock());
        record.copies.clear();
        for (const DestinationState& destination : job.destinations) {
            EXPECT_FALSE(lists.destinations[destination.rootPath].error);
            if (!destination.allVerified()) continue;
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
        record.issues = job.issues;
        record.secondReadDone = job.secondReadDone;
        record.status = job.isCompleteSuccess() ? CardStatus::verified : CardStatus::partial;
        history.upsertKeepingUserEdits(record);
        lastJob = job;
        return *history.record(record.id);
    }
};

TEST_F(CardJourney, FromTheCameraToSafeAndBack) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    TestFiles::make(card.path(), {{"XDROOT/Clip/A001C001_261231AB.MXF", 9'000'001},
                                  {"XDROOT/Clip/A001C001_261231ABM01.XML", 1000},
                                  {"XDROOT/Clip/Ünïcode.MXF", 0},
                                  {"XDROOT/Sub/"}});
    const auto onCard = TestFiles::listing(card.path());

    const CardRecord first = offload(card, {&driveA, &driveB});
    EXPECT_TRUE(first.safeToFormat()) << first.notSafeReason().value_or(LText()).en.toStdString();
    EXPECT_EQ(TestFiles::listing(card.path()), onCard);  // nothing was written to the card

    closeTheDay(project, first, lastJob);

    const QString roll = driveB.path("Was nun-/A001");
    const QString clip = "XDROOT/Clip/A001C001_261231AB.MXF";
    EXPECT_EQ(TestFiles::read(roll + '/' + clip), TestFiles::read(card.path(clip)));
    EXPECT_EQ(MHLVerifier().verify(roll, false, MHLCreator()).ok.size(), 3);
    const auto hits = FootageIndex::search("a001c001 film_b", history.cards(), {}, volumes.mountedVolumes(),
                                           true, 10, true, nullptr);
    ASSERT_EQ(hits.size(), 1);
    EXPECT_EQ(hits[0].places[1].present, true);

    // Years later a byte has changed on one drive.
    QByteArray bytes = TestFiles::read(roll + '/' + clip);
    bytes[5'000'000] = char(bytes[5'000'000] ^ 1);
    TestFiles::write(roll + '/' + clip, bytes);
    EXPECT_EQ(MHLVerifier().verify(roll, false, MHLCreator()).mismatched, QList<QString>{clip});

    // More is shot, and only one drive is there for the copy.
    driveB.eject();
    TestFiles::make(card.path(), {{"XDROOT/Clip/A001C002_261231AB.MXF", 2'000'000}});
    const CardRecord second = offload(card, {&driveA});
    EXPECT_EQ(second.id, first.id);
    EXPECT_EQ(second.notSafeReason()->en, "only 1 of 2 copies verified");
}

}  // namespace
