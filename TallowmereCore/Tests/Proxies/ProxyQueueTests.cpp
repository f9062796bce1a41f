/*
 * Drives the proxy queue with cards whose clips lie in temporary folders or on test drives. add()
 * returns before the proxies are made, so the tests wait with happens() until the counts of
 * finished proxies and errors, or the current clip, reach the expected state. They cover clips
 * that share a name, a cancel followed at once by new work, drives that are ejected or missing,
 * and the folder in which proxies are placed.
 */
#include "Proxies/ProxyQueue.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Disks.h"
#include "Support/Paths.h"

using namespace std::chrono_literals;

namespace {

// The slash in the name is there on purpose: a folder named after the project must not turn it
// into two levels.
Project projectWithProxies() {
    Project project(u"Film/1"_s);
    project.proxyEnabled = true;
    project.proxyOnDrive = true;
    project.proxySizeRaw = u"1280x720"_s;
    return project;
}

// The card has a single copy. Its rollPath is where the queue finds the clips, and the proxies on
// the drive go into a Proxy folder beside it.
CardRecord cardAt(const QString& rollPath) {
    CardRecord card;
    card.kind = CardKind::video;
    card.roll = u"A001"_s;
    card.day = u"2026-03-01"_s;
    card.copies = {{.rollPath = rollPath}};
    return card;
}

TEST(ProxyQueue, MakesTheProxiesOfACard) {
    const TemporaryFolder folder;
    const QString roll = folder.path("Day/A001");
    TestFiles::write(roll + u"/notes.txt"_s, "no clip");
    TestFiles::write(roll + u"/b.MP4"_s, "no film");
    TestClips::make(roll + u"/a.mov"_s, "-c:v prores_ks");
    CardRecord card = cardAt(roll);
    // Only two of the three files look like clips by their endings, so the queue starts with 2
    // waiting. b.MP4 is taken by its name and fails later, when it is opened.
    card.files = {{u"a.mov"_s, 1}, {u"b.MP4"_s, 1}, {u"notes.txt"_s, 1}};

    ProxyQueue queue;
    QStringList seen;
    QObject::connect(&queue, &ProxyQueue::changed, [&] {
        seen << u"%1 %2"_s.arg(queue.waiting()).arg(queue.current().value_or(QString()));
    });
    EXPECT_FALSE(queue.isBusy());
    EXPECT_EQ(queue.add(card, projectWithProxies()), std::nullopt);
    ASSERT_TRUE(happens([&] { return seen.contains(u"0 "_s); }));
    EXPECT_FALSE(queue.isBusy());
    // changed may be sent more than once for the same state, so only the different states and
    // their order are compared.
    seen.removeDuplicates();
    EXPECT_EQ(seen, (QStringList{u"2 "_s, u"1 A001 · a.mov"_s, u"0 A001 · b.MP4"_s, u"0 "_s}));
    EXPECT_EQ(queue.finished(), 1);
    EXPECT_EQ(queue.errors(), QList<QString>{u"b.MP4: clip cannot be opened"_s});
    EXPECT_TRUE(QFileInfo::exists(folder.path("Day/Proxy/A001/a_proxy.mov")));

    // What was tested counts as the card's clips. One that is there already is finished.
    card.clipTests = {{.path = u"a.mov"_s}};
    queue.add(card, projectWithProxies());
    // finished goes on counting over both calls: 1 from the first, and 1 for the proxy that is
    // there already.
    ASSERT_TRUE(happens([&] { return queue.finished() == 2 && !queue.isBusy(); }));
}

// A camera's folder numbers roll over, and its clips begin again at 0001.
TEST(ProxyQueue, MakesOneForEachOfSeveralClipsWithOneName) {
    const TemporaryFolder folder;
    CardRecord card = cardAt(folder.path("Day/A001"));
    for (const char* part : {"100", "101", "102"}) QDir().mkpath(folder.path("Day/A001/") + part);
    // The last one leaves its name, and so the proxy, to the first.
    for (const char* clip : {"100/MVI_1.MOV", "101/MVI_1.MOV", "102/mvi_1.mov", "102/MVI_1.braw"}) {
        // The ending .braw doesn't tell which container to write, so -f mov names it.
        TestClips::make(folder.path("Day/A001/") + clip, "-c:v prores_ks -f mov");
        card.files[clip] = 1;
        card.clipTests << ClipTestResult{.path = clip};
    }
    ProxyQueue queue;
    queue.add(card, projectWithProxies());
    ASSERT_TRUE(happens([&] { return queue.finished() == 3 && !queue.isBusy(); }));
    // mvi_1.mov gets the number 3 although it is written in small letters. Names are compared
    // without regard to case, as they would otherwise meet on a drive that ignores it.
    EXPECT_EQ(QDir(folder.path("Day/Proxy/A001")).entryList(QDir::Files),
              (QStringList{u"MVI_1_2_proxy.mov"_s, u"mvi_1_3_proxy.mov"_s, u"MVI_1_proxy.mov"_s}));
}

TEST(ProxyQueue, StartsOnlyWhatTheProjectWants) {
    const TemporaryFolder folder;
    ProxyQueue queue;
    CardRecord card = cardAt(folder.path());
    card.files = {{u"a.mov"_s, 1}};
    Project project = projectWithProxies();
    project.proxyLUTPath = folder.path("Warm.cube");
    // The table is read within add(), so the error comes back at once and nothing is queued.
    EXPECT_EQ(queue.add(card, project), u"LUT Warm.cube: LUT: not readable"_s);
    project.proxyEnabled = false;
    EXPECT_EQ(queue.add(card, project), std::nullopt);
    card.kind = CardKind::audio;
    EXPECT_EQ(queue.add(card, projectWithProxies()), std::nullopt);
    QCoreApplication::processEvents();
    EXPECT_FALSE(queue.isBusy());
}

TEST(ProxyQueue, ACancelEndsOnlyWhatWasThere) {
    const TemporaryFolder folder;
    const QString roll = folder.path("A001");
    // Writing the note also creates the folder for the clips.
    TestFiles::write(roll + u"/notes.txt"_s, "no clip");
    TestClips::makeLong(roll + u"/long.mov"_s);
    TestClips::make(roll + u"/short.mov"_s, "-c:v prores_ks");
    ProxyQueue queue;
    CardRecord card = cardAt(roll);
    card.clipTests = {{.path = u"long.mov"_s}, {.path = u"missing.mov"_s}};
    queue.add(card, projectWithProxies());
    ASSERT_TRUE(happens([&] { return queue.current().has_value(); }));
    // long.mov is being made and missing.mov still waits, and the latter is dropped without an
    // error. short.mov is added before the cancel can have run its course and must be made all the
    // same.
    queue.cancelAll();
    card.clipTests = {{.path = u"short.mov"_s}};
    queue.add(card, projectWithProxies());
    ASSERT_TRUE(happens([&] { return queue.finished() == 1 && !queue.isBusy(); }));
    // It may have come before the helper started, or after.
    EXPECT_EQ(queue.errors().join(u'\n').toLower(), u"long.mov: cancelled"_s);
}

TEST(ProxyQueue, LetsGoOfADriveThatIsEjected) {
    NEEDS_DISKS();
    TestDrive drive({.size = 1 << 30});
    TestFiles::write(drive.path() + u"/A001/notes.txt"_s, "no clip");
    TestClips::makeLong(drive.path() + u"/A001/long.mov"_s);
    CardRecord card = cardAt(drive.path() + u"/A001"_s);
    card.clipTests = {{.path = u"long.mov"_s}, {.path = u"next.mov"_s}};
    ProxyQueue queue;
    queue.add(card, projectWithProxies());
    const QString proxy = drive.path() + u"/Proxy/A001/.long_proxy.mov.tmpart.mov"_s;
    ASSERT_TRUE(happens([&] { return QFileInfo(proxy).size() > 0; }));
    // The helper has a file open on the drive at this moment, which would keep it from being
    // unmounted. The queue has to end the helper and close the file within the 60 seconds.
    EXPECT_EQ(Disks::current()->unmount(Paths::name(drive.disk()), 60s), std::nullopt);
    // Both clips end with an error: the one that was interrupted and the one whose turn came when
    // the drive was gone.
    ASSERT_TRUE(happens([&] { return !queue.isBusy() && queue.errors().size() == 2; }));
    EXPECT_TRUE(queue.errors().join(u'\n').contains(u"next.mov: "_s));
}

TEST(ProxyQueue, WritesOnlyToTheDriveThatWasMeant) {
    NEEDS_DISKS();
    const TestDrive drive;
    const QString mountPath = drive.path() + u"-gone"_s;
    CardRecord card = cardAt(mountPath + u"/A001"_s);
    card.copies.first().pathInVolume = u"A001"_s;
    // A new random identifier fits no connected drive.
    card.copies.first().volumeUUID = QUuid::createUuid().toString(QUuid::WithoutBraces);
    card.clipTests = {{.path = u"a.mov"_s}};
    ProxyQueue queue;
    queue.add(card, projectWithProxies());
    ASSERT_TRUE(happens([&] { return queue.errors().size() == 1; }));
    // Creating the missing folders would put the proxy on the system's own disk, under the path
    // where the drive used to be.
    EXPECT_FALSE(QFileInfo::exists(mountPath));
}

TEST(ProxyQueue, KnowsWhereProxiesLie) {
    Project project = projectWithProxies();
    const auto folder = [&] {
        return ProxyQueue::folder(project, {.roll = u"A/1"_s, .day = u"2026-03-01"_s},
                                  u"/mnt/SSD/Day/A001"_s);
    };
    EXPECT_EQ(folder(), u"/mnt/SSD/Day/Proxy/A001"_s);
    // On the drive the last folder comes from the roll's path, A001. Without that choice the
    // folders are named after project, day and roll, with slashes turned into hyphens: A/1 becomes
    // A-1.
    project.proxyOnDrive.reset();
    EXPECT_TRUE(folder().endsWith(u"/Vasterline Proxys/Film-1/2026-03-01/A-1"_s)) << folder().toStdString();
}

}  // namespace
