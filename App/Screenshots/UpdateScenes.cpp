// A newer version, in each stage: its sheet, and its banner on Today.
#include "Scene.h"
#include "Updates/UpdateBanner.h"
#include "Updates/UpdateSheet.h"

namespace {

using Stage = Updates::Stage;

// The base of all the scenes: an offer with two notes that can be downloaded and installed. The
// scenes pass another stage or change single fields of their own copy.
UpdateOffer offer(const Stage& stage = {}) {
    return {.version = u"1.1"_s,
            .date = u"2026-03-01"_s,
            .notes = {u"Karten mit sehr vielen kleinen Dateien werden schneller kopiert."_s,
                      u"Neue Kameras: ARRI Alexa 265, Sony Burano."_s},
            .hasDownload = true,
            .canInstall = true,
            .stage = stage};
}

QWidget* sheet(const UpdateOffer& offer) {
    auto* sheet = new UpdateSheet(nullptr);
    // Closing must not delete the sheet, because the caller still holds the pointer.
    sheet->setAttribute(Qt::WA_DeleteOnClose, false);
    sheet->display(offer);
    return sheet;
}

QWidget* banner(const UpdateOffer& offer) {
    auto* banner = new UpdateBanner;
    banner->display(offer);
    return banner;
}

// Shared by the sheet and the banner, so both show the same failure. The long path tests how the
// text wraps.
const Stage failed{
    .kind = Stage::failed,
    .failure = text(
        u"Kein Schreibrecht für /opt/programme/schnittplatz. Bitte im Browser laden und von Hand installieren."_s,
        u"No write access to /opt/programs/editing. Please download in the browser and install by hand."_s)};

QWidget* longNotes() {
    UpdateOffer long_ = offer();
    // Each round doubles the list: 2 notes become 64 after five rounds.
    for (int i = 0; i < 5; ++i) long_.notes += long_.notes;
    // Added after the doubling, so it appears once and makes 65. The repeated word has no space,
    // so there is no ordinary place to break the line.
    long_.notes.prepend(
        u"EinNameOhneEinEinzigesLeerzeichenDerTrotzdemNirgendsAbgeschnittenWerdenDarf_"_s.repeated(2));
    return sheet(long_);
}

// There still is a download, but it can't be installed from here. Notes and date are empty, so
// their places in the sheet have nothing to show.
QWidget* withoutNotes() {
    UpdateOffer without = offer();
    without.notes.clear();
    without.date.clear();
    without.canInstall = false;
    return sheet(without);
}

QWidget* busy() {
    UpdateOffer busy = offer({.kind = Stage::ready});
    // The stage stays at ready, so this differs from "update-sheet-ready" in the busy flag alone.
    busy.isBusy = true;
    return sheet(busy);
}

// Offers are made inside the lambdas, when a scene is painted, and each one is a fresh object.
const Scene scenes[] = {
    {u"update-sheet"_s, [] { return sheet(offer()); }, {520}},
    {u"update-sheet-long"_s, longNotes, {520}},
    {u"update-sheet-browser"_s, withoutNotes, {520}},
    {u"update-sheet-loading"_s, [] { return sheet(offer({.kind = Stage::downloading})); }, {520}},
    {u"update-sheet-ready"_s, [] { return sheet(offer({.kind = Stage::ready})); }, {520}},
    {u"update-sheet-busy"_s, busy, {520}},
    {u"update-sheet-failed"_s, [] { return sheet(offer(failed)); }, {520}},
    {u"update-banner"_s, [] { return banner(offer()); }, {720, 1180}},
    {u"update-banner-loading"_s, [] { return banner(offer({.kind = Stage::downloading})); }, {720}},
    {u"update-banner-ready"_s, [] { return banner(offer({.kind = Stage::ready})); }, {720}},
    {u"update-banner-failed"_s, [] { return banner(offer(failed)); }, {720}},
};

}  // namespace
