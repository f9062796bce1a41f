/*
 * Compares what the section about checking drives says and offers with what a given state should
 * lead to. States, runs and results are written by hand and passed to checkSection(),
 * driveCheckRow() and checkFinding(), so no drive is read and no time has to pass. A run belongs
 * to a drive by its id, which decides whether a tick or a result still has a connected drive
 * behind it. The last test is about DriveChoices, which decides what volumes may be checked or may
 * take copies.
 */
#include "Drives/CheckSection.h"

#include <gtest/gtest.h>

#include "Components/DamagedCopies.h"
#include "Drives/DriveChoices.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

using Result = DriveCheck::Result;
using Run = DriveChecks::Run;

class CheckSectionTests : public testing::Test {
protected:
    CheckSectionTests() { Preferences::set("app.language", QString("en")); }
    ~CheckSectionTests() override { Preferences::remove("app.language"); }
};

MHLVerifyResult good(const QString& root) {
    return {.root = root, .checkedFiles = 2, .checkedBytes = 1'000'000};
}
// Keeps the counts of good(), so a damaged folder still adds 2 files and 1 MB to a sum.
MHLVerifyResult bad(const QString& root) {
    MHLVerifyResult result = good(root);
    result.mismatched = {"Clip/C1.MXF"};
    return result;
}
VolumeInfo drive(const QString& name) {
    return {.mountPath = "/media/" + name, .name = name, .capacity = 100, .available = 300};
}
// The id is taken from what drive() makes of the same name. It therefore matches a drive in the
// state that was made the same way, and a tick set with idOf().
Run run(const QString& name, const std::optional<Result>& result) {
    return {.id = DriveChecks::idOf(drive(name)), .name = name, .result = result};
}

}  // namespace

// "Unchanged" is only said when everything was read.
TEST_F(CheckSectionTests, SaysInOneSentenceWhatWasFound) {
    const LText problem = text("?", "unreadable");
    const Result passed{.folders = {good("/a")}};
    const Result stopped{.folders = {good("/a")}, .isStopped = true};
    const Result partly{.folders = {good("/a")}, .problems = {problem}};
    const Result damaged{.folders = {good("/a"), bad("/b")}, .problems = {problem}};
    // In the title, mismatches outweigh a check that is incomplete, and that outweighs one that
    // passed. In the status of a drive a problem comes first: `damaged` has both and says
    // "unreadable". A folder in which no file was checked counts as a mismatch, not as unchanged.
    const struct {
        Result first, second;
        const char* title;
        const char* status;  // of the second drive
    } cases[] = {
        {passed, passed, "All files are unchanged", "✓ unchanged"},
        {passed, partly, "Not everything was checked", "unreadable"},
        {passed, stopped, "Not everything was checked", "Cancelled"},
        {passed, {.isStopped = true}, "Not everything was checked", "Cancelled"},
        {partly, damaged, "Mismatches found", "unreadable"},
        {stopped, {.folders = {bad("/b")}}, "Mismatches found", "✕ mismatches"},
        {passed, {.folders = {MHLVerifyResult{.root = "/empty"}}}, "Mismatches found", "✕ mismatches"},
    };
    for (const auto& one : cases) {
        const auto content =
            checkSection({.drives = {drive("A")}, .checks = {run("A", one.first), run("B", one.second)}});
        EXPECT_EQ(content.summary->title, one.title);
        // The second drive has gone, and still says what was found there.
        ASSERT_EQ(content.drives.size(), 2);
        EXPECT_EQ(content.drives[1].status, one.status);
        EXPECT_TRUE(content.drives[0].canTick);
        EXPECT_FALSE(content.drives[1].canTick);
    }
    // Three folders are summed up, one from the run on A and two from the run on a folder, with 2
    // files and 1 MB each.
    EXPECT_EQ(checkSection({.checks = {run("A", passed)}, .folder = run("F", damaged)}).summary->detail,
              "6 files · 3 MB");
    EXPECT_EQ(checkSection({.checks = {run("A", damaged)}}).findings.last().title, damagedCopiesHelp());
    EXPECT_TRUE(checkSection({.checks = {run("A", passed)}}).findings.isEmpty());
    EXPECT_FALSE(checkSection({.drives = {drive("A")}}).summary);
}

TEST_F(CheckSectionTests, OffersOnlyWhatCanBeDone) {
    CheckSectionState state{.drives = {drive("A")}, .ticked = {DriveChecks::idOf(drive("B"))}};
    EXPECT_FALSE(checkSection(state).canCheck);  // the ticked drive is away
    // drive() has 300 available of a capacity of 100, so the difference would be below zero; the
    // row has to say 0 and not an overflowed number.
    EXPECT_EQ(checkSection(state).drives[0].status, "0 KB used");
    state.drives << drive("B");
    EXPECT_TRUE(checkSection(state).canCheck);
    // Name and path stay the same, but another uuid gives another id, so the tick made for B does
    // not pass to this drive.
    state.drives.last().uuid = "another drive of that name";
    EXPECT_FALSE(checkSection(state).canCheck);
    state.drives.last() = drive("B");
    state.isOtherReading = true;
    EXPECT_FALSE(checkSection(state).canCheck);
    EXPECT_FALSE(checkSection(state).busy.isEmpty());
    state.isOtherReading = false;
    state.isCopying = true;
    EXPECT_FALSE(checkSection(state).canCheck);
    // Copying blocks the start of a check but is nothing that could be cancelled here; that takes
    // a check that runs.
    EXPECT_FALSE(checkSection(state).canCancel);
    state.isChecking = true;
    EXPECT_TRUE(checkSection(state).canCancel);
}

TEST_F(CheckSectionTests, TellsHowLongADriveWillTake) {
    const auto now = DriveChecks::Clock::now();
    // The start is set back from one fixed `now`, which is also passed on, so the expected speeds
    // are exact.
    const auto status = [&](quint64 done, quint64 total, std::chrono::milliseconds ago) {
        return driveCheckRow(DriveChecks::Run{.started = now - ago, .progress = {done, total}}, now).status;
    };
    EXPECT_EQ(status(0, 0, 30s), "0 % · 0 MB/s");  // it still looks for its rolls
    // 12.5 % is cut to 12, and after one second it is too early to tell a speed or the time left.
    EXPECT_EQ(status(500'000'000, 4'000'000'000, 1s), "12 % · 0 MB/s");
    // 1 GB in 10 s makes 100 MB/s, and the 3 GB that remain take 30 s.
    EXPECT_EQ(status(1'000'000'000, 4'000'000'000, 10s), "25 % · 100 MB/s · 30 s left");
    EXPECT_EQ(status(4'000'000'000, 4'000'000'000, 10s), "100 % · 400 MB/s");
}

TEST_F(CheckSectionTests, NamesDamagedFilesByTheirWholePaths) {
    MHLVerifyResult roll = bad("/media/A/A001");
    // C1 is already among the mismatches that bad() made. It is in both lists now but may be named
    // only once.
    roll.sizeMismatch = {"Clip/C1.MXF", "Clip/C2.MXF"};
    roll.missing = {"M01.XML"};
    roll.notInMHL = {"notes"};
    CheckFindingContent finding = checkFinding(roll);
    EXPECT_EQ(finding.files,
              "mismatch: /media/A/A001/Clip/C1.MXF\nmismatch: /media/A/A001/Clip/C2.MXF\n"
              "missing: /media/A/A001/M01.XML");
    EXPECT_EQ(finding.unlisted, "1 file(s) not in the checksum list");
    for (int number = 0; number < 25; ++number) roll.missing << QString::number(number);
    finding = checkFinding(roll);
    // Two mismatches and 26 missing files are 28. Twenty are named, and a last line counts the
    // other 8, which makes 21 lines with 20 breaks.
    EXPECT_EQ(finding.files.count('\n'), 20);
    EXPECT_TRUE(finding.files.endsWith("\nand 8 more"));
}

TEST(DriveChoices, OffersDrivesAndNoCards) {
    // Notes this id as that of a card. The volume below with this uuid is refused for that alone,
    // as the rest of it is like the usual drive.
    DestinationPicker::noteCards({"A CARD"});
    const VolumeInfo usual{.mountPath = "/media/A", .name = "A", .uuid = "A", .fileSystem = "ext4"};
    const auto with = [&](auto change) {
        VolumeInfo volume = usual;
        change(volume);
        return volume;
    };
    // Marked as internal too, since an internal disk is refused even where images count as drives,
    // while an image has to pass there all the same.
    const VolumeInfo image = with([](VolumeInfo& volume) { volume.isDiskImage = volume.isInternal = true; });
    const struct {
        VolumeInfo volume;
        bool imagesAreDrives, canBeChecked, canTakeCopies;
    } cases[] = {
        {usual, false, true, true},
        {with([](VolumeInfo& volume) { volume.isReadOnly = true; }), false, true, false},
        {with([](VolumeInfo& volume) { volume.isInternal = true; }), true, false, false},
        {with([](VolumeInfo& volume) { volume.isRootFileSystem = true; }), true, false, false},
        {with([](VolumeInfo& volume) { volume.uuid = "A CARD"; }), false, false, false},
        {with([](VolumeInfo& volume) { volume.busProtocol = "Secure Digital"; }), false, false, false},
        {image, false, false, false},
        {image, true, true, true},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(DriveChoices::canBeChecked(one.volume, one.imagesAreDrives), one.canBeChecked);
        EXPECT_EQ(DriveChoices::canTakeCopies(one.volume, one.imagesAreDrives), one.canTakeCopies);
    }
    const VolumeInfo share = with([](VolumeInfo& volume) { volume.fileSystem = "smbfs"; });
    EXPECT_EQ(DriveChoices::of({usual, share}, true)[1].title, "A (NAS)");
}
