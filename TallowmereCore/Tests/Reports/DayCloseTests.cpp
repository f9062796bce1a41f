/*
 * Checks the verification at the end of a day, which goes through each card's copies on the
 * connected drives, compares them with their hash lists and with each other, and sorts what is
 * wrong from what is merely not connected. Most tests use folders as drives; those with
 * NEEDS_DISKS use a TestDrive that can be ejected, pulled or made to fail. Usually copy() lays
 * down files and lists, the test damages something, and check() or quickVerify() has to report
 * exactly that. Order matters: damage done before copy() would go into the list as if it were
 * right.
 */
#include "Reports/DayClose.h"

#include <gtest/gtest.h>

#include <QDir>
#include <thread>

#include "History/History.h"
#include "Kit/DiskFaults.h"
#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLVerifier.h"
#include "Platform/DriveReader.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

// Two media files, one with its ending in small letters, and an XML file, which the quick check
// treats differently: it looks at its size only.
const QList<TestFile> footage{
    {"Clip/A001C001.MXF", 3'000'000}, {"Clip/A001C002.mxf", 300}, {"Clip/index.xml", 50}};

// Drives are folders here, which the volumes' paths make into drives of their own.
class DayCloseTests : public testing::Test {
protected:
    // The UUID and the physical identity follow from the name, just as in copy(). That is how a
    // copy finds its drive here: copy("A", …) belongs to drive("A").
    VolumeInfo drive(const QString& name) const {
        return {
            .mountPath = folder.path(name), .name = name, .uuid = "uuid-" + name, .physicalIdentity = name};
    }
    // Makes the files on the disk, writes a hash list that fits them, and returns the entry a card
    // keeps for such a copy. Calling it again for the same drive and roll lays the files down
    // anew, which later parts of a test use to start from a good state.
    VerifiedCopy copy(const QString& drive, const QString& roll,
                      const QList<TestFile>& files = footage) const {
        const QString root = folder.path(drive + '/' + roll);
        TestFiles::make(root, files);
        TestHashLists::write(root, files);
        return {.volumeUUID = "uuid-" + drive,
                .volumeName = drive,
                .physicalIdentity = drive,
                .rollPath = root,
                .pathInVolume = roll,
                .verifiedAt = currentDate()};
    }
    // Drives A and B are the connected ones. Without quickSince each copy is read in full; with
    // longAgo, the fresh copies get the quick check.
    DayCloseResult check(const QList<CardRecord>& records, const std::optional<Date>& quickSince = {}) const {
        return DayClose::check(records, {drive("A"), drive("B")}, nullptr, quickSince);
    }
    // Cuts the first nine characters off each code, so that only its last part, such as mhl, cross
    // or offline, stands before the English message.
    static QStringList problems(const DayCloseResult& result) {
        QStringList problems;
        for (const Issue& issue : result.issues) problems << issue.code.mid(9) + ": " + issue.message.en;
        return problems;
    }

    const TemporaryFolder folder;
    const Date longAgo = dateFromSeconds(0);
};

}  // namespace

TEST_F(DayCloseTests, NamesWhatIsWrong) {
    const QList<CardRecord> records{{.roll = "A001", .copies = {copy("A", "A001"), copy("B", "A001")}},
                                    {.roll = "A002", .copies = {copy("A", "A002"), copy("B", "A002")}}};
    for (const auto& quickSince : {std::optional<Date>(), std::optional(longAgo)}) {
        const DayCloseResult good = check(records, quickSince);
        EXPECT_TRUE(good.complete());
        EXPECT_EQ(good.drivesChecked, QSet<QString>({"uuid-A", "uuid-B"}));
        // The checks go card by card and, within a card, copy by copy: 0 is A001 on A, 1 is A001
        // on B.
        EXPECT_EQ(good.checks[1].drive, "B");
        EXPECT_EQ(good.checks[1].record, records[0].id);
        EXPECT_EQ(good.checks[1].isFull, !quickSince);
    }
    // A copy known to be damaged is read in full even where a quick check was asked for.
    QList<CardRecord> damaged = records;
    damaged[0].copies[1].damagedAt = longAgo;
    EXPECT_TRUE(check(damaged, longAgo).checks[1].isFull);
    // The size stays at 3'000'000 and only the content changes, so nothing but the checksum can
    // tell. The quick check has to find it too.
    TestFiles::make(records[0].copies[0].rollPath, {{"Clip/A001C001.MXF", 3'000'000, {}, 1}});
    QFile::remove(records[1].copies[1].rollPath + "/Clip/index.xml");
    for (const auto& quickSince : {std::optional<Date>(), std::optional(longAgo)}) {
        const DayCloseResult bad = check(records, quickSince);
        EXPECT_FALSE(bad.passed());
        // Each drive has one bad and one good copy. A single bad one is enough to keep a drive
        // from counting as checked.
        EXPECT_TRUE(bad.drivesChecked.isEmpty());
        EXPECT_EQ(bad.checks[0].result->mismatched, QList<QString>({"Clip/A001C001.MXF"}));
        EXPECT_EQ(problems(bad), QStringList({"mhl: A001 on A: 1 mismatched, 0 missing",
                                              "mhl: A002 on B: 0 mismatched, 1 missing"}));
    }
}

TEST_F(DayCloseTests, ComparesTheCopiesOfACard) {
    // Each copy fits its own list, but they hold different things.
    QList<TestFile> other = footage;
    // One file differs in content, and another exists only on B. Both count as differences, named
    // with the roll in front.
    other[1].seed = 1;
    other << TestFile{"Clip/more.xml", 10};
    const CardRecord record{.roll = "A001", .copies = {copy("A", "A001"), copy("B", "A001", other)}};
    const DayCloseResult result = check({record});
    EXPECT_EQ(result.crossMismatches, QList<QString>({"A001/Clip/A001C002.mxf", "A001/Clip/more.xml"}));
    EXPECT_EQ(problems(result), QStringList({"cross: Drives differ in 2 file(s)"}));
    EXPECT_FALSE(result.passed());
    // Each drive is sound by its own list and counts as checked, although the day does not pass.
    EXPECT_EQ(result.drivesChecked.size(), 2);
}

TEST_F(DayCloseTests, TellsADriveThatIsAwayFromAFolderThatIsGone) {
    // The files lie in A's folder, but the entry says they are on C. The path exists, so a check
    // that went by the path alone would take A's files for C's copy.
    VerifiedCopy away = copy("A", "A001");
    away.volumeUUID = "uuid-C";
    away.volumeName = "C";
    away.physicalIdentity = "C";
    // Another drive has taken its place and its name: it must not stand for both.
    const DayCloseResult result = check({{.roll = "A001", .copies = {copy("A", "A001"), away}}});
    // One good copy was checked, so the day passes; it is not complete while a known copy is still
    // unchecked.
    EXPECT_TRUE(result.passed());
    EXPECT_FALSE(result.complete());
    EXPECT_EQ(result.notConnected, QList<QString>("C"));
    EXPECT_EQ(problems(result),
              QStringList(
                  {"offline: “C” is not connected and was not checked. Do it later under ‘Check drives’."}));

    // Two cards have the same roll, and one of them has no copy here.
    const DayCloseResult twins =
        check({{.roll = "A001", .copies = {copy("A", "A001")}}, {.roll = "A001", .copies = {away}}});
    EXPECT_EQ(twins.uncheckedCards, QList<QString>("A001"));
    EXPECT_FALSE(twins.passed());

    const CardRecord record{.roll = "A001", .copies = {copy("A", "A001"), copy("B", "A001")}};
    // B is connected and only the folder is missing, so this is a fault of the copy and not a
    // drive that is away.
    QDir(record.copies[1].rollPath).removeRecursively();
    const DayCloseResult gone = check({record});
    EXPECT_FALSE(gone.passed());
    EXPECT_EQ(gone.notConnected, QList<QString>());
    EXPECT_EQ(problems(gone), QStringList("mhl: A001 on B: folder missing on the drive"));
    EXPECT_EQ(gone.drivesChecked, QSet<QString>({"uuid-A"}));

    // Without cards nothing was checked, and that must not look like a pass.
    EXPECT_FALSE(check({}).passed());
}

// Nobody can connect it any more.
TEST_F(DayCloseTests, AsksForNoDriveThatWasErased) {
    VerifiedCopy erased = copy("A", "A001");
    erased.volumeUUID = "uuid-C";
    erased.volumeName = erased.physicalIdentity = "C";
    erased.lostAt = longAgo;
    CardRecord card{.roll = "A001", .copies = {copy("A", "A001"), erased}};
    const QStringList gone{"mhl: A001 on C: folder missing on the drive"};
    // The lost copy on C is named as missing and not as a drive to connect. The result is the same
    // with one good copy beside it and, below, with none; two good copies make the erased one
    // unimportant.
    EXPECT_EQ(problems(check({card})), gone);
    EXPECT_FALSE(check({card}).checks.last().forHistory) << "it may come back";
    card.copies.removeFirst();
    EXPECT_EQ(problems(check({card})), gone);
    card.copies << copy("A", "A001") << copy("B", "A001");
    EXPECT_TRUE(check({card}).complete()) << "the card lies on two others";
}

// Whoever closes the day tells the history: a card with one good copy left is not safe.
TEST_F(DayCloseTests, TellsTheHistoryWhatItFound) {
    // The record's file sizes match the footage, and the card starts as verified with its second
    // read done. What changes its safety below is therefore only what the checks report.
    History history(folder.path("history.json"));
    CardRecord card{
        .roll = "A001",
        .status = CardStatus::verified,
        .copies = {copy("A", "A001"), copy("B", "A001")},
        .files = {{"Clip/A001C001.MXF", 3'000'000}, {"Clip/A001C002.mxf", 300}, {"Clip/index.xml", 50}},
        .secondReadDone = true};
    history.upsert(card);
    // Takes the card from the history each time, checks it and hands the findings back. Damage
    // noted in one round thus decides how thoroughly the next round reads; a copy of the card kept
    // by the test would never learn of it.
    const auto isSafeAfterCheck = [&](const std::optional<Date>& quickSince) {
        for (const auto& one : check({*history.record(card.id)}, quickSince).checks)
            if (one.forHistory) history.noteCheck(*one.forHistory);
        return history.record(card.id)->safeToFormat();
    };
    EXPECT_TRUE(isSafeAfterCheck(longAgo));
    const QString root = card.copies[0].rollPath;
    TestFiles::make(root, {{"Clip/index.xml", 51}});  // no media file: only its size shows it
    EXPECT_FALSE(isSafeAfterCheck(longAgo));
    TestFiles::make(root, {{"Clip/index.xml", 50, {}, 1}});
    EXPECT_FALSE(isSafeAfterCheck(longAgo));  // known to be damaged, so everything is read
    // The right content is back, and the full read of the damaged copy clears it again.
    TestFiles::make(root, {{"Clip/index.xml", 50}});
    EXPECT_TRUE(isSafeAfterCheck(longAgo));
    // A folder gone from a connected drive does reach the history, unlike a drive that is away:
    // one good copy is left, too few to format the card.
    QDir(root).removeRecursively();
    EXPECT_FALSE(isSafeAfterCheck(std::nullopt));
}

TEST_F(DayCloseTests, AHalfCheckDoesNotPass) {
    const QList<CardRecord> records{{.roll = "A001", .copies = {copy("A", "A001")}},
                                    {.roll = "A002", .copies = {copy("A", "A002")}}};
    const auto cancel = std::make_shared<CancelToken>();
    int started = 0;
    // The callback comes before each copy is read, with the roll and the drive, as in "A001 – A".
    // Cancelling at the second leaves the first one finished and passed. Drive A still does not
    // count as checked, since A002 on it was never completed.
    const auto result =
        DayClose::check(records, {drive("A")}, cancel, std::nullopt, [&](const QString& name) {
            EXPECT_EQ(name, QString("A00%1 – A").arg(++started));
            if (started == 2) cancel->cancel();
        });
    EXPECT_TRUE(result.checks[0].passed());
    EXPECT_TRUE(result.isStopped);
    EXPECT_FALSE(result.passed());
    EXPECT_TRUE(result.drivesChecked.isEmpty());
}

TEST_F(DayCloseTests, EndsWhenADriveIsEjected) {
    const QList<CardRecord> records{{.roll = "A001", .copies = {copy("A", "A001"), copy("B", "A001")}}};
    const auto cancel = std::make_shared<CancelToken>();
    // Repeats the request, because one sent before the check has begun to use the drive would
    // reach nobody. It ends when the check's token is cancelled.
    std::thread ejecting([&] {
        eventually([&] {
            DriveReader::sendAway({folder.path("A")});
            return cancel->isCancelled();
        });
    });
    // Holds the check at its first copy until the request has arrived. Files this small would
    // otherwise be read before the drive is sent away.
    const auto untilThen = [&](const QString&) { eventually([&] { return cancel->isCancelled(); }); };
    const DayCloseResult result =
        DayClose::check(records, {drive("A"), drive("B")}, cancel, std::nullopt, untilThen);
    ejecting.join();
    // Tells this ending apart from a cancel by the user, which uses the same token.
    EXPECT_TRUE(result.wasSentAway);
    EXPECT_FALSE(result.passed());
}

TEST_F(DayCloseTests, QuickCheckReadsAFewClips) {
    // Nine clips, C0 to C8, and one file that is no clip. The sizes of all 10 are compared, but
    // only 5 are read: the first, the last and 3 of the 7 between.
    QList<TestFile> files;
    for (int i = 0; i < 9; ++i) files << TestFile{QString("C%1.MOV").arg(i), 1000 + i};
    files << TestFile{"notes.txt", 10};
    const QString root = copy("A", "A001", files).rollPath;
    QSet<QString> read;
    // The clips between change from round to round. If they are drawn evenly, one of them is left
    // out of all 40 rounds with a chance of (4/7)^40, far below one in a million. notes.txt is
    // never read, so 9 paths come together.
    for (int i = 0; i < 40; ++i) {
        const MHLVerifyResult result = DayClose::quickVerify(root, nullptr);
        EXPECT_TRUE(result.passed());
        EXPECT_EQ(result.checkedFiles, 10);
        EXPECT_EQ(result.ok.size(), 5);
        EXPECT_TRUE(result.ok.contains("C0.MOV") && result.ok.contains("C8.MOV"));
        for (const QString& path : result.ok) read << path;
    }
    EXPECT_EQ(read.size(), 9);  // each one has its chance

    // C3 is found by its size, whether or not it is among the clips read. C0, as the first clip,
    // would be read in any case and is listed both as missing and as mismatched.
    TestFiles::make(root, {{"C3.MOV", 7}});
    QFile::remove(root + "/C0.MOV");
    const MHLVerifyResult bad = DayClose::quickVerify(root, nullptr);
    EXPECT_EQ(bad.sizeMismatch, QList<QString>("C3.MOV"));
    EXPECT_EQ(bad.missing, QList<QString>("C0.MOV"));
    EXPECT_TRUE(bad.mismatched.contains("C0.MOV"));
}

TEST_F(DayCloseTests, QuickCheckTrustsOnlyGoodLists) {
    const QString root = copy("A", "A001", {{"C1.MOV", 100}}).rollPath;
    // Another check has found the damage and written down the damaged file's checksum.
    TestFiles::make(root, {{"C1.MOV", 100, {}, 1}});
    // This check writes a further list with the damaged file's checksum. The quick check must hold
    // the file against the earlier, good value; going by the newest list it would pass.
    MHLVerifier().verify(root, true, MHLCreator());
    EXPECT_EQ(DayClose::quickVerify(root, nullptr).mismatched, QList<QString>("C1.MOV"));

    // Lists that lead out of the folder reach nothing there.
    TestFiles::write(folder.path("A/outside.mov"), "x");
    const QString foreign = folder.path("A/A002");
    TestFiles::make(foreign, {{"C1.MOV", 100}});
    TestHashLists::write(foreign, {{"C1.MOV"}, {"../outside.mov"}});
    EXPECT_EQ(DayClose::quickVerify(foreign, nullptr).missing, QList<QString>("../outside.mov"));

    const QString lists = MHLLocation::folder(root);
    // The first list is cut down to an opening tag. A list that can't be read must end in an
    // error, even with a later one beside it, and so must a folder without any list.
    TestFiles::write(lists + '/' + QDir(lists).entryList({"0001*.mhl"}).at(0), "<hashlist>");
    EXPECT_THROW(DayClose::quickVerify(root, nullptr), TMError);
    EXPECT_THROW(DayClose::quickVerify(folder.path(), nullptr), TMError);
}

TEST_F(DayCloseTests, FindsACopyOnlyOnItsOwnDrive) {
    NEEDS_DISKS();
    TestDrive drive({.name = "FILM_A"});
    QDir().mkpath(drive.path("P/A001"));
    SystemVolumeProvider provider;
    const VolumeInfo volume = *provider.volumeFor(drive.path());
    // The old path leads nowhere. The UUID finds the volume, and the path within it gives the
    // place where it is mounted now.
    const VerifiedCopy old{
        .volumeUUID = volume.uuid, .rollPath = "/media/elsewhere/P/A001", .pathInVolume = "P/A001"};
    EXPECT_EQ(DayClose::locate(old, provider.mountedVolumes()), drive.path("P/A001"));
    // Without a UUID only the stored path is left to go by, and it counts as long as it lies on a
    // mounted drive.
    const VerifiedCopy unnamed{.rollPath = drive.path("P/A001")};
    EXPECT_EQ(DayClose::locate(unnamed, provider.mountedVolumes()), drive.path("P/A001"));
    // The path exists, but the volume there has another UUID, so it is some other drive's folder.
    const VerifiedCopy another{
        .volumeUUID = "other", .rollPath = drive.path("P/A001"), .pathInVolume = "P/A001"};
    EXPECT_EQ(DayClose::locate(another, provider.mountedVolumes()), std::nullopt);

    // Some program has made the folder again, on the system's disk.
    drive.eject();
    QDir().mkpath(drive.path("P/A001"));
    EXPECT_EQ(DayClose::locate(unnamed, provider.mountedVolumes()), std::nullopt);
    // This folder lies on the system's disk and not in a temporary folder, so nobody else would
    // remove it.
    QDir(drive.path("P")).removeRecursively();
}

TEST_F(DayCloseTests, AQuickCheckOfAFailingDriveMissesNothing) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const QString roll = drive.path("A001");
    const TestFile clip{"PRIVATE/C1.MOV", 1000};
    TestFiles::make(roll, {clip});
    TestHashLists::write(roll, {clip});
    // Ejecting and connecting again empties the system's cache; otherwise the reads could be
    // served from memory and never meet the fault.
    drive.eject();
    drive.connect();
    TestFiles::listing(roll + "/ascmhl");  // from memory the next time
    drive.faults().strike(Fault::Fail, Transfer::Read);
    // The folder can be listed but its lists can't be read. That has to be an error, not a result
    // with files missing, and once the drive is well the same copy passes.
    EXPECT_THROW(DayClose::quickVerify(roll, nullptr), TMError);
    drive.faults().heal();
    EXPECT_TRUE(DayClose::quickVerify(roll, nullptr).passed());
}

// Nobody may read in the history that its copies are lost.
TEST_F(DayCloseTests, ADriveThatIsPulledDuringTheCheckIsAway) {
    NEEDS_DISKS();
    TestDrive drive({.name = "FILM_A"});
    SystemVolumeProvider volumes;
    const VolumeInfo volume = *volumes.volumeFor(drive.path());
    const auto mounted = volumes.mountedVolumes();
    QList<CardRecord> records;
    // The same copy is entered once with the volume's UUID and once without, because the two are
    // located in different ways and both must notice that the drive has gone.
    for (const std::optional<QString>& uuid : {volume.uuid, std::optional<QString>()}) {
        const TestFile clip{"C1.MOV", 1000};
        TestFiles::make(drive.path("A001"), {clip});
        records << CardRecord{.roll = "A001",
                              .copies = {{.volumeUUID = uuid,
                                          .volumeName = "FILM_A",
                                          .rollPath = drive.path("A001"),
                                          .pathInVolume = "A001"}},
                              .files = {{clip.path, 1000}}};
    }
    // The callback comes for each copy, but a drive can be pulled only once. The list of mounted
    // drives was taken before, so the check starts out believing that the drive is there.
    const auto pull = [&, once = std::make_shared<std::once_flag>()](const QString&) {
        std::call_once(*once, [&] { drive.pull(); });
    };
    const DayCloseResult result = DayClose::check(records, mounted, nullptr, std::nullopt, pull);
    // Both copies were on this drive, and its name appears once. Neither is taken for a missing
    // folder, and nothing about them goes to the history.
    EXPECT_EQ(result.notConnected, QList<QString>{"FILM_A"});
    ASSERT_EQ(result.checks.size(), 2);
    for (const DayCloseResult::CopyCheck& check : result.checks)
        EXPECT_FALSE(check.isFolderGone || check.forHistory);
}

// Its lists can't be read any more: that is no difference to the other copy.
TEST_F(DayCloseTests, ADriveThatIsPulledWhileItIsReadDiffersInNothing) {
    NEEDS_DISKS();
    TestDrive pulled({.name = "FILM_A", .faulty = true});
    const VolumeInfo volume = *SystemVolumeProvider().volumeFor(pulled.path());
    const QString root = pulled.path("A001");
    TestFiles::make(root, footage);
    TestHashLists::write(root, footage);
    const CardRecord record{.roll = "A001",
                            .copies = {copy("B", "A001"),
                                       {.volumeUUID = volume.uuid,
                                        .volumeName = "FILM_A",
                                        .physicalIdentity = "A",
                                        .rollPath = root,
                                        .pathInVolume = "A001"}}};
    pulled.eject();
    pulled.connect();
    // The read stops 2'000'000 bytes into the first file, which is 3'000'000 long. The drive is
    // therefore pulled in the middle of a file and not between two.
    pulled.faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(footage[0], 2'000'000));
    std::thread hand([&] {
        pulled.faults().waitUntilStruck();
        pulled.pull();
    });
    const DayCloseResult result = DayClose::check({record}, {volume, drive("B")}, nullptr, std::nullopt);
    hand.join();
    EXPECT_EQ(result.notConnected, QList<QString>{"FILM_A"});
    // With the drive's lists gone, a comparison would find each file on B only. B alone is sound,
    // so the day passes.
    EXPECT_EQ(result.crossMismatches, QList<QString>());
    EXPECT_TRUE(result.passed());
}

TEST_F(DayCloseTests, ADriveThatHangsKeepsNobodyWaiting) {
    NEEDS_DISKS();
    TestDrive good({.name = "GOOD"}), stuck({.name = "STUCK", .faulty = true});
    SystemVolumeProvider volumes;
    QList<CardRecord> records;
    const TestFile clip{"C1.MOV", 5'000'000};
    for (const QString& roll : QStringList{"A001", "A002"}) {
        CardRecord record{.roll = roll};
        for (const TestDrive* drive : {&good, &stuck}) {
            const VolumeInfo volume = *volumes.volumeFor(drive->path());
            TestFiles::make(drive->path(roll), {clip});
            TestHashLists::write(drive->path(roll), {clip});
            record.copies << VerifiedCopy{.volumeUUID = volume.uuid,
                                          .volumeName = volume.name,
                                          .physicalIdentity = volume.physicalIdentity,
                                          .rollPath = drive->path(roll),
                                          .pathInVolume = roll};
        }
        records << record;
    }
    const auto mounted = volumes.mountedVolumes();
    // Only the second drive hangs, 2'000'000 bytes into a clip of 5'000'000. Both rolls hold the
    // same clip.
    stuck.faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(clip, 2'000'000));
    const auto start = std::chrono::steady_clock::now();
    // The last argument is how long a drive may stay silent, here 2 s. The limit of 20 s leaves
    // room for the good drive's reads and still fails if the check waits for the stuck one.
    const DayCloseResult result =
        DayClose::check(records, mounted, nullptr, std::nullopt, nullptr, std::chrono::seconds(2));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    // Healed before the drives are taken down at the end of the test, so that no read is left
    // hanging.
    stuck.faults().heal();
    EXPECT_EQ(problems(result), QStringList({"mhl: A001 on STUCK: drive does not respond",
                                             "mhl: A002 on STUCK: drive does not respond"}));
    // Two cards on two drives make four checks. A drive that does not respond still counts as
    // connected, and the good drive's copy of the same card is finished regardless.
    EXPECT_EQ(result.connectedChecks().size(), 4);
    EXPECT_TRUE(result.checks[0].passed());
}
