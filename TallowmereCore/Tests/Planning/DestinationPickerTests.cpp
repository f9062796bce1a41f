/*
 * Checks which volumes are refused as backup destinations, which are taken for cards, and which
 * ones are chosen for a project and in what order. Most volumes are plain VolumeInfo values that
 * start as a healthy drive and get one change; where the content matters, the mount path is a
 * temporary folder. Notes made with noteCards and noteDrives stay with DestinationPicker and
 * change later answers for the same volume ID. The order of calls within a test therefore matters,
 * and a new test should use IDs of its own.
 */
#include "Planning/DestinationPicker.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

namespace {

constexpr quint64 GB = 1'000'000'000;

// Name, ID and physical identity all come from one string, so tests can list drives by name, and
// two names mean two disks unless a test overrides physicalIdentity.
VolumeInfo drive(const QString& name) {
    return {.mountPath = "/Volumes/" + name,
            .name = name,
            .uuid = name,
            .fileSystem = "apfs",
            .physicalIdentity = "disk:" + name,
            .capacity = 4000 * GB,
            .available = 2000 * GB};
}

// A drive that can really be read.
VolumeInfo image(const TemporaryFolder& folder, const QString& uuid) {
    // Volumes made from the same folder share its content and mount path. They count as disk
    // images, so callers that want them accepted have to allow images.
    VolumeInfo volume = drive(uuid);
    volume.mountPath = folder.path();
    volume.isDiskImage = true;
    return volume;
}

TEST(DestinationPicker, SaysWhyADriveIsRefused) {
    const auto with = [](auto change) {
        VolumeInfo volume = drive("reasons");
        change(volume);
        return volume;
    };
    // Each case spoils one property of a healthy drive. The first spoils two and so fixes the
    // order: a missing ID is named before the internal disk. The last changes nothing and must
    // give no reason.
    const std::pair<VolumeInfo, const char*> cases[] = {
        {with([](auto& v) { v.uuid.reset(), v.isInternal = true; }),
         "has no volume ID and cannot be recognised safely"},
        {with([](auto& v) { v.isInternal = true; }), "the Mac's internal disk"},
        {with([](auto& v) { v.isTimeMachine = true; }), "Time Machine disk"},
        {with([](auto& v) { v.isRemovable = true; }), "card or card reader"},
        {with([](auto& v) { v.deviceVendor = "ProGrade"; }), "card or card reader"},
        {with([](auto& v) { v.isReadOnly = true; }), "write-protected"},
        {with([](auto& v) { v.isDiskImage = true; }), "disk image"},
        {with([](auto& v) { v.mountPath = "/srv/x"; }), "not a normal drive"},
        {with([](auto& v) { v.capacity = 31 * GB; }), "smaller than 32 GB (stick or card)"},
        {with([](auto&) {}), ""},
    };
    for (const auto& [volume, reason] : cases)
        EXPECT_EQ(DestinationPicker::exclusionReason(volume, false).value_or(LText()).en, reason);
    // This has to come after the loop: the cases there use the same ID, and the unchanged drive
    // would be refused once it is noted as a card.
    DestinationPicker::noteCards({"reasons"});
    EXPECT_EQ(DestinationPicker::exclusionReason(drive("reasons"), false)->en, "was copied as a card before");

    const TemporaryFolder folder;
    const VolumeInfo volume = image(folder, "with camera folders");
    // Folders that systems create by themselves do not stop a drive from being blank. A film
    // folder does, but the drive stays a candidate; only a camera folder such as DCIM rules it
    // out.
    TestFiles::make(folder.path(), {{"System Volume Information/"}, {".Trashes/"}});
    EXPECT_TRUE(DestinationPicker::isBlank(volume));
    TestFiles::make(folder.path(), {{"Film_DT01/"}});
    EXPECT_FALSE(DestinationPicker::isBlank(volume));
    EXPECT_TRUE(DestinationPicker::isCandidate(volume, true, {}));
    EXPECT_FALSE(DestinationPicker::isCandidate(volume, true, {"with camera folders"}));
    TestFiles::make(folder.path(), {{"DCIM/"}});
    EXPECT_FALSE(DestinationPicker::isCandidate(volume, true, {}));

    // One that has taken backups may also have been in a camera, or its twin was.
    DestinationPicker::noteDrives({"reasons", "with camera folders"});
    EXPECT_FALSE(DestinationPicker::exclusionReason(drive("reasons"), false));
    EXPECT_TRUE(DestinationPicker::isCandidate(volume, true, {}));
}

// Screens ask every few seconds. Each question would leave a thread behind.
TEST(DestinationPicker, AsksASilentDriveOnceWhetherItIsBlank) {
    NEEDS_DISKS();
    TestDrive silent({.name = "SILENT", .faulty = true});
    silent.eject();
    silent.connect();
    // The fault comes after connecting, because mounting has to read the drive too.
    silent.faults().strike(Fault::Hang, Transfer::Read);
    const VolumeInfo volume{.mountPath = silent.path()};
    EXPECT_FALSE(DestinationPicker::isBlank(volume));
    // Only the second question is timed. The first may have to wait for the hanging read, and the
    // second must not wait again.
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(DestinationPicker::isBlank(volume));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
    silent.faults().heal();
}

TEST(DestinationPicker, TellsCardsFromDrives) {
    const TemporaryFolder folder;
    VolumeInfo share = image(folder, "share");
    share.isDiskImage = false;
    share.uuid.reset();
    EXPECT_FALSE(DestinationPicker::cardReason(share));
    TestFiles::make(folder.path(), {{"DCIM/"}});
    EXPECT_TRUE(DestinationPicker::cardReason(share));
    // The folder still holds DCIM, but unlike the share this volume has an ID and counts as a disk
    // image, and it gets no card reason until its ID is noted.
    VolumeInfo volume = image(folder, "copied before");
    EXPECT_FALSE(DestinationPicker::cardReason(volume));
    DestinationPicker::noteCards({"copied before"});
    EXPECT_TRUE(DestinationPicker::cardReason(volume));
}

TEST(DestinationPicker, ChoosesTheBestOfEachDrive) {
    const TemporaryFolder folder;
    const auto fresh = [&](const char* name) { return image(folder, name); };
    // B2 becomes a second partition on the disk of B. P2 has only 30 of 4000 GB left.
    VolumeInfo partition = fresh("B2"), full = fresh("P2");
    partition.physicalIdentity = "disk:B";
    full.available = 30 * GB;
    Project project("Film");
    project.destinations = {{.volumeUUID = "P"}, {.volumeUUID = "P2"}};
    const QList<VolumeInfo> volumes{fresh("A"), fresh("B"), partition, full, fresh("P"), fresh("old")};

    DestinationPicker::Choice choice{.fresh = {"A", "B2", "B"}, .allowDiskImages = true, .count = 9};
    // The lambda refers to choice, so each later call sees the changes made to it in between.
    const auto names = [&] {
        QStringList names;
        for (const VolumeInfo& volume : DestinationPicker::choose(project, volumes, choice))
            names << volume.name;
        return names;
    };
    // The project's own destinations come first, even P2 with little room. B comes before A, the
    // reverse of their order in fresh, and B2 is left out because B is on the same disk. "old" is
    // in neither list.
    EXPECT_EQ(names(), (QStringList{"P", "P2", "B", "A"}));
    choice.never = {"P"};
    // The count includes the project's destinations: P2 takes one of the two places, which leaves
    // one for B.
    choice.count = 2;
    EXPECT_EQ(names(), (QStringList{"P2", "B"}));
    // The volumes all have this folder as their mount path, so excluding it leaves none.
    choice.exclude = {folder.path()};
    EXPECT_TRUE(names().isEmpty());
}

TEST(DestinationPicker, AVolumeThatCannotBeReadMayBeACard) {
    VolumeInfo volume = drive("unreadable");  // nothing is mounted there
    Project project("Film");
    const DestinationPicker::Choice choice{.fresh = {"unreadable"}};
    EXPECT_TRUE(DestinationPicker::choose(project, {volume}, choice).isEmpty());
    EXPECT_FALSE(DestinationPicker::exclusionReason(volume, false));  // a sleeping drive stays in the lists
    // As a destination of the project the same unreadable volume is chosen; the doubt only counts
    // against a fresh one.
    project.destinations = {{.volumeUUID = "unreadable"}};
    EXPECT_EQ(DestinationPicker::choose(project, {volume}, choice).size(), 1);
}

TEST(DestinationPicker, CountsTheRoom) {
    VolumeInfo volume = drive("room");
    volume.fileSystem = "exfat";
    const auto holds = [&](quint64 capacity, quint64 available) {
        volume.capacity = capacity;
        volume.available = available;
    };
    // Some room must stay free after the copy: 30 - 15 leaves 15 GB of 1000, which is too little,
    // while 45 - 15 leaves 30, which is enough.
    holds(1000 * GB, 30 * GB);
    EXPECT_TRUE(DestinationPicker::isFull(volume, 15 * GB));
    holds(1000 * GB, 45 * GB);
    EXPECT_FALSE(DestinationPicker::isFull(volume, 15 * GB));
    // Adding a reserve to the largest number would wrap round to a small one and make the drive
    // look roomy.
    EXPECT_TRUE(DestinationPicker::isFull(volume, std::numeric_limits<quint64>::max()));
    // With 4000 GB the limit is exactly 100 GB free, and one byte less is full. The 4 GB image
    // below shows that this reserve cannot be the same for every size.
    holds(4000 * GB, 100 * GB);
    EXPECT_FALSE(DestinationPicker::isFull(volume, 0));
    holds(4000 * GB, 100 * GB - 1);
    EXPECT_TRUE(DestinationPicker::isFull(volume, 0));
    holds(4 * GB, 4 * GB);  // a disk image
    EXPECT_FALSE(DestinationPicker::isFull(volume, 3 * GB));
    EXPECT_TRUE(DestinationPicker::isFull(volume, 4 * GB));
    // Half a GB used on a 2000 GB exFAT drive asks for a click, 2 GB used does not. At 4000 GB
    // even an empty drive does not.
    holds(2000 * GB, 1999 * GB + GB / 2);
    EXPECT_TRUE(DestinationPicker::needsClick(volume));
    holds(2000 * GB, 1998 * GB);
    EXPECT_FALSE(DestinationPicker::needsClick(volume));
    holds(4000 * GB, 4000 * GB);
    EXPECT_FALSE(DestinationPicker::needsClick(volume));
}

}  // namespace
