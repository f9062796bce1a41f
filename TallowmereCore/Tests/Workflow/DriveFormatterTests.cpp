/*
 * Tests which disks may be formatted: plan() gives either what would be lost or a reason to
 * refuse, and erase() looks again before it formats. The fixture describes one disk twice, as
 * volumes in Volumes and as partitions in FakeDisks, while the files lie in real folders. A test
 * changes one of these and asks for the refusal; an empty one means that the disk may be erased.
 * Formatting itself is seen only as an entry in the actions of FakeDisks.
 */
#include "Workflow/DriveFormatter.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>
#include <QScopeGuard>

#include "Kit/FakeDisks.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Planning/DestinationPicker.h"
#include "Platform/DriveWriter.h"

namespace {

// Gives out the list that the tests edit. A mount path that isn't in it has no info, which the
// formatter takes for a drive that doesn't answer.
class Volumes : public VolumeProvider {
public:
    QList<VolumeInfo> mountedVolumes() override { return volumes; }
    std::optional<VolumeInfo> volumeFor(const QString&) override { return std::nullopt; }
    std::optional<VolumeInfo> info(const QString& mountPath) override {
        for (const VolumeInfo& volume : volumes)
            if (volume.mountPath == mountPath) return volume;
        return std::nullopt;
    }

    QList<VolumeInfo> volumes;
};

// A disk with the volumes ONE and TWO, which are folders that lie where drives are mounted.
class DriveFormatterTests : public testing::Test {
protected:
    void SetUp() override {
        NEEDS_DISKS();
        place.emplace();
        for (const char* name : {"ONE", "TWO"}) {
            TestFiles::make(place->path(), {{u"%1/lost+found/"_s.arg(name)}});
            // Capacity less free space is 100 bytes on each volume. Both name the same physical
            // disk, so a plan for ONE has to account for TWO as well.
            volumes->volumes << VolumeInfo{.mountPath = place->path(name),
                                           .name = name,
                                           .uuid = name,
                                           .fileSystem = "exfat",
                                           .physicalDisks = {"sdb"},
                                           .physicalIdentity = "disk:b",
                                           .capacity = 2'000'000'000'000,
                                           .available = 1'999'999'999'900};
        }
        showDisks();
    }

    // Passes on the mount paths as they are now, so it has to run again after TWO was moved to
    // another drive.
    void showDisks() {
        disks.add({.name = "sdb", .wholeDisk = "sdb", .physicalDisks = {"sdb"}, .medium = 7});
        for (const VolumeInfo& volume : volumes->volumes)
            disks.add({.name = "sdb" + volume.name,
                       .wholeDisk = "sdb",
                       .physicalDisks = {"sdb"},
                       .volumeName = volume.name,
                       .mountPath = volume.mountPath});
    }

    std::variant<DriveFormatter::Plan, LText> ask() {
        return formatter.plan(volumes->volumes[0], {}, "Serie A", 2);
    }
    // For tests that expect a plan: std::get throws when the answer is a refusal.
    DriveFormatter::Plan plan() { return std::get<DriveFormatter::Plan>(ask()); }
    std::string refusal() {
        const auto answer = ask();
        const auto* reason = std::get_if<LText>(&answer);
        return reason ? reason->en.toStdString() : "";
    }
    QStringList formatted() const { return disks.actions().filter("format"); }

    const TemporaryFolder support;
    std::optional<TestDrive> place;
    FakeDisks disks;
    const std::shared_ptr<Volumes> volumes = std::make_shared<Volumes>();
    // Members are set up in the order they stand here, so support and volumes have to come before
    // the context, and the context before the formatter.
    const ContextPtr context = std::make_shared<TallowmereContext>(
        std::make_shared<ProjectStore>(support.path("projects.json")),
        std::make_shared<History>(support.path("history.json")),
        std::make_shared<JobStore>(support.path("Jobs")), volumes, std::make_shared<SystemClock>(), nullptr);
    const DriveFormatter formatter{.context = context};
};

TEST_F(DriveFormatterTests, SaysWhatWouldBeLost) {
    // Twelve names, written backwards: the sample must be sorted, end after eight and leave out
    // the two that begin with a dot.
    for (const char* name : {"j", "i", "h", "g", "f", "e", "d", "c", "b", "a", ".hidden", "._a"})
        TestFiles::write(place->path(u"ONE/"_s + name), "notes");
    const DriveFormatter::Plan plan = this->plan();
    EXPECT_EQ(plan.wholeDisk, "sdb");
    EXPECT_EQ(plan.newName, DriveFormat().name("Serie A", 2));
    EXPECT_EQ(plan.otherVolumes, volumes->volumes.mid(1));
    // 2'000'000'000'000 - 1'999'999'999'900 = 100, from the volume's own numbers and for ONE
    // alone; both volumes together would give 200.
    EXPECT_EQ(plan.usedBytes, 100u);
    EXPECT_EQ(plan.sample, QStringList({"a", "b", "c", "d", "e", "f", "g", "h"}));
}

// Everything on the disk is erased, so every rule holds for all of it.
TEST_F(DriveFormatterTests, RefusesWhateverIsNoBackupDrive) {
    DestinationPicker::noteCards({"CARD"});
    GlobalSettings settings;
    settings.neverDestination = {"NEVER"};
    context->setGlobal(settings);
    // Where a case sets two flags, the order of the rules shows: an internal drive is called
    // internal even with a Time Machine backup on it, and a removable disk image isn't taken for a
    // card.
    const struct {
        std::string reason;
        std::function<void(VolumeInfo&)> change;
    } cases[] = {
        {"is an internal drive.",
         [](VolumeInfo& volume) { volume.isInternal = volume.isTimeMachine = true; }},
        {"is a card or sits in a card reader.", [](VolumeInfo& volume) { volume.isRemovable = true; }},
        {"was copied as a card before.", [](VolumeInfo& volume) { volume.uuid = "CARD"; }},
        {"is a Time Machine backup.", [](VolumeInfo& volume) { volume.isTimeMachine = true; }},
        {"is a disk image.", [](VolumeInfo& volume) { volume.isDiskImage = volume.isRemovable = true; }},
        {"is not an external drive.", [](VolumeInfo& volume) { volume.mountPath = "/home"; }},
        {"is marked “never a destination”", [](VolumeInfo& volume) { volume.uuid = "NEVER"; }},
        {"spans several disks (RAID).", [](VolumeInfo& volume) { volume.physicalDisks << "sdc"; }},
    };
    EXPECT_EQ(refusal(), "");
    for (const auto& [reason, change] : cases)
        for (VolumeInfo& volume : volumes->volumes) {
            // Each change is undone right away, so a reason can't come from an earlier case. The
            // loop also changes TWO while ONE is fine, and the text must then name TWO.
            const VolumeInfo before = volume;
            change(volume);
            EXPECT_TRUE(refusal().starts_with("“" + before.name.toStdString() + "” " + reason)) << refusal();
            volume = before;
        }
    volumes->volumes[0].uuid.reset();  // nobody could tell it from another one later
    EXPECT_TRUE(refusal().starts_with("“ONE” has no identifier (UUID).")) << refusal();
}

TEST_F(DriveFormatterTests, RefusesWhatIsNotMountedForPeople) {
    // A partition that no volume stands for. Adding the same name again puts the new description
    // in place of the old one, so the steps build on one another.
    DiskInfo part{.name = "sdb3", .wholeDisk = "sdb", .physicalDisks = {"sdb"}, .size = 200 << 20};
    disks.add(part);
    EXPECT_TRUE(refusal().starts_with("“sdb3” lies on the same disk. It is not mounted")) << refusal();
    // A partition of this type may stay unmounted without stopping the plan.
    part.partitionType = "c12a7328-f81f-11d2-ba4b-00a0c93ec93b";
    disks.add(part);
    EXPECT_EQ(refusal(), "");
    // The type excuses it only as long as it isn't mounted.
    part.mountPath = "/boot/efi";
    disks.add(part);
    EXPECT_EQ(refusal(), "“sdb3” is not an external drive.");
    part.mountPath = "/media/silent";  // no list of volumes has it
    disks.add(part);
    EXPECT_EQ(refusal(), "“sdb3” does not answer and cannot be checked.");
}

TEST_F(DriveFormatterTests, RefusesDrivesWithFootage) {
    const std::string history = "According to the history, “%1” holds copies of cards.";
    const std::string unreadable = "“%1” cannot be read completely";
    // Returns a step for the table below. The path is copied into it, as the reference would be
    // gone by the time the step runs. Without a path the copy may lie anywhere, so a single
    // notes.txt is enough to refuse; with one, its folder has to be there.
    const auto copyAt = [&](const std::optional<QString>& path) {
        return [this, path](const QString& volume) {
            CardRecord card{.status = CardStatus::verified};
            card.copies << VerifiedCopy{.volumeUUID = volume, .pathInVolume = path};
            context->history->upsert(card);
        };
    };
    // The job says where the copy was going. Empty folders there are no loss, but a part of a clip
    // is.
    const auto startedCopy = [&](const QString& volume) {
        JobState job;
        job.destinations << DestinationState{.rootPath = place->path(volume) + "/Film/A001",
                                             .volumeUUID = volume,
                                             .volumeMountPath = place->path(volume)};
        context->jobs->save(job, true);
        context->history->upsert({.jobIDs = {job.id}, .status = CardStatus::partial});
    };
    // No job is saved under this ID, so rollFolder has to tell where to look: Film/A002 beside it
    // may go, Film/A001 with a part of a clip may not.
    const auto startedWithoutJob = [&](const QString&) {  // its file can't be read
        context->history->upsert({.jobIDs = {QUuid::createUuid()},
                                  .status = CardStatus::partial,
                                  .rollFolder = QList<QString>{"Film", "A001"}});
    };
    // Projects aren't taken out again after a case, so the cases with one stand at the end of the
    // table.
    const auto project = [&](const QString& volume) {
        Project project("Serie A");
        project.destinations << ProjectDestination{.volumeUUID = volume};
        context->projects->add(project, false);
    };
    // A name ending in a slash is made as a folder, another one as a file. %1 in the reason stands
    // for the volume.
    const struct {
        std::string reason;  // none: it may be erased
        QString file;
        std::function<void(const QString& volume)> prepare;
    } cases[] = {
        {"", "Film/notes.txt", copyAt("Film/A001")},
        {"", "Film", copyAt("Film/A001")},  // now a file
        {history, "Film/A001/", copyAt("Film/A001")},
        {history, "notes.txt", copyAt(std::nullopt)},
        {"", "Film/A001/CLIP/", startedCopy},
        {history, "Film/A001/CLIP/.C1.MXF.1.tmpart", startedCopy},
        {"", "Film/A002/notes.txt", startedWithoutJob},
        {history, "Film/A001/CLIP/.C1.MXF.1.tmpart", startedWithoutJob},
        {"“%1” holds camera folders.", "DCIM/", {}},
        {"“%1” holds clips like a card: C0001.MP4.", "C0001.MP4", {}},
        {"", "$RECYCLE.BIN/C0001.MP4", {}},
        {"", "Music/01.mp3", {}},
        {"", "Photos/DSC_0001.JPG", {}},
        {"“%1” holds backups with MHL.", "a/b/c/ASCMHL/", {}},
        {"“%1” holds backups of project “Serie A”.", "a/ascmhl/", project},
        {"“%1” holds clips like a card: a/b/c/A001_C001.braw.", "a/b/c/A001_C001.braw", project},
    };
    for (const auto& [reason, file, prepare] : cases)
        for (const QString volume : {"ONE", "TWO"}) {
            const QString path = place->path(volume) + '/' + file;
            if (file.endsWith('/'))
                QDir().mkpath(path);
            else
                TestFiles::write(path, "film");
            if (prepare) prepare(volume);
            const QString expected = QString::fromStdString(reason).replace("%1", volume);
            if (reason.empty())
                EXPECT_EQ(refusal(), "") << path.toStdString();
            else
                EXPECT_TRUE(refusal().starts_with(expected.toStdString())) << refusal();
            // Only the first part of the path is removed, with all below it: Film for
            // Film/A001/CLIP/. One of the two lines does the work, depending on whether that is a
            // folder or a file.
            QDir(place->path(volume) + '/' + file.section('/', 0, 0)).removeRecursively();
            QFile::remove(place->path(volume) + '/' + file.section('/', 0, 0));
            // The cards have to go, or the copy noted for this case would count in the next one.
            context->history->update([](HistoryData& data) { data.cards.clear(); });
        }

    // Others than root can't read everything. Only the system's own folders don't matter.
    QDir().mkpath(place->path("TWO/private"));
    for (const char* folder : {"ONE/lost+found", "TWO/private"})
        QFile::setPermissions(place->path(folder), QFile::ReadOwner | QFile::ExeOwner);
    {
        ASSERT_EQ(seteuid(65534), 0);
        // Root has to be back before the folder is removed below, and the guard sees to it when
        // the block is left.
        const auto root = qScopeGuard([] { EXPECT_EQ(seteuid(0), 0); });
        EXPECT_TRUE(refusal().starts_with("“TWO” cannot be read completely")) << refusal();
    }
    QDir(place->path("TWO/private")).removeRecursively();
    EXPECT_EQ(refusal(), "");
}

TEST_F(DriveFormatterTests, RefusesADriveThatHangs) {
    TestDrive drive({.name = "SLOW", .faulty = true});
    TestFiles::write(drive.path("a-folder-with-a-name-of-its-own/notes.txt"), "notes");
    drive.eject();
    drive.connect();
    // TWO now lies on the drive that can hang but keeps its name; the plan is still asked for ONE.
    volumes->volumes[1].mountPath = drive.path();
    showDisks();
    drive.faults().strike(Fault::Hang, Transfer::Read, "a-folder-with-a-name-of-its-own");
    const auto answer = DriveFormatter{.context = context, .patience = std::chrono::seconds(1)}.plan(
        volumes->volumes[0], {}, "Serie A", 1);
    // Healed before the ASSERT, which would leave the test and skip it.
    drive.faults().heal();
    ASSERT_TRUE(std::holds_alternative<LText>(answer));
    EXPECT_EQ(std::get<LText>(answer).en, "“TWO” does not answer and cannot be checked.");
}

TEST_F(DriveFormatterTests, ErasesOnlyWhatWasShown) {
    const DriveFormatter::Plan plan = this->plan();
    const auto erase = [&] { return formatter.erase(plan).value_or(LText()).en.toStdString(); };
    // Each of these makes ONE differ from the drive in the plan in a single point, and one point
    // has to be enough.
    const std::function<void(VolumeInfo&)> changes[] = {
        [](VolumeInfo& volume) { volume.uuid = "THREE"; },
        [](VolumeInfo& volume) { volume.uuid.reset(); },
        [](VolumeInfo& volume) { volume.physicalDisks = {"sdc"}; },
        [](VolumeInfo& volume) { volume.capacity /= 2; },
        [](VolumeInfo& volume) { volume.deviceSerial = "4711"; },
        [](VolumeInfo& volume) { volume.physicalIdentity = "disk:c"; },
        [](VolumeInfo& volume) { volume.mountPath += "2"; },
    };
    const QList<VolumeInfo> before = volumes->volumes;
    for (const auto& change : changes) {
        change(volumes->volumes[0]);
        EXPECT_TRUE(erase().starts_with("The drive changed since")) << erase();
        volumes->volumes = before;
    }
    volumes->volumes[1].uuid = "THREE";
    EXPECT_TRUE(erase().starts_with("The drive changed since")) << erase();
    volumes->volumes = before;

    // A card was copied there while the question was open.
    QDir().mkpath(place->path("TWO/Film/A001"));
    CardRecord card;
    card.copies << VerifiedCopy{.volumeUUID = "TWO", .pathInVolume = "Film/A001"};
    context->history->upsert(card);
    // The folder is new as well, but the history's reason comes first.
    EXPECT_TRUE(erase().starts_with("According to the history, “TWO”")) << erase();
    QDir(place->path("TWO/Film")).removeRecursively();
    // Or somebody put anything else there.
    TestFiles::write(place->path("TWO/notes.txt"), "notes");
    EXPECT_TRUE(erase().starts_with("The drive changed since")) << erase();
    QFile::remove(place->path("TWO/notes.txt"));
    // The other way round: no new file, but the used space grows from 100 to 1'073'741'924 bytes.
    volumes->volumes[1].available -= 1 << 30;
    EXPECT_TRUE(erase().starts_with("The drive changed since")) << erase();
    volumes->volumes = before;
    {
        // While this writer exists the disk may not be erased; the block ends it before the next
        // step.
        const DriveWriter writer(place->path("TWO/Film"));
        EXPECT_TRUE(erase().starts_with("The drive changed since")) << erase();
    }
    CancelToken needed;
    needed.cancel();
    // A token that was cancelled beforehand gives a reason too. Up to here nothing has come as far
    // as formatting.
    EXPECT_TRUE(formatter.erase(plan, needed));
    EXPECT_EQ(formatted(), QStringList());

    disks.setFailure("sdb", " in use\n");
    EXPECT_EQ(erase(), "Formatting failed: in use");
    disks.setFailure("sdb", std::nullopt);
    EXPECT_EQ(erase(), "");
    // The same plan still holds after the failed try, and it is the whole disk that gets
    // formatted, TWO included.
    EXPECT_EQ(formatted().last(), "format sdb exfat " + plan.newName);
}

// Stays the last one: what is lost is lost for the whole process.
TEST_F(DriveFormatterTests, RefusesEverythingWithoutTheHistory) {
    EXPECT_EQ(refusal(), "");
    TestFiles::write(support.path("lost/history.json"), "{");
    // This history isn't the one in the context, and the formatter refuses all the same.
    const History lost(support.path("lost/history.json"));
    EXPECT_TRUE(refusal().starts_with("The history or the projects could not be loaded")) << refusal();
}

}  // namespace
