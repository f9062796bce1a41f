/*
 * Loads thumbnails from real files in a temporary folder. A wish joins an entry of the listing
 * with a side length, a visit stands for the use of the drive, and want() starts the loading.
 * isAwaited() tells whether an answer is still due and picture() gives it, which is null after a
 * failure.
 */
#include "Model/Thumbnails.h"

#include <gtest/gtest.h>

#include "Browse/MediaBrowser.h"
#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

class ThumbnailsTests : public testing::Test {
protected:
    DriveVisitPtr visit() const {
        return std::make_shared<DriveVisit>(folder.path(), [] {});
    }
    Thumbnails::Wish wish(const QString& name) const {
        const auto entries = MediaBrowser::list(folder.path()).entries;
        const auto found = std::ranges::find(entries, name, &BrowseEntry::name);
        // Takes the entry from a real listing, with all that it fills in; an unknown name gives an
        // empty entry.
        return {found == entries.end() ? BrowseEntry() : *found, 220};
    }

    const TemporaryFolder folder;
    Thumbnails thumbnails;
};

}  // namespace

TEST_F(ThumbnailsTests, ShowClipsInTheAskedSize) {
    TestClips::make(folder.path(u"a.mov"_s), u"-c:v mpeg4 -s 1280x720"_s);
    const auto clip = wish(u"a.mov"_s);
    // Nobody has asked for it yet, but it already counts as awaited.
    EXPECT_TRUE(thumbnails.isAwaited(clip));
    thumbnails.want(visit(), {clip});
    ASSERT_TRUE(happens([&] { return !thumbnails.isAwaited(clip); }));
    // Twice the side of 220 that was asked for.
    EXPECT_EQ(thumbnails.picture(clip).width(), 440);
}

// A card that is pulled while its pictures load shows them when it comes back.
TEST_F(ThumbnailsTests, AreTriedAgainOnTheNextVisit) {
    // 3000 bytes that are no video: loading ends, but without a picture.
    TestFiles::make(folder.path(), {{"a.mov", 3000}});
    const auto clip = wish(u"a.mov"_s);
    thumbnails.want(visit(), {clip});
    ASSERT_TRUE(happens([&] { return !thumbnails.isAwaited(clip); }));
    EXPECT_TRUE(thumbnails.picture(clip).isNull());
    // visit() makes a new DriveVisit, and the failure holds only for the one before, so the clip
    // is awaited again.
    thumbnails.want(visit(), {clip});
    EXPECT_TRUE(thumbnails.isAwaited(clip));
}

// Each step asks for other clips, long before the programs of the last ones have ended.
TEST_F(ThumbnailsTests, StayFewWhileSomebodyScrolls) {
    TestClips::make(folder.path(u"a.mov"_s), u"-c:v mpeg4"_s);
    const DriveVisitPtr drive = visit();
    auto clip = wish(u"a.mov"_s);
    // A hundred wishes that differ only in their side, from 100 to 199, so none can be answered by
    // another.
    for (clip.side = 100; clip.side < 200; ++clip.side) thumbnails.want(drive, {clip});
    EXPECT_LT(drive.use_count(), 25) << "all who read hold the visit";
    // The side is 200 now. The last wish has to be served, however many of the earlier ones were
    // dropped.
    thumbnails.want(drive, {clip});
    EXPECT_TRUE(happens([&] { return !thumbnails.picture(clip).isNull(); }));
}
