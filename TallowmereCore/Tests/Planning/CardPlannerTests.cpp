/*
 * Plans the copy of a card and checks the outcome: camera, roll, day, folders, issues and whether
 * the copy may start by itself. The fixture holds a card, two drives, a history and a project, and
 * planning changes the project, so cameras and day numbers learned in one call count in the next.
 * A test typically writes files to the card, plans, leaves traces with remember() in the history
 * and with copy() on a drive, and plans again. Two tests near the end set a time limit and use
 * drives that hang.
 */
#include "Planning/CardPlanner.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Cards/MediaTypes.h"
#include "Hashing/Hashing.h"
#include "History/FileDates.h"
#include "Kit/CameraFiles.h"
#include "Kit/Cameras.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Projects/ProjectStore.h"
#include "Scan/FileScanner.h"
#include "Support/ISO8601.h"

namespace {

QStringList codes(const QList<Issue>& issues) {
    QStringList codes;
    for (const Issue& issue : issues) codes << issue.code;
    return codes;
}

class CardPlannerTest : public testing::Test {
protected:
    TemporaryFolder support, card, driveA, driveB;
    History history{support.path("history.json")};
    Project project{"Film"};
    PlanOverrides overrides;
    QList<ScannedFile> begun;  // as the jobs of stopped copies have listed them
    VolumeInfo volume{.name = "Untitled", .uuid = "CARD-1"};
    // Noon on 2 March, one day after the day that the plans below take from the clips, so a day
    // taken from the clock would show up as wrong.
    FixedClock clock{*ISO8601::parse("2026-03-02T12:00:00Z")};

    // With this template the folder is just the roll, such as A001, which keeps the expected paths
    // short. A test that needs the default folders sets the templates back.
    CardPlannerTest() { project.templates.video = "{roll}"; }

    void shoot(const QString& clip, const QString& serial = "1") {
        CameraFiles::makeSonyClip(card.path(), clip, {.serial = serial});
    }

    // A card whose files name no camera.
    void make(const QStringList& names) {
        for (const QString& name : names) TestFiles::write(card.path(name), CameraFiles::movie());
    }

    // Scans the card again and hands over the overrides as they are now, so a test can change
    // files or overrides and call it once more. filesOfJobs answers with begun, whichever record
    // is asked for.
    CardPlan plan() {
        CardPlanner planner(clock);
        planner.filesOfJobs = [this](const CardRecord&) { return begun; };
        return planner.plan(card.path(), volume, FileScanner().scan(card.path()), project, history,
                            {driveA.path(), driveB.path()}, overrides);
    }

    // As the copy leaves it.
    CardRecord remember(const CardPlan& plan, bool isFinished) {
        CardRecord record{.projectID = project.id,
                          .cardVolumeUUID = plan.cardVolumeUUID,
                          .fingerprint = plan.fingerprint,
                          .letter = plan.letter,
                          .cameraName = plan.cameraName,
                          .roll = plan.roll,
                          .day = plan.day,
                          .status = isFinished ? CardStatus::verified : CardStatus::partial,
                          .rollFolder = plan.rollComponents};
        const QString dates = FileDates::pack(FileDates::of(plan.scan));
        if (isFinished) {
            record.files = plan.scan.sizes();
            record.fileDates = dates;
            record.secondReadDone = true;
            // Two copies on two different devices. The hashes below are taken from the card as it
            // is now, so that a later plan can tell this card from another one with the same
            // names.
            for (const char* drive : {"A", "B"})
                record.copies << VerifiedCopy{
                    .volumeUUID = drive, .physicalIdentity = drive, .pathInVolume = plan.rollPath()};
            for (const ScannedFile& file : plan.scan.files)
                record.fileHashes[file.relativePath] =
                    Hashing::hash(TestFiles::read(card.path(file.relativePath)), HashAlgorithm::xxh64);
        } else {
            // A stopped copy is remembered by what it set out to copy, without hashes. begun grows
            // with every such call, as files of earlier attempts may still lie on a drive.
            record.startedFiles = plan.scan.sizes();
            record.startedDates = dates;
            begun << plan.scan.files;
        }
        history.upsert(record);
        return record;
    }

    // Writes the first files of the scan, in its order; count must not exceed their number. The
    // date is set after writing, which gives a file the present time, because the files of an
    // interrupted copy are recognized by date as well.
    static void copy(const CardPlan& plan, const QString& folder, qsizetype count) {
        for (const ScannedFile& file : plan.scan.files.first(count)) {
            TestFiles::write(folder + '/' + file.relativePath,
                             TestFiles::read(plan.card.root + '/' + file.relativePath));
            TestFiles::setModified(folder + '/' + file.relativePath, file.modificationDate);
        }
    }
};

TEST_F(CardPlannerTest, PlansANewCard) {
    project.templates = FolderTemplates();
    // "{dit}" has no value here and is left out, so just one extra folder is expected.
    project.templates.extra = {"{cam}/{type}", "{dit}"};
    project.settings.language = ReportLanguage::en;
    project.targets.fps = "50";
    shoot("C001C001_260301AB");
    const CardPlan plan = this->plan();
    EXPECT_EQ(plan.day, "2026-03-01");
    EXPECT_EQ(plan.rollPath(), "Film/DT01_2026-03-01/C-Cam_FX6/C001");
    EXPECT_EQ(plan.reportComponents.join('/'), "Film/DT01_2026-03-01/Z_Copy_Report");
    EXPECT_EQ(plan.extraFolders, (QList<QList<QString>>{{"C", "Video"}}));
    EXPECT_EQ(plan.cardName, "Untitled");
    EXPECT_EQ(codes(plan.issues), QStringList{"target-fps"});
    EXPECT_TRUE(plan.autoStart);
    ASSERT_EQ(project.cameras.size(), 1);
    EXPECT_EQ(project.cameras[0].serial, "1");
    EXPECT_EQ(project.dayNumbers, (QMap<QString, qint64>{{"2026-03-01", 1}}));
}

// What the cards of all families lead to when nothing else is known.
TEST_F(CardPlannerTest, NamesEveryKindOfCard) {
    struct Case {
        QStringList files;
        const char* camera;
        const char* roll;
        qsizetype learned;
    };
    // Letter A is taken by another model, so the GoPro clip, which names no letter, becomes B. The
    // .braw file names A itself and keeps it, as a second entry. Sound, photos and unknown files
    // get T, F and X and add no camera to the project.
    const Case cases[] = {
        {{"a.wav"}, "Ton", "T001", 0},
        {{"DCIM/a.jpg"}, "Foto", "F001", 0},
        {{"a.xyz"}, "Unbekannt", "X001", 0},
        {{"GX01.mp4"}, "B-Cam", "B001", 1},                 // the first free letter
        {{"CONTENTS/CLIPS001/a.mp4"}, "X-Cam", "X001", 0},  // a camera without a name
        {{"A001_08121708_C001.braw"}, "A-Cam", "A001", 1},
    };
    for (const Case& test : cases) {
        const TemporaryFolder card;
        for (const QString& file : test.files) TestFiles::write(card.path(file), CameraFiles::movie());
        // A copy, so that a camera learned in one row does not take a letter from the next.
        Project project = this->project;
        project.cameras = {{.letter = "A", .model = "other"}};
        const CardPlan plan = CardPlanner(clock).plan(
            card.path(), std::nullopt, FileScanner().scan(card.path()), project, history, {}, {});
        EXPECT_EQ(plan.cameraName, test.camera);
        EXPECT_EQ(plan.roll, test.roll);
        EXPECT_EQ(project.cameras.size(), 1 + test.learned) << test.camera;
        EXPECT_EQ(codes(plan.issues).contains("unknown-camera"), plan.letter == "X");
    }
}

TEST_F(CardPlannerTest, PlanningAgainChangesNothing) {
    make({"A001_08121708_C001.braw"});  // names no serial and no model
    plan();
    plan();
    EXPECT_EQ(project.cameras.size(), 1);

    // Two cameras with one letter: the second is told apart by its serial, once.
    project.cameras = {{.letter = "A", .name = "A-Cam", .serial = "other"}};
    shoot("A001C001_260301AB", "123");
    // A-Cam belongs to the serial "other", so this camera's serial is appended. The second plan
    // finds A-Cam_123 in the project and must neither append it twice nor add a third camera.
    EXPECT_EQ(plan().cameraName, "A-Cam_123");
    const CardPlan again = plan();
    EXPECT_EQ(again.cameraName, "A-Cam_123");
    EXPECT_TRUE(codes(again.issues).contains("duplicate-letter"));
    EXPECT_EQ(project.cameras.size(), 2);
}

TEST_F(CardPlannerTest, RecognizesCamerasThatWereEnteredByHand) {
    const CameraEntry a{.letter = "A", .name = "Hero", .model = "FX6"},
        b{.letter = "B", .name = "Crane", .model = "FX6"};
    struct Case {
        QList<CameraEntry> entered;
        const char* clip;
        const char* name;
        int recognized;  // of the cameras, or none
    };
    // C0001 gives no letter: with a single FX6 in the project that one is meant, with two of them
    // a new camera gets the next letter, C. A different model rules an entry out even when the
    // letter is the same, and an entry without a model is recognized by its letter.
    const Case cases[] = {
        {{a, b}, "B001C001_260301AB", "Crane", 1},
        {{a}, "C0001", "Hero", 0},
        {{a, b}, "C0001", "C-Cam", -1},           // it can be either
        {{a}, "B001C001_260301AB", "B-Cam", -1},  // a second one
        {{{.letter = "A", .name = "Hero", .model = "Venice"}}, "A001C001_260301AB", "A-Cam", -1},
        {{{.letter = "A", .name = "Hero"}}, "A001C001_260301AB", "Hero", 0},
    };
    history.setCameraName("In another project", "7", std::nullopt);
    for (const Case& test : cases) {
        const TemporaryFolder card;
        CameraFiles::makeSonyClip(card.path(), test.clip, {.serial = "5"});
        project.cameras = test.entered;
        const Project before = project;
        const auto plan = [&] {
            return CardPlanner(clock).plan(card.path(), std::nullopt, FileScanner().scan(card.path()),
                                           project, history, {}, {});
        };
        EXPECT_EQ(plan().cameraName, test.name);
        EXPECT_EQ(plan().cameraName, test.name);
        const bool isNew = test.recognized < 0;
        ASSERT_EQ(project.cameras.size(), test.entered.size() + isNew) << test.name;
        const CameraEntry& camera = isNew ? project.cameras.last() : project.cameras[test.recognized];
        EXPECT_EQ(camera.serial, "5");
        EXPECT_EQ(camera.model, "FX6");

        // The name was changed meanwhile.
        Project stored = before;
        // before and project are the states around the planning; stored is what was changed in
        // between. carryOver() has to bring over serial, model and new cameras without undoing the
        // new name, and the second round must not add anything twice. The name is then set back,
        // so that the rest can be compared.
        stored.cameras[0].name = "Renamed";
        for (int i = 0; i < 2; ++i) CardPlanner::carryOver(before, project, stored);
        EXPECT_EQ(stored.cameras[0].name, "Renamed");
        stored.cameras[0].name = project.cameras[0].name;
        EXPECT_EQ(stored.cameras, project.cameras);
    }

    // The project's own name counts; a camera that is new here brings its name along.
    project.cameras = {a};
    shoot("A001C001_260301AB", "7");
    EXPECT_EQ(plan().cameraName, "Hero");
    project.cameras.clear();
    EXPECT_EQ(plan().cameraName, "In another project");
}

TEST_F(CardPlannerTest, FollowsTheUser) {
    make({"CONTENTS/CLIPS001/a.mp4"});
    // The letter comes out in upper case, and the slash in the roll becomes a hyphen, since it
    // would otherwise open a subfolder. The chosen number is kept in dayOverrides for the chosen
    // day.
    overrides = {.cameraName = "Drohne", .letter = "b", .roll = "R/7", .dayNumber = 7, .day = "2026-02-28"};
    const CardPlan plan = this->plan();
    EXPECT_EQ(plan.letter, "B");
    EXPECT_FALSE(plan.unknownCamera);
    EXPECT_EQ(plan.cameraName, "Drohne");
    EXPECT_EQ(plan.dayNumber, 7);
    EXPECT_EQ(plan.rollPath(), "R-7");
    EXPECT_EQ(project.dayOverrides, (QMap<QString, qint64>{{"2026-02-28", 7}}));
    EXPECT_EQ(project.cameras[0].letter, "B");

    overrides.roll = "...";  // nothing that a folder could be called
    // B010 is in the history and B011 is reserved, so the next roll is B012. C099 is of another
    // letter, and Bxyz has no number to count on from.
    history.upsert({.projectID = project.id, .roll = "B010"});
    overrides.reservedRolls = {"B011", "C099", "Bxyz"};
    EXPECT_EQ(this->plan().rollPath(), "B012");
    overrides.folderName = " Mein/Ordner ";
    EXPECT_EQ(this->plan().rollPath(), "Mein-Ordner");
}

TEST_F(CardPlannerTest, AKnownCardKeepsWhatItHad) {
    shoot("A001C001_260301AB");
    CardRecord record = remember(plan(), true);
    // These values differ from what the card itself would lead to, so the plan can have them from
    // the record alone.
    record.day = "2026-02-01";
    record.roll = "A009";
    record.cameraName = "Steadicam";
    record.copies = {{.pathInVolume = "Old/A009"}};
    history.upsert(record);
    const CardPlan known = plan();
    EXPECT_EQ(known.day, "2026-02-01");
    EXPECT_EQ(known.cameraName, "Steadicam");
    EXPECT_EQ(known.rollPath(), "Old/A009");
    EXPECT_EQ(known.previous->id, record.id);

    // Its report lies beside it, whatever the project is called by now.
    record.copies = {{.pathInVolume = "Film/DT01_2026-02-01/A-Cam_FX6/A009"}};
    history.upsert(record);
    project.name = "Winter";
    EXPECT_EQ(plan().reportComponents.mid(0, 2), QList<QString>({"Film", "DT01_2026-02-01"}));

    // Nor does another template move it.
    record.copies[0].rollPath = "/media/SSD/" + *record.copies[0].pathInVolume;
    // The copy's full path ends in its path on the volume, so what comes before that, /media/SSD,
    // is the drive. The first report lies elsewhere and does not count; the second is on that
    // drive, and its folder, without the drive, is the result.
    record.reportFiles = {"/home/anna/Berichte/A009.html",
                          "/media/SSD/Film/DT01_2026-02-01/Berichte/A009.pdf"};
    history.upsert(record);
    project.templates.reports = "Papers";
    EXPECT_EQ(plan().reportComponents.join('/'), "Film/DT01_2026-02-01/Berichte");
    record.reportFiles.clear();

    // A path to the drive's root, or out of it, is none.
    record.copies = {{.pathInVolume = "/"}};
    record.rollFolder = QList<QString>{"..", "A"};
    history.upsert(record);
    EXPECT_EQ(plan().rollPath(), "A009");

    copy(known, driveA.path("A009"), 1);
    // A fresh copy lets go of the former record but keeps its day and roll. One of the card's
    // files already lies in A009, so the new folder is A009_2 and the copy does not start by
    // itself.
    overrides.freshCopy = true;
    const CardPlan fresh = plan();
    EXPECT_FALSE(fresh.previous);
    EXPECT_EQ(fresh.day, "2026-02-01");
    EXPECT_EQ(fresh.rollPath(), "A009_2");
    EXPECT_TRUE(codes(fresh.issues).contains("roll-partial"));
    EXPECT_FALSE(fresh.autoStart);
}

// Nothing else may come that day, and the next one must not have the same number.
TEST_F(CardPlannerTest, ACardThatGoesOnHandsOutTheNumberOfTheDay) {
    shoot("A001C001_260301AB");
    remember(plan(), true);
    plan();
    // Planning on 2 March must not give that day a number while the card has nothing from it.
    EXPECT_EQ(project.dayNumbers.keys(), QStringList{"2026-03-01"}) << "a day off";
    // The clip of the next day joins a known card: the card stays with day 1, and yet 2 March is
    // given number 2 at once.
    CameraFiles::makeSonyClip(card.path(), "A001C002_260302AB", {.created = "2026-03-02T12:00:00+01:00"});
    const CardPlan next = plan();
    ASSERT_TRUE(next.previous);
    EXPECT_EQ(next.dayNumber, 1);
    EXPECT_EQ(project.dayNumbers, (QMap<QString, qint64>{{"2026-03-01", 1}, {"2026-03-02", 2}}));
}

TEST_F(CardPlannerTest, AsksWhenAPartOfTheCardIsThere) {
    shoot("A001C001_260301AB");
    copy(plan(), driveB.path("A001"), 1);
    CardPlan plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001_2");
    EXPECT_EQ(plan.existingRoll, (ExistingRollFolder{"A001", {driveB.path().section('/', -1)}, 1, 2}));
    EXPECT_EQ(codes(plan.issues), QStringList{"roll-partial"});
    EXPECT_FALSE(plan.autoStart);

    // The drives stay as they are, and just the answer changes: addMissing goes into A001 and may
    // start, with a note; newFolder takes A001_2 and leaves no issue.
    overrides.existingFolder = ExistingFolderChoice::addMissing;
    plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001");
    EXPECT_EQ(codes(plan.issues), QStringList{"roll-add-missing"});
    EXPECT_TRUE(plan.existingRoll);
    EXPECT_TRUE(plan.autoStart);

    overrides.existingFolder = ExistingFolderChoice::newFolder;
    plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001_2");
    EXPECT_TRUE(plan.issues.isEmpty());
}

TEST_F(CardPlannerTest, MixesNoCards) {
    shoot("A001C001_260301AB");
    // Small system files and a leftover .tmpart do not make a folder taken; other.mov below does.
    TestFiles::write(driveA.path("A001/.DS_Store"), "x");
    TestFiles::write(driveA.path("A001/._a"), "x");
    TestFiles::write(driveA.path("A001/.a.1.tmpart"), "x");
    EXPECT_EQ(plan().rollPath(), "A001");
    TestFiles::write(driveA.path("A001/other.mov"), "x");
    EXPECT_EQ(plan().rollPath(), "A001_2");
    // A name has to be free on both drives and among the reserved ones. A001 is taken on one
    // drive, A001_2 on the other, and a001_3 is reserved, whatever its case. That leaves A001_4.
    TestFiles::write(driveB.path("A001_2/other.mov"), "x");
    overrides.reservedFolders = {{"a001_3", "other"}};  // of a card that waits
    const CardPlan plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001_4");
    EXPECT_FALSE(plan.existingRoll);
    ASSERT_EQ(codes(plan.issues), QStringList{"roll-exists"});
    EXPECT_TRUE(plan.issues[0].requiresAck);
}

TEST_F(CardPlannerTest, GoesOnWithAnInterruptedCopy) {
    shoot("A001C001_260301AB");
    const CardPlan first = plan();
    CardRecord record = remember(first, false);
    // The reservation bears this card's own fingerprint, so it does not block the folder.
    overrides.reservedFolders = {{"A001", first.fingerprint}};  // it was pulled out a moment ago
    copy(first, driveA.path("A001"), 1);
    // Neither this list nor the extra file speaks against the folder, because the record names
    // A001 as its own.
    TestFiles::write(driveA.path("A001/ascmhl/list.mhl"), "x");
    TestFiles::write(driveA.path("A001/more.txt"), "x");
    CardPlan plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001");
    EXPECT_EQ(plan.resumed, (ResumedCopy{"A001", 1, 2}));
    EXPECT_EQ(codes(plan.issues), QStringList{"copy-resumed"});
    EXPECT_TRUE(plan.autoStart);

    // Without a folder of its own, nothing else may lie there.
    record.rollFolder.reset();
    history.upsert(record);
    overrides.reservedFolders.reset();
    EXPECT_EQ(this->plan().rollPath(), "A001_2");
    // The list in ascmhl stays behind and is no obstacle; more.txt was what kept the folder from
    // being used.
    QFile::remove(driveA.path("A001/more.txt"));
    EXPECT_EQ(this->plan().rollPath(), "A001");

    // A file of another size belongs to something else.
    record.rollFolder = QList<QString>{"A001"};
    history.upsert(record);
    // One byte in place of the card's clip. This mismatch on driveB rules out A001 altogether,
    // although driveA still holds a matching file, so the copy begins in a new folder with no file
    // matched.
    TestFiles::write(driveB.path("A001/XDROOT/Clip/A001C001_260301AB.MXF"), "x");
    plan = this->plan();
    EXPECT_EQ(plan.rollPath(), "A001_2");
    EXPECT_EQ(codes(plan.issues), (QStringList{"roll-exists", "copy-resumed"}));
    EXPECT_EQ(plan.resumed->matchedFiles, 0);
}

// It ended before the first clip was copied, and the camera has written its small files again since.
TEST_F(CardPlannerTest, KnowsTheSmallFilesOfAnInterruptedCopy) {
    Camera camera(Camera::Model::fx6);
    camera.shoot(card.path());
    const CardPlan first = plan();
    remember(first, false);
    copy(first, driveA.path("A001"), first.scan.files.size());
    for (const ScannedFile& file : first.scan.files)
        if (MediaTypes::isFootage(file.relativePath)) QFile::remove(driveA.path("A001/" + file.relativePath));
    camera.shoot(card.path());
    EXPECT_EQ(plan().rollPath(), "A001");
    EXPECT_EQ(codes(plan().issues), QStringList{"copy-resumed"});

    // The next copy was stopped before it had replaced the index.
    const ScanResult next = plan().scan;
    // Puts the list of a second copy in place of the first one's, while the drive still has the
    // index from the first. That index can now be found just in begun, which holds the files of
    // both attempts.
    history.modify(plan().recordID, [&](CardRecord& record) {
        record.startedFiles = next.sizes();
        record.startedDates = FileDates::pack(FileDates::of(next));
    });
    begun << next.files;
    camera.shoot(card.path());
    EXPECT_EQ(plan().rollPath(), "A001");

    // Another card's index has another date.
    TestFiles::setModified(driveA.path("A001/XDROOT/MEDIAPRO.XML"), clock.now());
    EXPECT_EQ(plan().rollPath(), "A001_2");
}

// The copy was stopped at once, and another card of the same roll number came meanwhile.
TEST_F(CardPlannerTest, LeavesItsOldFolderToAnotherCard) {
    shoot("A001C001_260301AB");
    TestFiles::write(card.path("XDROOT/CUEUP.XML"), "the same on all cards");
    const CardPlan first = plan();
    remember(first, false);
    EXPECT_EQ(plan().rollPath(), "A001");
    // Nothing of this card lies in the folder yet, so a reservation for another fingerprint is
    // enough to make it give way.
    overrides.reservedFolders = {{"A001", "other"}};
    EXPECT_EQ(plan().rollPath(), "A001_2");

    TestFiles::write(driveA.path("A001/XDROOT/CUEUP.XML"), "the same on all cards");
    TestFiles::write(driveA.path("A001/XDROOT/Clip/A001C001_260301CD.MXF"), "x");
    EXPECT_EQ(plan().rollPath(), "A001_2");

    // What is there is its own: the other card has to make way when it is planned for this drive.
    QFile::remove(driveA.path("A001/XDROOT/Clip/A001C001_260301CD.MXF"));
    EXPECT_EQ(plan().rollPath(), "A001_2");  // a small file does not tell
    // Two of the card's three files, so at least one belongs to the clip. That shows the folder to
    // be its own, even against the reservation, which still stands.
    copy(first, driveB.path("A001"), 2);
    EXPECT_EQ(plan().rollPath(), "A001");
}

// Whatever the camera does with its own small files.
TEST_F(CardPlannerTest, KnowsTheCardsOfAllCamerasAgain) {
    for (const Camera::Model model : Camera::all()) {
        Camera camera(model);
        SCOPED_TRACE(camera.name());
        // The history is shared by all rounds, so each camera's card needs an identity of its own.
        volume.uuid = QString::fromLatin1(camera.name());
        camera.format(card.path());
        const QStringList clips = camera.shoot(card.path(), 3);
        CardPlan before = plan();
        const CardRecord record = remember(before, true);
        copy(before, driveA.path(before.rollPath()), before.scan.files.size());
        const auto expectKnown = [&](bool isUnchanged) {
            const CardPlan now = plan();
            // Inside a lambda ASSERT_TRUE leaves just the lambda; the test itself goes on with the
            // next step.
            ASSERT_TRUE(now.previous);
            EXPECT_EQ(now.recordID, record.id);
            EXPECT_EQ(now.rollPath(), before.rollPath());
            EXPECT_EQ(now.unchangedSafeRecord().has_value(), isUnchanged);
            EXPECT_TRUE(now.autoStart);
            EXPECT_FALSE(codes(now.issues).contains("roll-exists"));
        };
        expectKnown(true);
        camera.insert(card.path());
        expectKnown(true);
        // A clip that is gone leaves nothing new to copy, so the card still counts as unchanged.
        camera.erase(card.path(), clips.first());
        expectKnown(true);
        // Keeps the true dates, which are put back before the next shooting. A shift of nine hours
        // that is the same for all files must not make the card a new one.
        const ScanResult shot = FileScanner().scan(card.path());
        for (const ScannedFile& file : shot.files)  // the computer has travelled
            TestFiles::setModified(card.path(file.relativePath),
                                   file.modificationDate + std::chrono::hours(9));
        expectKnown(true);
        for (const ScannedFile& file : shot.files)
            TestFiles::setModified(card.path(file.relativePath), file.modificationDate);
        camera.shoot(card.path());
        expectKnown(false);

        // Makes the camera give out the same clip names again, which the ASSERT_EQ below confirms.
        // The volume's uuid is the same too, so neither can tell the cards apart, and still a new
        // roll has to come out.
        camera.renumber();
        camera.format(card.path());
        ASSERT_EQ(camera.shoot(card.path(), 3), clips);
        const CardPlan again = plan();
        EXPECT_FALSE(again.previous);
        EXPECT_NE(again.roll, before.roll);
        EXPECT_NE(again.rollPath(), before.rollPath());
        EXPECT_TRUE(again.autoStart);
        EXPECT_FALSE(codes(again.issues).contains("roll-exists"));

        // Nobody can tell whose clips they are.
        CardRecord unknown = record;
        // Without hashes the contents cannot be compared, and equal names do not suffice to take
        // the card for the known one.
        unknown.fileHashes.clear();
        history.upsert(unknown);
        EXPECT_FALSE(plan().previous);
        QDir(driveA.path(before.rollPath())).removeRecursively();
    }
}

// A known card comes to a drive where another one has its folder's name.
TEST_F(CardPlannerTest, MixesNoKnownCardWithAnotherOne) {
    // The folder is then named after the type alone, so two photo cards are bound to meet in it.
    project.templates.photo = "{type}";
    Camera camera(Camera::Model::photo), other(Camera::Model::photo, {.number = 2});
    camera.shoot(card.path(), 2);
    const CardPlan first = plan();
    remember(first, true);
    copy(first, driveA.path(first.rollPath()), 1);
    EXPECT_EQ(plan().rollPath(), first.rollPath());

    other.shoot(driveB.path(first.rollPath()), 2);  // the same names and sizes
    const CardPlan plan = this->plan();
    EXPECT_EQ(plan.rollPath(), first.rollPath() + "_2");
    EXPECT_TRUE(codes(plan.issues).contains("roll-exists"));
}

TEST_F(CardPlannerTest, ComparesNoLongerThanItMay) {
    NEEDS_DISKS();
    TestDrive reader({.name = "READER", .faulty = true});
    Camera camera(Camera::Model::fx3, {.playable = true});
    const QStringList clips = camera.shoot(reader.path(), 1);
    const auto plan = [&](const std::shared_ptr<CancelToken>& cancel = nullptr) {
        return CardPlanner(clock, std::chrono::seconds(1), cancel)
            .plan(reader.path(), volume, FileScanner().scan(reader.path()), project, history, {});
    };
    const CardPlan first = plan();
    CardRecord record{.projectID = project.id,
                      .cardVolumeUUID = volume.uuid,
                      .roll = first.roll,
                      .files = first.scan.sizes()};
    record.fileHashes[clips[0]] = Hashing::hash(TestFiles::read(reader.path(clips[0])), HashAlgorithm::xxh64);
    history.upsert(record);
    EXPECT_TRUE(plan().previous);
    const auto cancel = std::make_shared<CancelToken>();
    cancel->cancel();
    // A cancelled plan has to throw rather than come back with a card that seems unknown.
    EXPECT_THROW(plan(cancel), TMError);

    const QByteArray clip = TestFiles::read(reader.path(clips[0]));
    // The clip has just been read, so without taking the drive out its bytes could come from the
    // system's cache and the fault would not be met.
    reader.eject();
    reader.connect();
    // The hang is tied to 16 bytes from the middle of the clip, so it strikes while the contents
    // are compared. When the second is over, the card is planned as one that is not known.
    reader.faults().strike(Fault::Hang, Transfer::Read, clip.mid(clip.size() / 2, 16));
    EXPECT_FALSE(plan().previous);
    reader.faults().heal();
}

TEST_F(CardPlannerTest, DoesNotWaitForSilentDevices) {
    NEEDS_DISKS();
    TestDrive reader({.name = "READER", .faulty = true}), stuck({.name = "STUCK", .faulty = true});
    const QByteArray large = TestFiles::content(4'000'000);
    // The second serial is long so that its text marks one clip: the fault below hangs when these
    // bytes are read.
    for (const char* serial : {"1", "2222222222222222", "3"})
        CameraFiles::makeSonyClip(reader.path(), u"A00%1C001_260301AB"_s.arg(serial[0]), {.serial = serial},
                                  large);
    TestFiles::write(stuck.path("A001/other.mov"), "x");
    const ScanResult scan = FileScanner().scan(reader.path());
    // Connected anew, so that the planner has to read from the devices themselves. The scan was
    // made before, while both still answered.
    for (TestDrive* drive : {&reader, &stuck}) {
        drive->eject();
        drive->connect();
    }
    reader.faults().strike(Fault::Hang, Transfer::Read, "2222222222222222");
    stuck.faults().strike(Fault::Hang, Transfer::Read);

    TestFiles::write(driveA.path("A001/other.mov"), "x");
    // The silent drive comes first in the list, so the planner has to get past it to learn from
    // driveA that A001 is taken.
    const CardPlan plan =
        CardPlanner(clock, std::chrono::seconds(1))
            .plan(reader.path(), volume, scan, project, history, {stuck.path(), driveA.path()});
    ASSERT_EQ(plan.card.clips.size(), 3);
    EXPECT_TRUE(plan.card.clips[0].meta);
    EXPECT_FALSE(plan.card.clips[1].meta);
    EXPECT_FALSE(plan.card.clips[2].meta);  // it could be read, but nobody asks again
    EXPECT_EQ(plan.rollPath(), "A001_2");   // what the other drive says still counts
    reader.faults().heal();
    stuck.faults().heal();
}

TEST_F(CardPlannerTest, StoresOnlyWhatItChanged) {
    ProjectStore store(support.path("projects.json"));
    store.add(project, true);
    shoot("A001C001_260301AB");
    // carryOver() compares with this state, so it has to be taken before plan() changes the
    // project.
    const Project before = project;
    overrides.dayNumber = 4;
    plan();
    store.mutate(project.id, [](Project& stored) { stored.name = "Renamed meanwhile"; });
    // Runs twice, as what was already carried over must not be entered again. The name given in
    // between stays, because planning did not change it.
    for (int i = 0; i < 2; ++i)
        store.mutate(project.id, [&](Project& stored) { CardPlanner::carryOver(before, project, stored); });
    const Project stored = *store.project(project.id);
    EXPECT_EQ(stored.name, "Renamed meanwhile");
    EXPECT_EQ(stored.cameras, project.cameras);
    EXPECT_EQ(stored.dayOverrides, (QMap<QString, qint64>{{"2026-03-01", 4}}));
}

}  // namespace
