/*
 * Checks which drives a project gets for the next card, with made-up volumes and a project store
 * in a temporary folder. A volume is connected, may be marked as newly plugged in, and
 * AutoDestinations then rewrites the stored list of the project, which the helpers read back. The
 * marks last for the whole test, so a drive marked once can be chosen in each later step. Tests
 * with cameras also use FakeDisks, where plugging a drive in again gives it another medium number.
 */
#include "Automation/AutoDestinations.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/Cameras.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Planning/QuickCardCheck.h"

namespace {

constexpr quint64 GB = 1'000'000'000;

class AutoDestinationsTest : public testing::Test {
protected:
    const TemporaryFolder folder;
    const std::shared_ptr<FakeVolumes> volumes = std::make_shared<FakeVolumes>();
    TallowmereContext context{std::make_shared<ProjectStore>(folder.path(u"projects.json"_s)),
                              std::make_shared<History>(folder.path(u"history.json"_s)),
                              std::make_shared<JobStore>(folder.path(u"Jobs"_s)),
                              volumes,
                              std::make_shared<SystemClock>(),
                              nullptr};
    QueueFacts facts;
    Project project{u"Film"_s};

    // connect() makes every volume a disk image, and with this setting each of them can count as a
    // drive of its own.
    void SetUp() override { context.setTreatDiskImagesAsSeparateDevices(true); }

    VolumeInfo connect(const QString& name, const std::function<void(VolumeInfo&)>& change = {}) {
        VolumeInfo volume;
        volume.name = name;
        // Name, identifier and physical identity are the same text, so a name stands for one
        // drive, and connecting it again replaces what was known about it.
        volume.uuid = name;
        volume.physicalIdentity = name;
        volume.mountPath = folder.path(name);
        volume.isDiskImage = true;
        volume.capacity = volume.available = 1000 * GB;
        // Applied before the folder is made and the volume is announced, so a test can change each
        // of the values above.
        if (change) change(volume);
        QDir().mkpath(volume.mountPath);
        volumes->set(volume);
        return volume;
    }

    void plugIn(const QString& name) {
        connect(name);
        facts.addFreshDrive(name);
        // Assigned at once and without any need for space, so the drive finds its place before the
        // size of a card is known.
        AutoDestinations::assign(context, facts, project.id, 0);
    }
    Project stored() const { return *context.projects->project(project.id); }
    // Where the next card goes.
    QStringList next() {
        AutoDestinations::assign(context, facts, project.id, 0);
        QStringList names;
        // Only drives that are connected and usable are listed, so one that is away can keep its
        // place in the project and still be absent here. Sorting makes the result independent of
        // the order in the project.
        for (const MountedDestination& drive : context.mountedDestinations(stored()))
            names << drive.destination.name;
        names.sort();
        return names;
    }

    // What the project's list becomes.
    QStringList assign(const QStringList& before, quint64 need = 0) {
        project.destinations.clear();
        for (const QString& name : before) {
            ProjectDestination drive;
            drive.volumeUUID = drive.name = name;
            // Marks the drives that were there before: a drive that stays has to keep its
            // location, while a new one starts with an empty one.
            drive.location = u"Safe"_s;
            project.destinations << drive;
        }
        context.projects->add(project, true);
        context.projects->update(project);
        const bool hasChanged = AutoDestinations::assign(context, facts, project.id, need);
        QStringList after;
        const Project stored = *context.projects->project(project.id);
        for (const ProjectDestination& drive : stored.destinations) {
            after << drive.volumeUUID;
            EXPECT_EQ(drive.location, before.contains(drive.volumeUUID) ? u"Safe"_s : QString());
        }
        // The returned value must tell exactly whether the list has changed, the order included.
        EXPECT_EQ(hasChanged, after != before);
        return after;
    }
};

TEST_F(AutoDestinationsTest, TakesNewDrivesWhileSomeAreMissing) {
    connect(u"A"_s);
    connect(u"C"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"B"_s}));  // C was there before us
    facts.addFreshDrive(u"C"_s);
    // C now counts as new and takes the place of B, which is away. Without that mark it was left
    // alone.
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"C"_s}));
    connect(u"B"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"B"_s}));

    // A drive that the user has excluded is as good as away.
    GlobalSettings settings;
    settings.neverDestination = {u"B"_s};
    context.setGlobal(settings);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"C"_s}));
    // This project still names A and B, but an excluded drive is no destination even while it is
    // connected.
    EXPECT_EQ(context.mountedDestinations(project).size(), 1);
    // With the automatic choice switched off the list stays as it is, although B is excluded and C
    // is ready.
    settings.autoDestinations = false;
    context.setGlobal(settings);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"B"_s}));
}

TEST_F(AutoDestinationsTest, TwoVolumesOfOneDriveLeaveAPlace) {
    // With one physical identity, A and B would fail together and count as a single drive. A new
    // drive therefore takes the place of B, but until there is one both stay.
    for (const auto& name : {u"A"_s, u"B"_s})
        connect(name, [](VolumeInfo& volume) { volume.physicalIdentity = u"ONE"_s; });
    connect(u"C"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"B"_s}));
    facts.addFreshDrive(u"C"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"C"_s}));
}

TEST_F(AutoDestinationsTest, KeepsDrivesThatCannotBeUsedForTheMoment) {
    // A drive that is read-only for now keeps its place, and so does one that is away. An excluded
    // drive leaves the list even if nothing replaces it.
    connect(u"A"_s, [](VolumeInfo& volume) { volume.isReadOnly = true; });
    EXPECT_EQ(assign({u"A"_s}), QStringList{u"A"_s});
    GlobalSettings settings;
    settings.neverDestination = {u"B"_s};
    context.setGlobal(settings);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), QStringList{u"A"_s});
    connect(u"A"_s);
    connect(u"B"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s, u"AWAY"_s}), (QStringList{u"A"_s, u"AWAY"_s}));
}

TEST_F(AutoDestinationsTest, ReplacesFixedDrivesOnlyWhenTheyAreFull) {
    project.setDestinationMode(DestinationMode::fixed);
    connect(u"A"_s, [](VolumeInfo& volume) { volume.available = 50 * GB; });
    connect(u"B"_s);
    connect(u"C"_s);
    facts.addFreshDrive(u"C"_s);
    EXPECT_EQ(assign({u"A"_s, u"B"_s}, 30 * GB), (QStringList{u"A"_s, u"B"_s}));  // 20 GB stay free
    // 31 GB and the 20 GB reserve make 51, one more than A has free, so C replaces it. With 30 GB
    // it was exactly 50.
    EXPECT_EQ(assign({u"A"_s, u"B"_s}, 31 * GB), (QStringList{u"B"_s, u"C"_s}));
    // A fixed drive that is merely away is not replaced, although C is new and has room.
    EXPECT_EQ(assign({u"A"_s, u"AWAY"_s}), (QStringList{u"A"_s, u"AWAY"_s}));
}

// They stay connected, and new ones come, as Today asks for.
TEST_F(AutoDestinationsTest, NewDrivesTakeThePlacesOfFullOnes) {
    // 10 GB are less than the reserve of 20, so these drives are full for any card. Being full
    // alone changes nothing: A gives way when D arrives, and B when E does.
    for (const auto& name : {u"A"_s, u"B"_s, u"C"_s})
        connect(name, [](VolumeInfo& volume) { volume.available = 10 * GB; });
    EXPECT_EQ(assign({u"A"_s, u"B"_s}), (QStringList{u"A"_s, u"B"_s}));
    plugIn(u"D"_s);
    EXPECT_EQ(next(), (QStringList{u"B"_s, u"D"_s}));
    plugIn(u"E"_s);
    EXPECT_EQ(next(), (QStringList{u"D"_s, u"E"_s}));

    // Whoever wants three copies still gets three, also when two drives have room.
    EXPECT_EQ(assign({u"A"_s, u"B"_s, u"C"_s}), (QStringList{u"C"_s, u"E"_s, u"D"_s}));
    plugIn(u"F"_s);
    EXPECT_EQ(next(), (QStringList{u"D"_s, u"E"_s, u"F"_s}));

    // So does one that somebody chooses.
    Project chosen = stored();
    // Of the two drives named in the last argument, E gives its place to G. It is kept among the
    // former destinations, so the number of copies stays at three.
    AutoDestinations::add(connect(u"G"_s), chosen, {u"E"_s, u"F"_s});
    EXPECT_EQ(chosen.destinations.size(), 3);
    EXPECT_EQ(chosen.destinations.last().volumeUUID, u"G"_s);
    EXPECT_EQ(chosen.formerDestinations->last().volumeUUID, u"E"_s);
}

// It was the largest one, and the next may fit again.
TEST_F(AutoDestinationsTest, ALargeCardCostsNoDriveItsPlace) {
    connect(u"A"_s, [](VolumeInfo& volume) { volume.available = 300 * GB; });
    connect(u"B"_s);
    plugIn(u"C"_s);
    // 200 GB and the reserve fit into the 300 GB of A, so C is not needed.
    EXPECT_EQ(assign({u"A"_s, u"B"_s}, 200 * GB), (QStringList{u"A"_s, u"B"_s}));
    // A is too small for this card but not full, so C joins as a third drive and A stays for
    // smaller cards.
    EXPECT_EQ(assign({u"A"_s, u"B"_s}, 500 * GB), (QStringList{u"A"_s, u"B"_s, u"C"_s}));
    EXPECT_EQ(assign({u"A"_s, u"B"_s, u"C"_s}, 500 * GB), (QStringList{u"A"_s, u"B"_s, u"C"_s}));
}

// In the morning the drives of yesterday are connected, and a new one with them.
TEST_F(AutoDestinationsTest, GivesDrivesTheirPlacesBack) {
    project.destinations = {{.volumeUUID = u"A"_s, .name = u"A"_s},
                            {.volumeUUID = u"B"_s, .name = u"B"_s, .location = u"Safe"_s, .untrusted = true}};
    context.projects->add(project, true);
    // The names start in sorted order, so next_permutation goes through all six orders of plugging
    // in.
    QStringList order{u"A"_s, u"B"_s, u"C"_s};
    do {
        // Each round starts with no drive connected and with the project as it was yesterday.
        for (const QString& name : order) volumes->remove(folder.path(name));
        context.projects->update(project);
        for (const QString& name : order) {
            plugIn(name);
            // If C comes first, both A and B are still away, and C joins beside them.
            if (order.first() == u"C"_s && name == u"C"_s)
                EXPECT_EQ(stored().destinations.size(), 3);  // it replaces nothing
        }
        EXPECT_EQ(next(), (QStringList{u"A"_s, u"B"_s})) << order.join(u' ').toStdString();
        const auto drives = stored().destinations;
        const auto b = std::ranges::find(drives, u"B"_s, &ProjectDestination::volumeUUID);
        // B may have lost its place for a while, and the distrust and the location must come back
        // with it.
        EXPECT_TRUE(b->untrusted && b->location == u"Safe"_s);
    } while (std::next_permutation(order.begin(), order.end()));

    // Once a card was copied to the new one, it stays.
    volumes->remove(folder.path(u"B"_s));
    context.projects->update(project);
    plugIn(u"C"_s);
    CardRecord card;
    card.copies << VerifiedCopy{.volumeUUID = u"C"_s, .pathInVolume = u"A001"_s};
    context.history->upsert(card);
    plugIn(u"B"_s);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"C"_s}));
    // Taken by a click, the other is still the one that had errors.
    Project chosen = stored();
    AutoDestinations::add(*volumes->info(folder.path(u"B"_s)), chosen);
    EXPECT_TRUE(chosen.destinations.last().untrusted);
    // With B in the project again, no drive is left that waits for its old place.
    EXPECT_FALSE(chosen.formerDestinations);
}

TEST_F(AutoDestinationsTest, NeverTakesClipsThatNobodyHasCopied) {
    connect(u"A"_s);
    // A clip that no record knows may be the only copy, so the drive is not taken although it is
    // new and has room.
    TestFiles::write(connect(u"SSD"_s).mountPath + u"/A001_C001.braw"_s, "film");
    facts.addFreshDrive(u"SSD"_s);
    EXPECT_EQ(assign({u"A"_s}), QStringList{u"A"_s});
    // Also where they are hard to find, but were seen before.
    connect(u"SEEN"_s);
    facts.addFreshDrive(u"SEEN"_s);
    // This drive looks empty, and the record of having been seen as a card is enough to keep it
    // out.
    context.history->seen.see({.volumeUUID = u"SEEN"_s});
    EXPECT_EQ(assign({u"A"_s}), QStringList{u"A"_s});
    EXPECT_EQ(assign({u"A"_s, u"SSD"_s}), (QStringList{u"A"_s, u"SSD"_s}));  // somebody did
}

// A camera may have formatted a drive by the time that a copy is missed.
TEST_F(AutoDestinationsTest, ADriveOnWhichACameraHasRecordedLeavesTheProject) {
    FakeDisks disks;
    auto plug = [&, medium = quint64(0)](const QString& name) mutable {
        // The counter lives in the lambda, so each call gives the next medium number and counts as
        // plugging the drive in again. The name then ties the volume to the disk.
        disks.add({.name = name, .medium = ++medium});
        return connect(name, [&](VolumeInfo& volume) { volume.bsdName = name; });
    };
    const QString ssd = plug(u"SSD"_s).mountPath;
    plug(u"A"_s);
    TestFiles::write(ssd + u"/C0001.MP4"_s, "film");
    EXPECT_EQ(assign({u"A"_s, u"SSD"_s}), (QStringList{u"A"_s, u"SSD"_s}));  // it was there before
    // These files appear while the drive stays connected, and the next assignment sees them under
    // the same medium. They are known from then on and raise no suspicion when the drive is
    // plugged in again.
    TestFiles::write(ssd + u"/C0002.MP4"_s, "film");
    TestFiles::write(ssd + u"/Film/C0003.MP4"_s, "film");
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));  // whoever copied these is no camera
    plug(u"SSD"_s);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));

    CardRecord card;
    card.copies << VerifiedCopy{.volumeUUID = u"SSD"_s, .pathInVolume = u"Film/A001"_s};
    context.history->upsert(card);
    // This clip lies inside a copy that the history knows, so only C0004 points to a camera.
    TestFiles::write(ssd + u"/Film/A001/C0001.MP4"_s, "film");
    TestFiles::write(ssd + u"/C0004.MP4"_s, "film");
    // No assignment has looked since the clips were written, so they first show up with a new
    // medium. The drive leaves the project even though it is marked as new.
    plug(u"SSD"_s);
    facts.addFreshDrive(u"SSD"_s);
    EXPECT_EQ(next(), QStringList{u"A"_s});
    EXPECT_EQ(context.cameraDrives->found(), QSet<QString>{u"SSD"_s});

    // Until somebody wants it.
    context.projects->mutate(project.id,
                             [&](Project& stored) { AutoDestinations::add(*volumes->info(ssd), stored); });
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));
    EXPECT_TRUE(context.cameraDrives->found().isEmpty());
    // Adding the drive by hand accepted the files on it, so they do not drive it out again.
    plug(u"SSD"_s);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));
}

// The second time, its folders are there already.
TEST_F(AutoDestinationsTest, ACameraIsNoticedEachTimeAndAnExportedFilmNever) {
    FakeDisks disks;
    auto plug = [&, medium = quint64(0)](const QString& name) mutable {
        disks.add({.name = name, .medium = ++medium});
        return connect(name, [&](VolumeInfo& volume) { volume.bsdName = name; });
    };
    plug(u"A"_s);
    const VolumeInfo ssd = plug(u"SSD"_s);
    Camera camera(Camera::Model::fx3);
    // These clips are there before the drive joins the project, so they are not counted against
    // it.
    camera.shoot(ssd.mountPath);
    const QStringList both{u"A"_s, u"SSD"_s};
    EXPECT_EQ(assign(both), both);
    for (int visit = 0; visit < 2; ++visit) {
        // The exported film and the mere insertion into the camera change the drive, but neither
        // is a recording, so it stays.
        TestFiles::write(ssd.mountPath + u"/Dailies_26030%1.mov"_s.arg(visit), "film");
        camera.insert(ssd.mountPath);
        plug(u"SSD"_s);
        EXPECT_EQ(next(), both);
        // The camera adds to folders that exist since the first shoot, so new folders alone would
        // not give it away.
        camera.shoot(ssd.mountPath);
        plug(u"SSD"_s);
        EXPECT_EQ(next(), QStringList{u"A"_s});
        EXPECT_EQ(context.cameraDrives->signOn(u"SSD"_s), "PRIVATE");
        // Taking the drive back accepts what is on it now, so the second round starts from a known
        // state again.
        context.projects->mutate(project.id, [&](Project& stored) { AutoDestinations::add(ssd, stored); });
        EXPECT_EQ(next(), both);
    }
    // An earlier version has stored the folders alone: the drive is asked for once more.
    context.projects->mutate(project.id, [](Project& stored) {
        stored.destinations.last().cameraFiles = QList<QString>{u"DCIM"_s, u"PRIVATE"_s};
    });
    plug(u"SSD"_s);
    EXPECT_EQ(next(), QStringList{u"A"_s});
}

// An empty SSD has joined while a drive was away, and goes into its camera.
TEST_F(AutoDestinationsTest, AStandInComesBackFromItsCamera) {
    FakeDisks disks;
    const auto plug = [&](const QString& name, quint64 medium) {
        // The medium number is given by hand: another one for the same name means that the drive
        // was away in between.
        disks.add({.name = name, .medium = medium});
        connect(name, [&](VolumeInfo& volume) { volume.bsdName = name; });
        facts.addFreshDrive(name);
    };
    connect(u"A"_s);
    // B is listed but was never connected, so its place is open for the SSD.
    assign({u"A"_s, u"B"_s});
    plug(u"SSD"_s, 1);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));
    Camera(Camera::Model::fx3).shoot(folder.path(u"SSD"_s));
    plug(u"SSD"_s, 2);
    EXPECT_EQ(next(), QStringList{u"A"_s});
    // The other drive comes and goes. Once the camera's clips are gone, the SSD helps out again.
    plug(u"B"_s, 1);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"B"_s}));
    volumes->remove(folder.path(u"B"_s));
    // B is away again, but the clips are still on the SSD, so the place stays empty.
    EXPECT_EQ(next(), QStringList{u"A"_s});
    // Takes the clips with it, and connecting the drive again makes an empty folder in its place.
    QDir(folder.path(u"SSD"_s)).removeRecursively();
    plug(u"SSD"_s, 3);
    EXPECT_EQ(next(), (QStringList{u"A"_s, u"SSD"_s}));
}

// It may be full otherwise: only what came onto the card needs room.
TEST_F(AutoDestinationsTest, ACardThatComesBackNeedsRoomForWhatIsNew) {
    // The project changes to fixed drives for the second round, so both modes are tried with the
    // same numbers.
    for (const bool isFixed : {false, true}) {
        if (isFixed) project.setDestinationMode(DestinationMode::fixed);
        for (const auto& name : {u"A"_s, u"B"_s})
            connect(name, [](VolumeInfo& volume) { volume.available = 100 * GB; });
        plugIn(u"C"_s);
        assign({u"A"_s, u"B"_s});
        // The card needs 500 GB as a whole, but A and B lack only 1 GB each. With the reserve that
        // makes 21 of their 100 GB, so both stay and C is not called in.
        AutoDestinations::assign(context, facts, project.id, 500 * GB, {{u"A"_s, GB}, {u"B"_s, GB}});
        EXPECT_EQ(next(), (QStringList{u"A"_s, u"B"_s}));
    }
}

TEST_F(AutoDestinationsTest, TheEditorsDriveNeedsAClick) {
    connect(u"A"_s);
    const VolumeInfo edit = connect(u"EDIT"_s);
    TestFiles::write(edit.mountPath + u"/Film_DT01/LIESMICH.txt"_s, "Schnittübergabe Film, Drehtag 1");
    TestFiles::write(edit.mountPath + u"/Film_DT01/Proxys/A001/C0001.mov"_s, "proxy");
    facts.addFreshDrive(u"EDIT"_s);
    // The check for cards finds nothing here, so it is the material for the editor that keeps the
    // drive from joining by itself.
    EXPECT_EQ(quickCardCheck(edit.mountPath, false), CardAnswer::noCard);
    EXPECT_EQ(assign({u"A"_s}), QStringList{u"A"_s});
}

TEST_F(AutoDestinationsTest, SearchesEveryDriveButTheCard) {
    PreparedCard card;
    card.cardRoot = connect(u"CARD"_s).mountPath;
    const VolumeInfo chosen = connect(u"B"_s);
    // The drive already chosen comes first in the result, followed by the other one that is
    // connected. The card and the read-only drive are left out.
    card.destinations = {{.volume = chosen}};
    connect(u"A"_s);
    connect(u"LOCKED"_s, [](VolumeInfo& volume) { volume.isReadOnly = true; });
    QStringList names;
    for (const auto& drive : AutoDestinations::toSearch(context, card)) names << drive.name;
    EXPECT_EQ(names, (QStringList{u"B"_s, u"A"_s}));
}

}  // namespace
