// The drives page: every way in which a check can end, and the copies to further drives.
#include "Design/Fmt.h"
#include "Drives/ArchiveWork.h"
#include "Drives/DrivesPage.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Support/TMError.h"

namespace {

using Run = DriveChecks::Run;
using Result = DriveCheck::Result;
using Kind = BackupCopier::Outcome::Kind;

// Begins and ends with a slash, so a drive name can go before it and a roll after it without any
// further separator.
const QString day = u"/Northern Light/2026-12-31/"_s;

// A folder without faults: 214 files and 96.75 GB read. For SHOOT_A and A001 the root is
// /media/set/SHOOT_A/Northern Light/2026-12-31/A001. Scenes with damage add their lists of files
// to it.
MHLVerifyResult roll(const QString& drive, const QString& name) {
    return {
        .root = u"/media/set/"_s + drive + day + name, .checkedFiles = 214, .checkedBytes = 96'750'000'000};
}

// An empty result means that the run is still going. The id is made from the sample drive of the
// same name, just as for the ticked drives, so both can be matched. The start is counted back from
// now, so the 21 minutes do not depend on when the picture is taken. Progress stands at 181 of 290
// GB, about 62 %.
Run run(const QString& drive, const std::optional<Result>& result) {
    return {.id = DriveChecks::idOf(SampleCards::drive(drive)),
            .name = drive,
            .started = DriveChecks::Clock::now() - std::chrono::minutes(21),
            .progress = {.done = 181'000'000'000, .total = 290'000'000'000},
            .result = result};
}

// Fills all four sections of the page. A scene that passes only the first state gets the other two
// contents in their default form.
QWidget* page(const CheckSectionState& state, const ThirdCopyContent& third = {},
              const ArchiveContent& archive = {}) {
    auto* page = new DrivesPage;
    page->check->display(checkSection(state));
    page->third->display(third);
    page->archive->display(archive);
    // The device test lists the same drives as the check, without results, so a scene needs to
    // name its drives only once.
    QList<TestedDevice> devices;
    for (const VolumeInfo& drive : state.drives) devices.append({{drive, DeviceTest::Kind::drive, true}});
    page->deviceTest->display(deviceTest({.devices = devices}));
    return page;
}

QWidget* fresh() {
    // Ticks are kept as ids and not as positions, so the id has to be worked out in the same way
    // as in run().
    return page(
        {.drives = SampleCards::drives(), .ticked = {DriveChecks::idOf(SampleCards::drives().first())}});
}

QWidget* none() {
    return page({});
}

QWidget* reading() {
    // The empty braces are the missing result: the run for SHOOT_A is under way, in line with
    // isChecking.
    return page({.drives = SampleCards::drives(),
                 .ticked = {DriveChecks::idOf(SampleCards::drives().first())},
                 .checks = {run(u"SHOOT_A"_s, {})},
                 .isChecking = true});
}

QWidget* passed() {
    const Result result{.folders = {roll(u"SHOOT_A"_s, u"A001"_s), roll(u"SHOOT_A"_s, u"B001"_s)}};
    // In the two copy sections “x” is both the id of the listed drive and the chosen one, and the
    // two have to agree. The archive log is not written by hand but put together by
    // ArchiveWork::summary() from three different outcomes.
    return page(
        {.drives = SampleCards::drives(), .checks = {run(u"SHOOT_A"_s, result)}},
        {.drives = {{u"x"_s, u"SHUTTLE"_s}},
         .drive = u"x"_s,
         .canCopy = true,
         .log = ui(u"A001: ✓ geprüft\nB001: liegt schon auf „SHUTTLE“"_s,
                   u"A001: ✓ verified\nB001: already on “SHUTTLE”"_s)},
        {.isOnlyToday = true,
         .drives = {{u"x"_s, u"ARCHIV_01"_s}},
         .drive = u"x"_s,
         .canStart = true,
         .log = ArchiveWork::summary({.lines = {{u"A001"_s, {.kind = Kind::copied}},
                                                {u"A002"_s, {.kind = Kind::backupIncomplete, .files = 3}},
                                                {u"B001"_s, {.kind = Kind::noBackupConnected}}},
                                      .reportsCopied = {u"a"_s, u"b"_s}})});
}

QWidget* damaged() {
    // SHOOT_A gets one good folder and this one, with one changed and two missing files, so good
    // and bad results stand together in one run.
    MHLVerifyResult changed = roll(u"SHOOT_A"_s, u"A002"_s);
    changed.mismatched = {u"XDROOT/Clip/A002C003_261231AB.MXF"_s};
    changed.missing = {u"XDROOT/Clip/A002C007_261231AB.MXF"_s, u"XDROOT/Clip/A002C007_261231ABM01.XML"_s};
    MHLVerifyResult more = roll(u"SHOOT_B"_s, u"A001"_s);
    // Files that are on the drive but not in its list. Nothing is changed or missing here, which
    // sets this folder apart from the one on SHOOT_A.
    more.notInMHL = {u"notes.txt"_s, u"photo.jpg"_s};
    return page({.drives = SampleCards::drives(),
                 .checks = {run(u"SHOOT_A"_s, Result{.folders = {roll(u"SHOOT_A"_s, u"A001"_s), changed}}),
                            run(u"SHOOT_B"_s, Result{.folders = {more}})}});
}

// One roll could not be read, one drive has gone, one was stopped and one holds no lists.
QWidget* incomplete() {
    // Takes the reason from a real read error, so the picture shows the wording that TMError gives
    // and not a copy of it.
    const LText unread = text("A002: %1", "A002: %1", TMError::io(u"read"_s, EIO).text());
    const LText gone = text("Platte nicht mehr angeschlossen", "drive no longer connected");
    const LText noLists = text("keine Prüfliste auf dieser Platte", "no checksum list on this drive");
    // ARCHIV has a run below, so it is added to the list of drives. For SHUTTLE_07, which is
    // reported as gone, nothing is added.
    QList<VolumeInfo> drives = SampleCards::drives();
    drives << SampleCards::drive(u"LOCATION_SOUND_AND_STILLS"_s) << SampleCards::drive(u"ARCHIV"_s);
    return page(
        {.drives = drives,
         .checks = {
             run(u"SHOOT_A"_s, Result{.folders = {roll(u"SHOOT_A"_s, u"A001"_s)}, .problems = {unread}}),
             run(u"SHOOT_B"_s, Result{.isStopped = true}), run(u"ARCHIV"_s, Result{.problems = {noLists}}),
             run(u"SHUTTLE_07"_s, Result{.problems = {gone}})}});
}

QWidget* folder() {
    // A single folder is checked here and not a drive, so its run goes into folder and checks
    // stays empty. run() takes the name of the roll as it would take that of a drive.
    CheckSectionState state{
        .drives = SampleCards::drives(), .folder = run(u"A003"_s, {}), .isChecking = true};
    // The third copy is set to one card and not to the whole day, and the card is chosen by its id
    // “1”. The archive is at work at the same time.
    return page(state, {.isWholeDay = false, .cards = {{u"1"_s, u"A004 · 31.12.2026"_s}}, .card = u"1"_s},
                {.drives = {{u"x"_s, u"ARCHIV_01"_s}},
                 .drive = u"x"_s,
                 .isRunning = true,
                 .log = ui(u"Archiviert A004 (4 von 12) …"_s, u"Archiving A004 (4 of 12) …"_s)});
}

const Scene scenes[] = {{u"drives-fresh"_s, fresh, {770, 1650}}, {u"drives-none"_s, none, {770}},
                        {u"drives-reading"_s, reading, {770}},   {u"drives-passed"_s, passed, {770}},
                        {u"drives-damaged"_s, damaged, {770}},   {u"drives-incomplete"_s, incomplete, {770}},
                        {u"drives-folder"_s, folder, {770}}};

}  // namespace
