/*
 * Small folder trees are built on disk and compared with what MediaBrowser reports about them. One
 * call lists a single folder, another gathers the media below a folder up to a limit, and both
 * return a BrowseListing. Besides its entries, the listing tells which folders could not be read
 * and how much was passed over, so that an empty result can be told from a failed one.
 */
#include "Browse/MediaBrowser.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QDir>
#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Support/TMError.h"

namespace {

using Kind = BrowseEntry::Kind;

QStringList names(const QList<BrowseEntry>& entries) {
    QStringList names;
    for (const BrowseEntry& entry : entries) names << entry.name;
    return names;
}

// Writes "none" for an entry without a group, so that a missing group does not look like an empty
// one.
QStringList groups(const QList<BrowseEntry>& entries) {
    QStringList groups;
    for (const BrowseEntry& entry : entries) groups << entry.group.value_or("none") + ' ' + entry.name;
    return groups;
}

TEST(MediaBrowser, KnowsKindsByExtension) {
    // The last case has no dot, so "mov" is a whole name and not an extension.
    const std::pair<const char*, Kind> cases[] = {
        {"CLIP.MOV", Kind::video},    {"photo.DNG", Kind::raw}, {"A001.R3D", Kind::raw},
        {"a.bwf", Kind::audio},       {"a.cr3", Kind::image},   {"a.b.xml", Kind::sidecar},
        {"noextension", Kind::other}, {"mov", Kind::other},
    };
    for (const auto& [name, kind] : cases) EXPECT_EQ(MediaBrowser::kind(name, false), kind) << name;
    // Being a folder outweighs the extension.
    EXPECT_EQ(MediaBrowser::kind("x.mov", true), Kind::folder);
}

TEST(MediaBrowser, ListsAFolderAsPeopleExpect) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"B/"},
                                    {"a/Inside.mov"},
                                    {"Trashes/"},
                                    {".Trashes/"},
                                    {"$RECYCLE.BIN/"},
                                    {"System Volume Information/"},
                                    {"._Clip2.mov", 4096},
                                    {"Clip10.mov", 10},
                                    {"Clip2.mov", 2},
                                    {"take.braw"},
                                    {"sound.wav"},
                                    {"still.jpg"},
                                    {"notes.txt"},
                                    {"data.bin"}});
    ASSERT_TRUE(QFile::link(folder.path("a"), folder.path("linked")));
    // Opening a pipe for reading can block until somebody writes to it, so a listing that opened
    // its files might hang here.
    ASSERT_EQ(mkfifo(folder.path("pipe.mov").toUtf8(), 0600), 0);
    const QList<BrowseEntry> entries = MediaBrowser::list(folder.path()).entries;
    // Folders come first, then files by kind. Within a kind, case is ignored and digits count as
    // numbers, so "a" precedes "B" and Clip2 precedes Clip10. The link to a folder and the pipe
    // named like a clip stand at the end among the other files.
    EXPECT_EQ(names(entries),
              (QStringList{"a", "B", "Trashes", "Clip2.mov", "Clip10.mov", "take.braw", "sound.wav",
                           "still.jpg", "notes.txt", "data.bin", "linked", "pipe.mov"}));
    // Three folders precede it, so index 3 is Clip2.mov.
    EXPECT_EQ(entries[3].path, folder.path("Clip2.mov"));
    EXPECT_EQ(entries[3].size, 2);
    EXPECT_EQ(entries[3].modified, TestFile().modified);
    EXPECT_FALSE(entries[3].group);
    EXPECT_EQ(entries[0].size, 0);
    // A path that does not exist and one that is a file both count as unreadable, not as empty
    // folders.
    for (const char* name : {"missing", "data.bin"})
        EXPECT_EQ(MediaBrowser::list(folder.path(name)), (BrowseListing{.unreadable = {folder.path(name)}}));
}

TEST(MediaBrowser, FindsTheMediaOfAllSubfolders) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"A/B/Clip.mov"},
                                    {"A10/Clip.mov"},
                                    {"A2/Clip.mov"},
                                    {"A2/Clip.lrv"},
                                    {"A2/Clip.thm"},
                                    {"A2/Clip.xml"},
                                    {"A2/.hidden/Clip.mov"},
                                    {"Cut.fcpbundle/Clip.mov"},
                                    {"System Volume Information/Clip.mov"},
                                    {"sound.wav"},
                                    {"folder.mov/"}});
    // The group is the path below the listed folder, with "/" for the folder itself, and A2 sorts
    // before A10. Companion files, hidden folders, bundles and a folder that is merely named like
    // a clip add nothing.
    EXPECT_EQ(groups(MediaBrowser::media(folder.path(), 5000).entries),
              (QStringList{"/ sound.wav", "/A/B Clip.mov", "/A2 Clip.mov", "/A10 Clip.mov"}));
    EXPECT_EQ(MediaBrowser::media(folder.path(), 3).entries.size(), 3);
    // A limit of 0 still yields one entry.
    EXPECT_EQ(MediaBrowser::media(folder.path(), 0).entries.size(), 1);
    EXPECT_EQ(MediaBrowser::media(folder.path("missing"), 5000),
              (BrowseListing{.unreadable = {folder.path("missing")}}));
}

// Whoever reads "empty" formats the card.
TEST(MediaBrowser, SaysWhatAnEmptyListingDoesNotShow) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"new/DCIM/CANONMSC/M0100.CTG", 10},
                                    {"new/System Volume Information/WPSettings.dat", 10},
                                    {"new/.DS_Store", 10},
                                    {"other/DCIM/A001C001.XYZ", 3000},
                                    {"deleted/.Trash-1000/files/A001.MOV", 4000},
                                    {"deleted/DCIM/INDEX.BIN", 10}});
    // The sizes of files that are not shown are added up: 10 + 10 + 10 = 30 for "new", and 4000 +
    // 10 = 4010 for "deleted". Housekeeping files alone leave hasOthers false, while an unknown
    // file or a clip in the trash sets it.
    const std::pair<const char*, BrowseListing> cards[] = {
        {"new", {.passedOver = 30, .hasOthers = false}},
        {"other", {.passedOver = 3000, .hasOthers = true}},
        {"deleted", {.passedOver = 4010, .hasOthers = true}},
    };
    for (const auto& [card, listing] : cards)
        EXPECT_EQ(MediaBrowser::media(folder.path(card), 5000), listing) << card;
}

TEST(MediaBrowser, NamesFoldersThatCannotBeRead) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"A/clip.mov"}, {"B/"}});
    // The deepest folder that can be opened by its path has one more in it.
    QString deep = folder.path("C");
    // 140 levels are more than the search can follow to the bottom.
    for (int depth = 0; depth < 140; ++depth) deep += "/d";
    ASSERT_TRUE(QDir().mkpath(deep));
    const BrowseListing listing = MediaBrowser::media(folder.path(), 5000);
    EXPECT_EQ(names(listing.entries), QStringList{"clip.mov"});
    ASSERT_EQ(listing.unreadable.size(), 1);
    // The level at which the search gives up is left open; it only has to lie on this path. The
    // clip in the other branch must be found all the same.
    EXPECT_TRUE(deep.startsWith(listing.unreadable[0]));
}

TEST(MediaBrowser, EndsWhenNobodyWaits) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"A/a.mov"}, {"A/b.mov"}});
    int seen = 0;
    const auto stop = [&] {
        // Throwing at the second call shows that the search asks repeatedly, and the count staying
        // at 2 shows that it does not go on after the error.
        if (++seen == 2) throw TMError::cancelled();
    };
    EXPECT_THROW(MediaBrowser::media(folder.path(), 5000, stop), TMError);
    EXPECT_EQ(seen, 2);
}

TEST(MediaBrowser, RecognisesCards) {
    const TemporaryFolder folder;
    // A card is known by a folder or file name, in lower case too. "Clips" alone is not enough,
    // and folder 6 does not exist.
    TestFiles::make(folder.path(), {{"1/dcim/"}, {"2/A001_xd/"}, {"3/A001.rdm"}, {"4/Clips/"}, {"5/"}});
    for (const char* card : {"1", "2", "3"})
        EXPECT_TRUE(MediaBrowser::looksLikeCard(folder.path(card))) << card;
    for (const char* other : {"4", "5", "6"})
        EXPECT_FALSE(MediaBrowser::looksLikeCard(folder.path(other))) << other;
}

}  // namespace
