/*
 * Checks what the media page and the metadata table say about given states. Most tests need no
 * widget: they fill a BrowseState or ClipMetadata, pass it to a function that turns it into
 * content, and compare texts and actions. The strictest ones are about the word empty, which the
 * page may use only for a card at its top, seen flat, with its listing complete. The table tests
 * cover which values get a row, how numbers are written and when an unreadable file is a problem.
 */
#include "Media/MediaPage.h"

#include <gtest/gtest.h>

#include "Browse/MediaBrowser.h"
#include "Design/Fmt.h"
#include "Kit/Cameras.h"
#include "Kit/TemporaryFolder.h"

namespace {

// A card at its top, flat and not loading, which may be called empty if the listing allows it. The
// tests below change one point at a time.
BrowseState card(const BrowseListing& listing) {
    return {.source = BrowseSource{{.name = u"A001"_s}, BrowseSource::Kind::card},
            .flat = true,
            .listing = listing};
}

// What the page says of a card without clips.
QString said(const BrowseState& browser) {
    const auto placeholder = mediaPlaceholder(browser);
    // Without a placeholder this is an empty text, so a check that a word is missing also passes
    // when the page says nothing.
    return placeholder ? placeholder->text + u'\n' + placeholder->hint : QString();
}

}  // namespace

// Somebody formats what is called empty.
TEST(MediaPage, CallsOnlyACardEmptyThatWasReadToItsEnd) {
    const QString empty = ui(u"leer oder frisch formatiert"_s, u"empty or freshly formatted"_s);
    // Some passed-over data is tolerated: 2'000'000 still counts as empty, 20'000'000 no longer
    // does.
    EXPECT_TRUE(said(card({.passedOver = 2'000'000})).contains(empty));

    EXPECT_FALSE(said(card({.passedOver = 20'000'000})).contains(empty));
    // With hasOthers even 3000 is too much, although the amount alone would be tolerated.
    EXPECT_FALSE(said(card({.passedOver = 3000, .hasOthers = true})).contains(empty));
    // One folder that could not be read is enough, since clips may lie in it.
    EXPECT_FALSE(said(card({.unreadable = {u"/media/A001/DCIM"_s}})).contains(empty));
    BrowseState loading = card({});
    loading.loading = true;
    EXPECT_FALSE(said(loading).contains(empty));
    BrowseState folder = card({});
    folder.stack = {u"/media/A001/DCIM"_s};
    EXPECT_FALSE(said(folder).contains(empty));
    // Takes the folder back, so that the missing flat view is the only difference left.
    folder.stack.clear();
    folder.flat = false;
    EXPECT_FALSE(said(folder).contains(empty));
    BrowseState drive = card({});
    drive.source->kind = BrowseSource::Kind::drive;
    EXPECT_FALSE(said(drive).contains(empty));
}

TEST(MediaPage, CallsEveryCamerasNewCardEmpty) {
    for (const Camera::Model model : Camera::all()) {
        const TemporaryFolder folder;
        Camera camera(model);
        camera.format(folder.path());
        // Goes through the real listing, so the files a camera writes while formatting must stay
        // within what the page tolerates.
        EXPECT_TRUE(said(card(MediaBrowser::media(folder.path(), 5000)))
                        .contains(ui(u"leer oder frisch formatiert"_s, u"empty or freshly formatted"_s)))
            << camera.name();
    }
}

TEST(MediaPage, ExpectsNoClipsInTheSystemsOwnFolderOfADrive) {
    // The same unreadable folder on both kinds of source: on a card the page offers another try,
    // on a drive lost+found belongs to the file system and calls for no action.
    BrowseState browser = card({.unreadable = {u"/media/A001/lost+found"_s}});
    browser.source->volume.mountPath = u"/media/A001"_s;
    EXPECT_EQ(mediaPlaceholder(browser)->action, MediaPlaceholderContent::Action::retry);
    browser.source->kind = BrowseSource::Kind::drive;
    EXPECT_EQ(mediaPlaceholder(browser)->action, MediaPlaceholderContent::Action::none);
}

TEST(MediaPage, FitsOnASmallScreenBesideManyDrives) {
    MediaPageState state;
    for (int drive = 0; drive < 40; ++drive)
        state.sources.append({{.mountPath = QString::number(drive), .name = u"SSD"_s}});
    MediaPage page([](const Thumbnails::Wish&) { return Picture(); });
    page.display(mediaPage(state));
    // The minimum height must not grow with the number of sources, or 40 of them would force the
    // window beyond the screen.
    EXPECT_LT(page.minimumSizeHint().height(), 400);
}

TEST(MediaPage, CountsWhatItShows) {
    BrowseListing listing{.entries = {{.path = u"/a.mov"_s, .name = u"a.mov"_s}}};
    EXPECT_EQ(mediaPage({card(listing)}).clips.count, ui(u"1 Eintrag"_s, u"1 item"_s));
    // Appends the list to itself; the same entry twice still counts as two.
    listing.entries << listing.entries;
    EXPECT_EQ(mediaPage({card(listing)}).clips.count, ui(u"2 Einträge"_s, u"2 items"_s));
}

const BrowseEntry clip{.path = u"/card/a.mov"_s, .kind = BrowseEntry::Kind::video};

TEST(MetadataTable, ShowsWhatAClipTellsAndNothingTwice) {
    ClipMetadata meta(u"a"_s, u"/card/a.mov"_s);
    meta.codec = u"avc1"_s;
    meta.codecName = u"H.264 (AVC)"_s;
    // Profile and gamma are equal and share one row, while the differing transfer gets its own.
    meta.colorProfile = meta.gamma = u"S-Log3"_s;
    meta.transfer = u"Rec. 709"_s;
    // A width without a height makes no row.
    meta.width = 3840;
    meta.bitrateMbps = 9.96;
    // Cut to 48000, not rounded to 48001, whereas the bit rate of 9.96 is rounded to 10.0. The
    // frame rate that is no number and the empty software below get no row.
    meta.audioSampleRate = 48000.9;
    meta.fps = std::numeric_limits<double>::quiet_NaN();
    meta.software = u""_s;
    QStringList shown;
    // sections is a data member, so the loop's reference keeps the whole temporary table alive
    // until the loop ends.
    for (const MetadataSection& section : metadataTable(meta, clip).sections)
        for (const MetadataRow& row : section.rows) shown << row.value;
    EXPECT_EQ(shown,
              QStringList({"H.264 (AVC)", "avc1", "10.0 Mbit/s", "S-Log3", "Rec. 709", "48000 Hz", "/card"}));
}

TEST(MetadataTable, SaysWhyAFileCouldNotBeRead) {
    ClipMetadata meta(u"a"_s, u"/card/a.mov"_s);
    meta.unreadable = u"no answer"_s;
    EXPECT_TRUE(metadataTable(meta, clip).problem.text.contains(u"(no answer)"_s));
    // A known codec shows that the file was read after all, so the reason no longer counts
    // although it is still set.
    meta.codec = u"avc1"_s;
    EXPECT_EQ(metadataTable(meta, clip).problem, Notice());
}

TEST(MetadataTable, TakesAPhotoForNoClip) {
    const BrowseEntry photo{.path = u"/card/a.heic"_s, .kind = BrowseEntry::Kind::image};
    ClipMetadata meta(u"a"_s, photo.path);
    // A photo has no tracks to be read, so this reason is no problem for it, and the frame rate
    // below makes no section either.
    meta.unreadable = u"no-tracks"_s;
    meta.fps = 25;
    meta.fileSize = 1000;
    EXPECT_EQ(metadataTable(meta, photo).problem, Notice());
    EXPECT_EQ(metadataTable(meta, photo).sections.size(), 1) << "the file";
}

TEST(MetadataTable, WritesFrameRatesAsCamerasDo) {
    for (const auto& [rate, text] :
         {std::pair(25.0, u"25 fps"_s), {23.976, u"23.976 fps"_s}, {30000 / 1001.0, u"29.970 fps"_s}})
        EXPECT_EQ(MetadataTable::fps(rate), text);
    // A value that is not finite gives no text at all, rather than an odd one.
    EXPECT_EQ(MetadataTable::fps(std::numeric_limits<double>::infinity()), std::nullopt);
}
