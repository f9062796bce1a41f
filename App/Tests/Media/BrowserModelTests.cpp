/*
 * Drives a BrowserModel over real folders that pose as mounted volumes. insert() registers a
 * folder with the fake disks and the drive list, open() hands the resulting source to the browser,
 * and the listing arrives later, which is why the tests call loaded() before they read it. They
 * follow the way through folders and the flat view, the metadata, the documents handed to the
 * desktop and the camera guess. Others swap, remove or unmount a volume while the browser has it
 * open and check that it lets go.
 */
#include "Model/BrowserModel.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QTextBrowser>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"

namespace {

QStringList names(const BrowserModel& browser) {
    QStringList names;
    for (const BrowseEntry& entry : browser.state().listing.entries) names << entry.name;
    return names;
}

class BrowserModelTests : public testing::Test {
protected:
    // Folders that pose as mounted volumes.
    BrowseSource insert(const QString& name, BrowseSource::Kind kind, const QString& uuid = u"1"_s) {
        const VolumeInfo volume{.mountPath = queue.folder.path(name), .name = name, .uuid = uuid};
        disks.add({.name = u"sdb1"_s, .volumeUUID = uuid, .mountPath = volume.mountPath});
        drives.showScreenshotDemo({volume});
        return {volume, kind};
    }
    void loaded() {
        // ASSERT_TRUE leaves only this function: after a timeout the test goes on with whatever
        // listing there is.
        ASSERT_TRUE(happens([&] { return !browser.state().loading; }));
    }
    void open(const BrowseSource& source) {
        browser.open(source);
        loaded();
    }

    FakeDisks disks;
    // The order of these members matters: drives is built from the queue's controller and browser
    // from drives, and they are destroyed in reverse.
    TestQueue queue;
    DriveList drives{queue.controller};
    BrowserModel browser{drives};
};

}  // namespace

TEST_F(BrowserModelTests, ShowsAllClipsOfACardAndTheFoldersOfADrive) {
    TestFiles::make(queue.folder.path(), {{"A001/DCIM/100/a.mov"}, {"A001/DCIM/101/b.mov"}});
    // A card opens flat, so clips from two folders stand in one list; the drive further down opens
    // with its folders instead.
    open(insert(u"A001"_s, BrowseSource::Kind::card));
    EXPECT_EQ(names(browser), QStringList({"a.mov", "b.mov"}));

    // One without camera folders at its top: else it turns out to be a card.
    TestFiles::make(queue.folder.path(), {{"SHUTTLE/Film/100/a.mov"}, {"SHUTTLE/Film/101/b.mov"}});
    open(insert(u"SHUTTLE"_s, BrowseSource::Kind::drive, u"2"_s));
    EXPECT_EQ(names(browser), QStringList{"Film"});

    browser.activate(browser.state().listing.entries[0]);
    loaded();
    EXPECT_EQ(names(browser), QStringList({"100", "101"}));
    browser.enter(queue.folder.path(u"SHUTTLE/Film/101"_s));
    loaded();
    EXPECT_EQ(names(browser), QStringList{"b.mov"});
    // Back from 101 to Film, where the flat view gathers the clips of 100 and 101 into one list.
    browser.back();
    browser.setFlat(true);
    loaded();
    EXPECT_EQ(names(browser), QStringList({"a.mov", "b.mov"}));
    // -1 is the source's own folder, above all that were entered. The flat view survives this
    // jump, but entering a folder ends it.
    browser.goTo(-1);
    loaded();
    EXPECT_EQ(browser.state().current(), queue.folder.path(u"SHUTTLE"_s));
    EXPECT_TRUE(browser.state().flat);
    browser.enter(queue.folder.path(u"SHUTTLE/Film"_s));
    EXPECT_FALSE(browser.state().flat);
}

// The empty folder on which a card was mounted is no empty card.
TEST_F(BrowserModelTests, FindsNothingEmptyThatIsNotMounted) {
    TestFiles::make(queue.folder.path(), {{"A001/"}});
    const BrowseSource card = insert(u"A001"_s, BrowseSource::Kind::card);
    open(card);
    // Equal to a fresh listing: no entries, and nothing unreadable either. While the volume is
    // mounted, its folder really counts as empty.
    EXPECT_EQ(browser.state().listing, BrowseListing());
    // The folder itself still exists and could be listed; only its volume is gone. The listing has
    // to name the path as unreadable, or the result would look like an empty card.
    disks.remove(u"sdb1"_s);
    open(card);
    EXPECT_EQ(browser.state().listing.unreadable, QStringList{card.path()});
}

TEST_F(BrowserModelTests, OnlyTheLastFolderCounts) {
    TestFiles::make(queue.folder.path(), {{"SSD/a/a.mov"}, {"SSD/b/b.mov"}});
    // Nobody waits between these steps, so several listings can be under way when b is entered.
    browser.open(insert(u"SSD"_s, BrowseSource::Kind::drive));
    browser.enter(queue.folder.path(u"SSD/a"_s));
    browser.back();
    browser.enter(queue.folder.path(u"SSD/b"_s));
    loaded();
    // Gives a late answer for one of the earlier folders time to arrive. processEvents() then
    // delivers it, and it must not replace the names of b.
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    QCoreApplication::processEvents();
    EXPECT_EQ(names(browser), QStringList{"b.mov"});
}

TEST_F(BrowserModelTests, ClosesWhenAnotherCardIsInThePlace) {
    TestFiles::make(queue.folder.path(), {{"A001/DCIM/a.mov"}});
    open(insert(u"A001"_s, BrowseSource::Kind::card));
    insert(u"A001"_s, BrowseSource::Kind::card);
    EXPECT_TRUE(browser.state().source) << "the same one";
    // Path and name are as before, so only the uuid tells that this is another card.
    insert(u"A001"_s, BrowseSource::Kind::card, u"2"_s);
    EXPECT_FALSE(browser.state().source);
    EXPECT_EQ(names(browser), QStringList());
}

TEST_F(BrowserModelTests, LetsGoOfADriveThatIsToBeUnmounted) {
    TestFiles::make(queue.folder.path(), {{"A001/DCIM/"}});
    TestClips::make(queue.folder.path(u"A001/DCIM/a.mov"_s), u"-c:v prores_ks"_s);
    open(insert(u"A001"_s, BrowseSource::Kind::card));
    // Gives the drive two kinds of reader, the pictures of the list and the player, and both have
    // to let go.
    browser.wantPictures({{browser.state().listing.entries[0], 220}});
    browser.play(browser.state().listing.entries[0]);
    // The first picture proves that the player has got as far as reading the clip; before that
    // there might be nobody to send away.
    ASSERT_TRUE(happens([&] { return !browser.player()->picture().isNull(); }));
    std::atomic<bool> hasEnded = false, isFree = false;
    // On a thread of its own, because sendAway() can block for seconds while the browser, which
    // lives in this thread, has to react.
    std::thread unmount([&] {
        isFree = eventually([&] {
            const auto start = std::chrono::steady_clock::now();
            DriveReader::sendAway({queue.folder.path(u"A001"_s)});  // takes 2 s while somebody stays
            // A return within one second is the sign that nobody stayed on the drive.
            return std::chrono::steady_clock::now() - start < std::chrono::seconds(1);
        });
        hasEnded = true;
    });
    // Waits for the flag before join(), which would block this thread and with it the browser's
    // events.
    EXPECT_TRUE(happens([&] { return hasEnded.load(); }));
    unmount.join();
    EXPECT_TRUE(isFree);
    EXPECT_FALSE(browser.state().source);
    EXPECT_FALSE(browser.player());
}

TEST_F(BrowserModelTests, ReadsTheClipOnWhichTheSelectionRests) {
    TestFiles::make(queue.folder.path(), {{"A001/DCIM/"}});
    TestClips::make(queue.folder.path(u"A001/DCIM/a.mov"_s), u"-c:v prores_ks"_s);
    TestClips::make(queue.folder.path(u"A001/DCIM/b.mov"_s), u"-c:v mpeg4"_s);
    open(insert(u"A001"_s, BrowseSource::Kind::card));
    const auto entries = browser.state().listing.entries;
    ASSERT_EQ(entries.size(), 2);
    // The second selection follows at once, so the answer for a.mov must not end up as the
    // metadata of b.mov.
    browser.select(entries[0]);
    browser.select(entries[1]);
    EXPECT_TRUE(browser.state().metaLoading);
    ASSERT_TRUE(happens([&] { return !browser.state().metaLoading; }));
    EXPECT_EQ(browser.state().meta->path, entries[1].path);
    EXPECT_EQ(browser.state().meta->width, 320);
}

// A file from somebody else's card may be a program, whatever its name promises.
TEST_F(BrowserModelTests, OpensOnlyDocuments) {
    QTextBrowser opener;  // any object with a slot for an address
    // Until unsetUrlHandler() below, Qt passes file addresses to this object instead of the
    // desktop, so no program is started by the test.
    QDesktopServices::setUrlHandler(u"file"_s, &opener, "setSource");
    const QUrl nothing(u"file:///nothing"_s);
    const QStringList names{u"report.pdf"_s, u"a.JPG"_s,     u"notes.txt"_s, u"run.sh"_s,   u"setup.exe"_s,
                            u"a.desktop"_s,  u"page.html"_s, u"tool"_s,      u"list.mhl"_s, u"raw.gpr"_s};
    QStringList opened;
    for (const QString& name : names) {
        const QString path = queue.folder.path(name);
        // All files hold the same two bytes, so only the name can decide what is opened.
        TestFiles::write(path, "MZ");
        // Set back in each round, so that the wait below sees the new address and not the one of
        // the file before.
        opener.setSource(nothing);
        browser.activate({.path = path, .name = name, .kind = MediaBrowser::kind(name, false)});
        ASSERT_TRUE(happens([&] { return opener.source() != nothing; })) << name.toStdString();
        // Some address is opened for each name. The name counts only if that address is the file
        // itself.
        if (opener.source().toLocalFile() == path) opened << name;
    }
    QDesktopServices::unsetUrlHandler(u"file"_s);
    EXPECT_EQ(opened, QStringList({"report.pdf", "a.JPG", "notes.txt"}));
}

TEST_F(BrowserModelTests, GuessesTheCamera) {
    TestFiles::make(queue.folder.path(), {{"A001/M4ROOT/CLIP/C0001.MP4"}});
    // The first code loses its version and becomes a plain model name; the second is kept whole
    // behind the maker's name.
    for (const auto& [code, camera] :
         {std::pair(u"ILME-FX6V ver.1.00"_s, u"Sony FX6"_s), std::pair(u"XYZ-1"_s, u"Sony XYZ-1"_s)}) {
        TestFiles::write(queue.folder.path(u"A001/M4ROOT/MEDIAPRO.XML"_s),
                         u"<MediaProfile><System systemKind=\"%1\"/></MediaProfile>"_s.arg(code).toUtf8());
        // Same path and uuid in both rounds, with a changed file: an answer kept from the first
        // round would fail the second.
        open(insert(u"A001"_s, BrowseSource::Kind::card));
        EXPECT_TRUE(happens([&] { return browser.state().folderCamera.has_value(); }));
        EXPECT_EQ(browser.state().folderCamera, camera);
    }
}

TEST_F(BrowserModelTests, RecognisesCards) {
    TestFiles::make(queue.folder.path(), {{"A001/DCIM/a.mov"}, {"SSD/a.mov"}});
    insert(u"SSD"_s, BrowseSource::Kind::drive);
    // insert() puts the kind only into the source it returns, which is dropped here, so the model
    // has to find out by itself which of the two is a card.
    insert(u"A001"_s, BrowseSource::Kind::card, u"2"_s);
    const QSet<QString> cards{queue.folder.path(u"A001"_s)};
    EXPECT_TRUE(happens([&] { return browser.cardRoots() == cards; }));
}
