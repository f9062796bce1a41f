#include "Browse/MediaBrowser.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

using Kind = BrowseEntry::Kind;

QStringList names(const QList<BrowseEntry>& entries) {
    QStringList names;
    for (const BrowseEntry& entry : entries) names << entry.name;
    return names;
}

QStringList groups(const QList<BrowseEntry>& entries) {
    QStringList groups;
    for (const BrowseEntry& entry : entries) groups << entry.group.value_or("none") + ' ' + entry.name;
    return groups;
}

TEST(MediaBrowser, KnowsKindsByExtension) {
    const std::pair<const char*, Kind> cases[] = {
        {"CLIP.MOV", Kind::video},    {"photo.DNG", Kind::raw}, {"A001.R3D", Kind::raw},
        {"a.bwf", Kind::audio},       {"a.cr3", Kind::image},   {"a.b.xml", Kind::sidecar},
        {"noextension", Kind::other}, {"mov", Kind::other},
    };
    for (const auto& [name, kind] : cases) EXPECT_EQ(MediaBrowser::kind(name, false), kind) << name;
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
    ASSERT_EQ(mkfifo(folder.path("pipe.mov").toUtf8(), 0600), 0);
    const QList<BrowseEntry> entries = MediaBrowser::list(folder.path());
    EXPECT_EQ(names(entries),
              (QStringList{"a", "B", "Trashes", "Clip2.mov", "Clip10.mov", "take.braw", "sound.wav",
                           "still.jpg", "notes.txt", "data.bin", "linked", "pipe.mov"}));
    EXPECT_EQ(entries[3].path, folder.path("Clip2.mov"));
    EXPECT_EQ(entries[3].size, 2);
    EXPECT_EQ(entries[3].modified, TestFile().modified);
    EXPECT_FALSE(entries[3].group);
    EXPECT_EQ(entries[0].size, 0);
    EXPECT_TRUE(MediaBrowser::list(folder.path("missing")).isEmpty());
    EXPECT_TRUE(MediaBrowser::list(folder.path("data.bin")).isEmpty());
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
    EXPECT_EQ(groups(MediaBrowser::media(folder.path(), 5000)),
              (QStringList{"/ sound.wav", "/A/B Clip.mov", "/A2 Clip.mov", "/A10 Clip.mov"}));
    EXPECT_EQ(MediaBrowser::media(folder.path(), 3).size(), 3);
    EXPECT_EQ(MediaBrowser::media(folder.path(), 0).size(), 1);
    EXPECT_TRUE(MediaBrowser::media(folder.path("missing"), 5000).isEmpty());
}

TEST(MediaBrowser, RecognisesCards) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"1/dcim/"}, {"2/A001_xd/"}, {"3/A001.rdm"}, {"4/Clips/"}, {"5/"}});
    for (const char* card : {"1", "2", "3"})
        EXPECT_TRUE(MediaBrowser::looksLikeCard(folder.path(card))) << card;
    for (const char* other : {"4", "5", "6"})
        EXPECT_FALSE(MediaBrowser::looksLikeCard(folder.path(other))) << other;
}

}  // namespace
