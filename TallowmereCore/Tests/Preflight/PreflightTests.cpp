/*
 * Checks the list of issues that Preflight draws up before a card is copied, and the write test it
 * relies on. The fixture builds destinations whose folders really exist in a temporary folder,
 * while size, file system and identity are made up, so one changed field brings out one issue.
 * Issues are mostly compared by their codes, in order. The write tests at the end work on real
 * folders and links, and partly on a mounted drive, because they are about what gets created on
 * disk.
 */
#include "Preflight/Preflight.h"

#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <sys/stat.h>

#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <thread>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"
#include "Preflight/WriteTest.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

constexpr quint64 gigabyte = 1'000'000'000;

struct Battery : PowerSource {
    explicit Battery(bool inUse) : inUse(inUse) {}
    bool isOnBattery() const override { return inUse; }
    const bool inUse;
};

class PreflightTests : public testing::Test {
protected:
    // Numbers in the messages follow the default locale, so it is fixed for the test and put back
    // afterwards.
    PreflightTests() { QLocale::setDefault(QLocale("en_US")); }
    ~PreflightTests() override { QLocale::setDefault(QLocale::system()); }

    // A healthy drive of 1 TB.
    PreflightDestination drive(const QString& name) const {
        // The mount point is the real one that holds the temporary folder, so that the write test
        // finds the drive mounted. The identity contains the name, so two drives count as separate
        // until a test says otherwise.
        VolumeInfo volume;
        volume.name = name;
        volume.mountPath = Mounts::holding(folder.path())->mountPoint;
        volume.physicalIdentity = "disk:" + name;
        volume.fileSystem = "exfat";
        volume.capacity = 1000 * gigabyte;
        volume.available = 900 * gigabyte;
        // Only the top folder is made here. Day1/A001 is left for the write test to create.
        QDir().mkpath(folder.path(name));
        return {folder.path(name + "/Day1/A001"), volume};
    }
    // Runs with mains power and a source whose volume is unknown, so neither adds an issue of its
    // own.
    QList<Issue> run(const QList<PreflightDestination>& destinations, const ScanResult& scan = {},
                     const PreflightOptions& options = {}) const {
        return Preflight(std::make_shared<Battery>(false))
            .run("/Volumes/CARD", std::nullopt, scan, destinations, options)
            .issues;
    }
    static QStringList codes(const QList<Issue>& issues) {
        QStringList codes;
        for (const Issue& issue : issues) codes << issue.code;
        return codes;
    }

    const TemporaryFolder folder;
};

ScanResult card(const QList<std::pair<QString, quint64>>& files) {
    ScanResult scan;
    for (const auto& [path, size] : files) scan.files << ScannedFile{path, size, {}, {}, 0};
    return scan;
}

}  // namespace

TEST_F(PreflightTests, FindsNothingWrongWithGoodDrives) {
    EXPECT_EQ(codes(run({drive("B1"), drive("B2")}, card({{"a.mov", 5 * gigabyte}}))), QStringList());
    // The write test leaves the destination folder in place but nothing in it, not even a hidden
    // file.
    EXPECT_TRUE(
        QDir(folder.path("B1/Day1/A001")).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
    EXPECT_TRUE(QFileInfo(folder.path("B2/Day1/A001")).isDir());
}

TEST_F(PreflightTests, ListsEveryProblemInOrder) {
    // The first size is 2^32 - 1 bytes, the largest file FAT32 can hold, and the second is one
    // byte more. The issue therefore names big.mov and not the clip before it. Together the files
    // need about 13.6 GB, more than the 10 GB free on B1.
    ScanResult scan =
        card({{"A/CLIP.MOV", 4'294'967'295}, {"big.mov", 4'294'967'296}, {"bigger.mov", 5 * gigabyte}});
    scan.directories = {"A", "a"};
    scan.symlinks = {"link"};
    scan.unreadable = {"1", "2", "3", "4", "5"};
    PreflightDestination first = drive("B1"), second = drive("B2");
    first.volume.available = 10 * gigabyte;
    first.volume.isReadOnly = true;
    first.volume.fileSystem = "msdos";
    first.volume.isInternal = true;
    second.volume.physicalIdentity = first.volume.physicalIdentity;
    // Makes the write test fail on B2, since Day1 cannot become a folder.
    TestFiles::write(folder.path("B2/Day1"), "a file in place of the folder");

    const Preflight preflight(std::make_shared<Battery>(true));
    // The source is the folder above the first destination, which gives "nested". B2 shares the
    // identity of the source volume, so "dest-on-source" appears for both.
    const PreflightResult result =
        preflight.run(folder.path("B1/Day1/"), first.volume, scan, {first, second}, {});
    EXPECT_FALSE(result.ok());
    // The first seven belong to B1 and the next two to B2, followed by those about all
    // destinations, the card and the computer. B1 gets no write test, as it is already known to be
    // unusable, and so its folder is never created.
    EXPECT_EQ(codes(result.issues),
              (QStringList{"space", "readonly", "fat32-4gb", "fs-fat32", "nested", "dest-on-source",
                           "dest-internal", "write-test", "dest-on-source", "same-physical", "name-conflict",
                           "battery", "symlinks", "unreadable"}));
    EXPECT_FALSE(QFileInfo::exists(first.folder));
    EXPECT_EQ(result.issues[2].path, "big.mov");
    EXPECT_EQ(result.issues[9].message.en,
              "“B1” and “B2” are on the same physical drive. That counts as one copy only.");
    // All five entries are counted, but only the first three are named.
    EXPECT_EQ(result.issues.last().message.de, "5 Einträge der Quelle sind nicht lesbar: 1, 2, 3");

    // Without destinations the checks of drives drop out, and those of the card and the battery
    // remain.
    EXPECT_EQ(codes(preflight.run("/Volumes/CARD", std::nullopt, scan, {}, {}).issues),
              (QStringList{"no-destination", "name-conflict", "battery", "symlinks", "unreadable"}));
}

TEST_F(PreflightTests, TellsTwoDrivesWithOneIdentifierFromTwoVolumesOfOneDrive) {
    // An identity has several parts, and one shared part is enough for "same-physical". The advice
    // to format comes only if the drives are different disks and share the "disk:" part: a new
    // identifier would tell those apart, but would not help with a shared serial number or with
    // two volumes of one disk.
    const struct {
        const char *disk, *identity;
        QStringList codes;
        bool areTwins;
    } cases[] = {
        {"sda", "disk:T|serial:1", {"same-physical"}, false},
        {"sdb", "disk:T|serial:2", {"same-physical"}, true},
        {"sdb", "disk:U|serial:1", {"same-physical"}, false},  // a dock, perhaps
        {"sdb", "disk:U|serial:2", {}, false},
    };
    PreflightDestination first = drive("B1"), second = drive("B2");
    first.volume.physicalDisks = {"sda"};
    first.volume.physicalIdentity = "disk:T|serial:1";
    for (const auto& entry : cases) {
        second.volume.physicalDisks = {entry.disk};
        second.volume.physicalIdentity = entry.identity;
        const QList<Issue> issues = run({first, second});
        EXPECT_EQ(codes(issues), entry.codes);
        if (!issues.isEmpty())
            EXPECT_EQ(issues.first().message.en.endsWith("Formatting “B2” here gives it one of its own."),
                      entry.areTwins);
    }
}

TEST_F(PreflightTests, ChecksSpaceWithItsReserve) {
    // The name contains %1 to show that it is not taken for a placeholder when the message is put
    // together.
    PreflightDestination target = drive("%1 B");
    const auto issue = [&](quint64 available, quint64 bytes, const PreflightOptions& options = {}) {
        target.volume.available = available;
        target.bytesToWrite = bytes;
        const QList<Issue> issues = run({target}, card({{"a", 1}}), options);
        return issues.isEmpty() ? Issue() : issues.first();
    };
    // The reserve is 2 % of the capacity, not of the card: 20 GB of 1000 GB, and with the 12 GB to
    // write that makes 32 GB.
    EXPECT_EQ(issue(30 * gigabyte, 12 * gigabyte).message,
              (LText{"Zu wenig Platz auf „%1 B“: 30 GB frei, 32 GB nötig (mit 2 % Reserve).",
                     "Not enough space on “%1 B”: 30 GB free, 32 GB needed (incl. 2 % reserve)."}));
    // 60 GB free less 20 GB leave 40 GB of 1000 GB, so the drive is 96 % full. With 70 GB free it
    // would be 95 %, which brings no warning.
    const Issue nearlyFull = issue(60 * gigabyte, 20 * gigabyte);
    EXPECT_EQ(nearlyFull.severity, Severity::warning);
    EXPECT_TRUE(nearlyFull.message.en.startsWith("“%1 B” is 96 % full with this card."));
    // Nothing at all is left here, yet the message stops at 99 %. The reserve is off, as otherwise
    // this would be a lack of space.
    EXPECT_TRUE(issue(20 * gigabyte, 20 * gigabyte, {.reserveFraction = 0}).message.en.contains("99 %"));
    EXPECT_EQ(issue(70 * gigabyte, 20 * gigabyte).code, "");
    // Adding the reserve to the largest number would overflow to a small one and seem to fit.
    EXPECT_EQ(issue(900 * gigabyte, ~quint64(0)).code, "space");
    // An unknown capacity must not lead to a division by zero or to a warning.
    target.volume.capacity = 0;
    EXPECT_EQ(issue(0, 0).code, "");
}

TEST_F(PreflightTests, FindsNamesThatADriveTakesForOne) {
    // The first pair differs in case only, the second in how the accent is encoded, as one
    // character or as a letter with a combining mark. The same path twice is no conflict. Each
    // issue carries the path of the later name.
    const ScanResult scan = card({{"A001/CLIP.MOV", 1},
                                  {"a001/clip.mov", 1},
                                  {"caf\u00e9", 1},
                                  {"cafe\u0301", 1},
                                  {"same", 1},
                                  {"same", 1}});
    const QList<Issue> issues = Preflight::nameConflicts(scan);
    ASSERT_EQ(issues.size(), 2);
    EXPECT_EQ(issues[0].path, "a001/clip.mov");
    EXPECT_TRUE(issues[0].message.en.startsWith("Name conflict: “A001/CLIP.MOV” and “a001/clip.mov” differ"));
    EXPECT_EQ(issues[1].path, "cafe\u0301");
}

TEST_F(PreflightTests, TakesADiskImageForTheDriveThatHoldsIt) {
    NEEDS_DISKS();
    const TestDrive image;
    SystemVolumeProvider volumes;
    const auto inside = volumes.volumeFor(image.path()), outside = volumes.volumeFor(folder.path());
    ASSERT_TRUE(inside && outside);
    // Copies on an image and on the disk that stores it would be lost together, so both get one
    // key unless the option keeps them apart.
    EXPECT_EQ(Preflight::physicalKey(*inside, {}), Preflight::physicalKey(*outside, {}));
    const PreflightOptions separate{.treatDiskImagesAsSeparateDevices = true};
    EXPECT_NE(Preflight::physicalKey(*inside, separate), Preflight::physicalKey(*outside, separate));
}

TEST(WriteTest, NeverFollowsALinkOutOfTheDrive) {
    const TemporaryFolder folder;
    QDir().mkpath(folder.path("B1"));
    QDir().mkpath(folder.path("elsewhere"));
    ASSERT_TRUE(QFile::link(folder.path("elsewhere"), folder.path("B1/Film")));
    // The path lies within the drive by its name only. Creating A001 through the link would put it
    // into the other folder, which has to stay empty.
    EXPECT_TRUE(writeTest(folder.path("B1/Film/A001"), {folder.path("B1")}).has_value());
    EXPECT_TRUE(QDir(folder.path("elsewhere")).isEmpty());
}

TEST(WriteTest, SaysWhatHelpsWithoutTheRightToWrite) {
    const TemporaryFolder folder;
    chmod(folder.path().toUtf8(), 0555);
    std::optional<QString> reason;
    // On Linux setfsuid changes only the calling thread, so the rest of the test keeps its rights.
    // The join makes the reason ready to read.
    std::thread([&] {
        setfsuid(65534);  // root may write everywhere, nobody may not
        reason = writeTest(folder.path("A001"), {folder.path()});
    }).join();
    // Put back so that the temporary folder can be deleted.
    chmod(folder.path().toUtf8(), 0755);
    ASSERT_TRUE(reason);
    EXPECT_FALSE(reason->contains("writetest")) << qPrintable(*reason);
}

TEST(WriteTest, NeverWritesBesideAnUnmountedDrive) {
    const QString missing = "/media/vasterline-test-nobody/B1";
    // Neither the mount point nor its parent exists. Creating them would put the copy on the
    // system disk.
    EXPECT_TRUE(writeTest(missing + "/Day1", {missing}).has_value());
    EXPECT_FALSE(QFileInfo::exists(missing));

    NEEDS_DISKS();
    TestDrive drive({.fileSystem = "exfat"});
    const QString roll = drive.path("Day1/A001");
    EXPECT_EQ(writeTest(roll, {drive.path()}), std::nullopt);
    EXPECT_TRUE(QDir(roll).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
    // The same destination passed a moment ago. Once the drive is gone, its path must not be
    // created again on the disk below.
    drive.eject();
    EXPECT_TRUE(writeTest(roll, {drive.path()}).has_value());
    EXPECT_FALSE(QFileInfo::exists(roll));
}
