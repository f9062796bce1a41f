/*
 * Checks that the report of a card can be made again from what is stored, and that it reaches the
 * drives with its copies without touching what is not its own. The fixture writes a first report
 * to two drives and notes it in the history. The tests then change drives, history or renderer and
 * call run or bringUpToDate. Pages are told apart by their bytes: “%PDF old” is the first one,
 * nextPDF what the renderer gives next. Two hooks, onAsk and onRender, let a test step in while a
 * rebuild is at work.
 */
#include "Automation/ReportRebuild.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Automation/CardPapers.h"
#include "Files/AppPaths.h"
#include "Hashing/Hashing.h"
#include "Kit/CameraFiles.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportWriter.h"
#include "Scan/FileScanner.h"
#include "Stills/Stills.h"
#include "Support/IssueCode.h"
#include "Support/JSON.h"

namespace {

// Answers only with the list; a question for a single path gets nothing. The hook runs before the
// list is handed out, so it can still change the list or look at the disk first.
class Volumes : public VolumeProvider {
public:
    QList<VolumeInfo> mountedVolumes() override {
        if (onAsk) onAsk();
        return volumes;
    }
    std::optional<VolumeInfo> volumeFor(const QString&) override { return std::nullopt; }
    std::optional<VolumeInfo> info(const QString&) override { return std::nullopt; }

    QList<VolumeInfo> volumes;
    std::function<void()> onAsk;
};

// A card with a copy on two drives, and its report as the offload has written it.
class ReportRebuildTests : public testing::Test {
protected:
    ReportRebuildTests() {
        // Comes first, so that the local pages written below land in the temporary folder.
        AppPaths::setOverride(support.path());
        const auto copy = [&](const QString& uuid, const QString& drive) {
            TestFiles::write(drives.path(drive) + "/P/A001/C1.mov", "film");
            return VerifiedCopy{.volumeUUID = uuid,
                                .volumeName = drive,
                                .rollPath = drives.path(drive) + "/P/A001",
                                .pathInVolume = "P/A001"};
        };
        JobState job;
        job.files = {{.relativePath = "C1.mov", .size = 4}};
        job.algorithms = {HashAlgorithm::xxh64};
        // Not the hash of “film”: where it turns up in a report, it was taken from the job and not
        // worked out from the file.
        job.sourceHashes["C1.mov"]["xxh64"] = "abc";
        context->jobs->save(job, true);
        project = context->projects->newProject("Film");
        record.projectID = project.id;
        record.jobIDs = {job.id};
        record.day = "2026-12-31";
        record.roll = "A001";
        record.status = CardStatus::verified;
        record.copies = {copy("ONE", "One"), copy("TWO", "Two")};
        record.clipTests = {{.path = "C1.mov"}};
        record.issues = {Issue(Severity::warning, "clip-gap", {"Hinweis", "Notice"}, std::nullopt, true)};
        // The lens stands in this first report and in nothing else that is stored, so a later
        // report can only have it from here.
        const auto report = CardReport::build(
            project, record, job,
            {{.name = "C1", .path = "C1.mov", .lens = "35 mm", .sources = {"avfoundation"}}},
            record.clipTests, {}, {}, std::nullopt, currentDate());
        const WrittenReport written =
            ReportWriter::writeCard(report, {drives.path("One/P"), drives.path("Two/P")},
                                    ReportWriter::dayFolder("Film", record.day), pdf, {});
        // The paths and hashes of the pages as they were written. By them, a rebuild can tell its
        // own page from one that somebody else has put there.
        record.reportFiles = written.files;
        record.reportSHA256 = written.sha256;
        context->history->upsert(record);
    }
    // The override holds for the whole process and would otherwise point later tests to a folder
    // that is gone.
    ~ReportRebuildTests() override { AppPaths::setOverride(std::nullopt); }

    QString local(const QString& ending) const {
        return support.path("Berichte/Film/2026-12-31/A001_Kartenbericht") + ending;
    }

    const TemporaryFolder support, drives;
    const QByteArray pdf = "%PDF old";
    QByteArray nextPDF = "%PDF new";
    std::function<void()> onRender;
    const std::shared_ptr<Volumes> volumes = std::make_shared<Volumes>();
    // Built from the folder and the volumes above, which therefore have to be declared before it.
    // The renderer looks at onRender and nextPDF when it is called, so a test can change them
    // between two rebuilds.
    const ContextPtr context =
        std::make_shared<TallowmereContext>(std::make_shared<ProjectStore>(support.path("projects.json")),
                                            std::make_shared<History>(support.path("history.json")),
                                            std::make_shared<JobStore>(support.path("Jobs")), volumes,
                                            std::make_shared<SystemClock>(), [this](const QString&) {
                                                if (onRender) onRender();
                                                return nextPDF;
                                            });
    Project project;
    // Stays as it was at the start. What a rebuild has changed must be fetched from the history,
    // while this one still gives the old files and hashes to compare with.
    CardRecord record;
};

}  // namespace

TEST_F(ReportRebuildTests, KeepsWhatIsKnownOfTheClips) {
    const QString still = Stills::cardFolder(record, "Film", {record}) + "/C1.jpg";
    TestFiles::write(still, "picture");
    // Goes to the history after the first report was written, so the new report can't take it from
    // the old one.
    context->history->acknowledge(record.id, record.issues.first().id, "Mia", currentDate());
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    // No drive is mounted in this test, so only the local pages are made anew.
    const auto report = fromJSON<CardReport>(parseJSON(TestFiles::read(local(".json"))), DateForm::iso8601);
    ASSERT_EQ(report.clips.size(), 1);
    EXPECT_EQ(report.clips[0].meta.lens, "35 mm");
    EXPECT_EQ(report.clips[0].size, 4u);
    EXPECT_EQ(report.clips[0].hash, "abc");
    EXPECT_TRUE(report.clips[0].test);
    EXPECT_EQ(report.issues.first().acknowledgedBy, "Mia");
    EXPECT_TRUE(TestFiles::read(local(".html")).contains(QByteArray("picture").toBase64()));
}

// Nobody has looked at the clips yet. Which files are clips is told by the folders of the card.
TEST_F(ReportRebuildTests, ReadsWhatTheCameraSaysOfItsClips) {
    const QString copy = record.copies.first().rollPath;
    CameraFiles::makeSonyClip(copy, "A001C001_260301AB", {.serial = "77"});
    // A small version of the same clip in a folder of its own. It must not count as a second clip.
    TestFiles::write(copy + "/XDROOT/Sub/A001C001_260301ABS03.MP4", CameraFiles::movie());
    const ScanResult scan = FileScanner().scan(copy);
    JobState job(copy, std::nullopt, scan, {HashAlgorithm::xxh64}, CopyMode::simultaneous, {});
    // The scan also finds C1.mov, which the fixture has put into the same folder and which is not
    // part of the camera's card.
    job.files.removeIf([](const ScannedFile& file) { return !file.relativePath.startsWith("XDROOT"); });
    context->jobs->save(job, true);
    context->history->modify(record.id, [&](CardRecord& stored) {
        stored.jobIDs << job.id;
        // Without an earlier report, what is told of the clips has to come from the files
        // themselves.
        stored.reportFiles.clear();
    });
    // The drive has to be there, as the clip is read from its copy.
    volumes->volumes = {{.mountPath = drives.path("One"), .uuid = "ONE"}};
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    const auto report = LocalReports::cardReport(*context->history->record(record.id));
    ASSERT_EQ(report->clips.size(), 1);
    EXPECT_EQ(report->clips[0].meta.serial, "77");
}

TEST_F(ReportRebuildTests, WritesOnlyToDrivesThatAreThere) {
    // One is mounted elsewhere by now, and a foreign drive has taken the place of the other.
    ASSERT_TRUE(QFile::rename(drives.path("One"), drives.path("One 1")));
    // The id decides and not the path: “One 1” gets the page, while the drive at the old path of
    // Two has another id and is left alone.
    volumes->volumes = {{.mountPath = drives.path("One 1"), .uuid = "ONE"},
                        {.mountPath = drives.path("Two"), .uuid = "THREE"}};
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    const QString name = "/P/A001_Kartenbericht.pdf";
    EXPECT_EQ(TestFiles::read(drives.path("One 1") + name), "%PDF new");
    EXPECT_EQ(TestFiles::read(drives.path("Two") + name), pdf);
    const CardRecord stored = *context->history->record(record.id);
    // One new page on the drive, four local ones, and the old page on Two, which stays listed
    // though it was not written again. The old path on One is gone from the list.
    EXPECT_EQ(stored.reportFiles, QList<QString>({drives.path("One 1") + name, local(".html"), local(".json"),
                                                  local(".csv"), local(".pdf"), drives.path("Two") + name}));
    EXPECT_EQ(stored.reportSHA256.size(), 6);
    // Keeps the hash of the old page, which is still the one that lies on that drive.
    EXPECT_EQ(stored.reportSHA256[drives.path("Two") + name], record.reportSHA256[drives.path("Two") + name]);
}

TEST_F(ReportRebuildTests, WritesNothingWhereACameraHasRecordedSince) {
    const VolumeInfo one{.mountPath = drives.path("One"), .uuid = "ONE"},
        ssd{.mountPath = drives.path("Two"), .uuid = "TWO"};
    volumes->volumes = {one, ssd};
    context->projects->mutate(project.id, [&](Project& stored) {
        // An empty list says that the drive had no camera files when it was chosen, so the clip
        // written below is new.
        stored.destinations = {{.volumeUUID = *ssd.uuid, .cameraFiles = QList<QString>()}};
    });
    TestFiles::write(drives.path("Two/A002_03011200_C001.braw"), "clip");
    // Taken after the clip was written. Neither of the two calls may change anything in it, while
    // the other drive still gets its page.
    const auto before = TestFiles::listing(ssd.mountPath);
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    ReportRebuild::bringUpToDate(*context, record.id);
    EXPECT_EQ(TestFiles::listing(ssd.mountPath), before);
    EXPECT_EQ(TestFiles::read(drives.path("One/P/A001_Kartenbericht.pdf")), "%PDF new");
}

TEST_F(ReportRebuildTests, IsDueUntilItHoldsTheLastAcknowledgement) {
    const auto isDue = [&] { return context->history->record(record.id)->reportDue.has_value(); };
    const auto acknowledge = [&] {
        context->history->acknowledge(record.id, record.issues.first().id, "Mia", currentDate());
    };
    acknowledge();
    EXPECT_TRUE(isDue());
    // This acknowledgement comes too late for the page that is being made, so the report has to
    // stay due after the run, although that run succeeds.
    onRender = acknowledge;  // while the page is made
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    EXPECT_TRUE(isDue());
    // Otherwise the next page would be overtaken in the same way, and the report would be due
    // again.
    onRender = nullptr;
    ReportRebuild::bringUpToDate(*context, record.id);
    EXPECT_FALSE(isDue());
}

TEST_F(ReportRebuildTests, ReplacesItsOwnPageAfterTheProgramWasKilled) {
    volumes->volumes = {{.mountPath = drives.path("One"), .uuid = "ONE"},
                        {.mountPath = drives.path("Two"), .uuid = "TWO"}};
    const QString folder = drives.path("One/P/"), report = folder + "A001_Kartenbericht.pdf";
    QByteArray stored;  // when the drive was about to get the page
    // Keeps the history file as it was at the last question for the drives before the page was
    // replaced. It reads the disk, since whatever was only in memory is lost when the program is
    // killed.
    volumes->onAsk = [&] {
        const QString history = support.path("history.json");
        if (TestFiles::read(report) == pdf && QFile::exists(history)) stored = TestFiles::read(history);
    };
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    EXPECT_EQ(TestFiles::read(report), "%PDF new");
    // The hash of the new page has to be on disk before the page is. Otherwise a program that was
    // killed in between would not know its own page again.
    EXPECT_TRUE(stored.contains(SHA256::hex("%PDF new").toLatin1()));

    // What was noted after that is lost.
    context->history->modify(record.id, [&](CardRecord& killed) {
        killed.reportFiles = record.reportFiles;
        killed.reportSHA256 = record.reportSHA256;
    });
    nextPDF = "%PDF after the start";
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    EXPECT_EQ(TestFiles::read(report), nextPDF);
    // The page was replaced; none was put beside it under another name.
    EXPECT_EQ(QDir(folder).entryList(QDir::Files).size(), 1);
}

// Two drives that are never connected together.
TEST_F(ReportRebuildTests, ADriveThatComesGetsThePageThatThereIs) {
    const VolumeInfo one{.mountPath = drives.path("One"), .uuid = "ONE"},
        two{.mountPath = drives.path("Two"), .uuid = "TWO"};
    // Also connects the drive it asks about, and that one alone. The calls after it rely on this.
    const auto isOutdated = [&](const VolumeInfo& drive) {
        volumes->volumes = {drive};
        return CardPapers::isOutdated(*context->history->record(record.id), {drive});
    };
    volumes->volumes = {one};
    ASSERT_TRUE(ReportRebuild::run(*context, record.id));
    // Whatever is rendered from now on has these bytes. The second drive must get “%PDF new” all
    // the same, so the page has to be taken from those that exist.
    nextPDF = "%PDF of another day";
    ASSERT_TRUE(isOutdated(two));
    ReportRebuild::bringUpToDate(*context, record.id);
    EXPECT_EQ(TestFiles::read(drives.path("Two/P/A001_Kartenbericht.pdf")), "%PDF new");
    EXPECT_FALSE(isOutdated(two));
    // Bringing the second drive up to date must not make the page on the first one old.
    EXPECT_FALSE(isOutdated(one));
}
