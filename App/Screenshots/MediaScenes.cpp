// The media browser in each of its states.
#include "Design/Fmt.h"
#include "Media/MediaPage.h"
#include "Model/BrowserModel.h"
#include "SampleCards.h"
#include "Scene.h"

namespace {

// A landscape of its own for each clip; every seventh has no picture.
Picture pictureOf(const Thumbnails::Wish& wish) {
    using Kind = BrowseEntry::Kind;
    // Everything below derives from the hash of the name, so a clip gets the same picture in each
    // run and at each size.
    const size_t seed = qHash(wish.entry.name);
    if (!Thumbnails::hasPicture(wish.entry.kind) || seed % 7 == 0) return {};
    // With a side of 100 the picture is 200 wide and, in whole numbers, 133 high for a photo (3:2)
    // or 112 for a clip (16:9).
    const int width = wish.side * 2, height = wish.entry.kind == Kind::image ? width * 2 / 3 : width * 9 / 16;
    QImage image(width, height, QImage::Format_RGB32);
    QPainter painter(&image);
    const int hue = int(seed % 360);
    QLinearGradient sky(0, 0, 0, image.height());
    sky.setColorAt(0, QColor::fromHsv(hue, 90, 170));
    sky.setColorAt(0.6, QColor::fromHsv((hue + 30) % 360, 60, 220));
    painter.fillRect(image.rect(), sky);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int hill = 0; hill < 3; ++hill) {
        // The hills take the hue opposite the sky and get darker towards the front, with
        // brightness 110, 80 and 50.
        painter.setBrush(QColor::fromHsv((hue + 180) % 360, 80, 110 - 30 * hill));
        // The remainder 0, 1 or 2 puts the centre at 20, 50 or 80 percent of the width. The
        // centres lie below the picture at 1.1, 1.2 and 1.3 of its height; with a radius of half
        // the height, the hilltops show at 0.6, 0.7 and 0.8.
        painter.drawEllipse(QPointF(image.width() * (0.2 + 0.3 * double((seed >> hill) % 3)),
                                    image.height() * (1.1 + 0.1 * hill)),
                            image.width() * 0.5, image.height() * 0.5);
    }
    return {QPixmap::fromImage(image)};
}

// Describes the one sample card. Its mount path is also the beginning of every path that file
// builds.
VolumeInfo card() {
    return {.mountPath = u"/media/A005"_s,
            .name = u"A005"_s,
            .uuid = u"A005"_s,
            .isReadOnly = true,
            .capacity = 256'000'000'000};
}

// The folder must be empty or end in a slash, because it is joined to the name as it is.
// "XDROOT/Clip/" becomes the group "/XDROOT/Clip", with the last slash cut off; an empty folder
// gives no group.
BrowseEntry file(const QString& folder, const QString& name, quint64 size) {
    return {.path = u"/media/A005/"_s + folder + name,
            .name = name,
            .kind = MediaBrowser::kind(name, false),
            .size = size,
            .group = folder.isEmpty() ? std::nullopt : std::optional(u'/' + folder.chopped(1))};
}

// The common starting point of most scenes here: seven clips, three sounds and one photo. The
// order matters, as inspector picks an entry by its index.
BrowseState onCard() {
    BrowseState state{.source = BrowseSource{card(), BrowseSource::Kind::card}, .flat = true};
    // Sizes grow with the number, from 3.17 GB for clip 1 to 22.19 GB for clip 7.
    for (int clip = 1; clip <= 7; ++clip)
        state.listing.entries << file(u"XDROOT/Clip/"_s, u"A005C00%1_261231AB.MXF"_s.arg(clip),
                                      quint64(clip) * 3'170'000'000);
    for (int take = 1; take <= 3; ++take)
        state.listing.entries << file(u"XDROOT/Sound/"_s, u"T00%1.WAV"_s.arg(take), 78'000'000);
    state.listing.entries << file(u"XDROOT/Stills/"_s, u"DSC00041.JPG"_s, 8'200'000);
    state.folderCamera = u"Sony FX6"_s;
    return state;
}

// Offers the card first and then the sample drives as sources, whichever of them the given state
// is browsing.
MediaPageState page(const BrowseState& browser) {
    MediaPageState state{.browser = browser, .sources = {{card(), BrowseSource::Kind::card}}};
    for (const VolumeInfo& drive : SampleCards::drives())
        state.sources.append({drive, BrowseSource::Kind::drive, true});
    return state;
}

// Passes pictureOf to the page, so thumbnails are painted here and no media files are needed. The
// minimum height also counts when the picture is measured, so even a page with little on it
// becomes 640 high.
QWidget* make(const MediaPageState& state) {
    auto* page = new MediaPage(pictureOf);
    page->setMinimumHeight(640);
    page->display(mediaPage(state));
    return page;
}

// Keeps the card as the source but replaces its listing and drops the camera, which was set for
// the replaced files. The listing itself tells why nothing is shown: no files, files passed over,
// or an unreadable folder.
QWidget* empty(const BrowseListing& listing) {
    BrowseState state = onCard();
    state.listing = listing;
    state.folderCamera.reset();
    return make(page(state));
}

// The listing is cleared as well, so the page has no entries to show while it loads.
QWidget* loading() {
    BrowseState state = onCard();
    state.loading = true;
    state.listing = {};
    return make(page(state));
}

QWidget* folders() {
    BrowseState state{.source = BrowseSource{SampleCards::drives()[0], BrowseSource::Kind::drive, true},
                      .stack = {u"/media/SHOOT_A/Northern Light"_s, u"/media/SHOOT_A/2026-12-31"_s}};
    for (const auto& name : {u"A004"_s, u"A005"_s, u"T004"_s})
        state.listing.entries.append({.path = name, .name = name, .kind = BrowseEntry::Kind::folder});
    state.listing.entries << file({}, u"Bericht.pdf"_s, 210'000) << file({}, u"notes.txt"_s, 900);
    MediaPageState shown = page(state);
    // The card is being ejected while a drive is browsed, so the two states appear together in the
    // list of sources.
    shown.ejecting = {card().mountPath};
    return make(shown);
}

QWidget* inspector() {
    BrowseState state = onCard();
    state.listing.unreadable = {u"/media/A005/XDROOT/Sub"_s};
    // Index 1 is the second clip, A005C002, which the metadata below is named after; path and size
    // are then taken from this entry so that they agree with it.
    state.selection = state.listing.entries[1];
    ClipMetadata meta(u"A005C002_261231AB"_s, state.selection->path);
    meta.manufacturer = u"Sony"_s;
    meta.model = u"ILME-FX6V"_s;
    meta.serial = u"5010482"_s;
    meta.lens = u"FE 24-70mm F2.8 GM II"_s;
    meta.codec = u"avc1"_s;
    meta.codecName = u"H.264 (AVC)"_s;
    meta.codecProfile = u"High 4:2:2 @ L5.1"_s;
    meta.bitDepth = 10;
    meta.chromaSubsampling = u"4:2:2"_s;
    meta.width = 3840;
    meta.height = 2160;
    meta.fps = 25;
    meta.bitrateMbps = 240;
    meta.colorProfile = u"S-Log3 / S-Gamut3.Cine"_s;
    meta.iso = u"800"_s;
    meta.whiteBalance = u"5600 K"_s;
    meta.durationSeconds = 187;
    meta.fileTimecode = Timecode{10, 42, 7, 12};
    meta.audioChannels = 4;
    meta.audioSampleRate = 48000;
    meta.fileSize = state.selection->size;
    meta.container = u"MXF"_s;
    state.meta = meta;
    return make(page(state));
}

// Scenes that need a variation wrap their call in a lambda, because a scene's function takes no
// arguments. The first one passes an empty state, without even the sample sources.
const Scene scenes[] = {
    {u"media-no-source"_s, [] { return make({}); }, {770}},
    {u"media-loading"_s, loading, {770}},
    {u"media-card-empty"_s, [] { return empty({}); }, {770}},
    {u"media-card-other-files"_s, [] { return empty({.passedOver = 64'000'000'000}); }, {770}},
    {u"media-card-unreadable"_s, [] { return empty({.unreadable = {u"/media/A005"_s}}); }, {770}},
    {u"media-folders"_s, folders, {770}},
    {u"media-clips"_s, [] { return make(page(onCard())); }, {770, 1030}},
    {u"media-inspector"_s, inspector, {770, 1230}},
};

}  // namespace
