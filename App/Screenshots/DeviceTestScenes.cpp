// The device test with everything that it can find, and the question before a drive is formatted.
#include <QCheckBox>

#include "Design/Fmt.h"
#include "DeviceTest/DeviceTestPanel.h"
#include "Format/FormatDriveSheet.h"
#include "SampleCards.h"
#include "Scene.h"

namespace {

using DeviceTest::Kind;
using DeviceTest::Outcome;
using DeviceTest::USBLink;

// Takes speeds in megabytes per second and stores what six seconds at that speed amount to: 412
// becomes 2,472,000,000 bytes in 6 s. Link, fill level and faults come in through the outcome,
// whose bytes and seconds are overwritten. A writing speed of 0 leaves 0 bytes written.
Outcome measured(double reading, double writing, Outcome outcome = {}) {
    outcome.readBytes = quint64(reading * 6e6);
    outcome.writeBytes = quint64(writing * 6e6);
    outcome.readSeconds = outcome.writeSeconds = 6;
    return outcome;
}

// Without an outcome the optional stays empty, which means not tested yet. That differs from a
// default Outcome, which is a result with nothing in it.
TestedDevice drive(const QString& name, const std::optional<Outcome>& outcome = {}) {
    return {{SampleCards::drive(name), Kind::drive, true}, outcome};
}
TestedDevice card(const QString& name, const std::optional<Outcome>& outcome = {}) {
    return {{SampleCards::drive(name), Kind::card, false}, outcome};
}

QWidget* panel(const DeviceTestState& state) {
    auto* panel = new DeviceTestPanel;
    panel->display(deviceTest(state));
    return panel;
}

QWidget* offered() {
    return panel({.devices = {drive(u"SHOOT_A"_s)}, .onToday = true});
}

// Shows three stages at once: the card has its result, SHOOT_A is being tested, and SHOOT_B waits.
// The current device is named by its mount path, so it has to come from the same sample name as
// the entry in the list.
QWidget* running() {
    TestedDevice next = drive(u"SHOOT_B"_s);
    next.isWaiting = true;
    return panel({.devices = {card(u"A005"_s, measured(412, 0, {.link = USBLink{10'000, true}})),
                              drive(u"SHOOT_A"_s), next},
                  .isRunning = true,
                  .current = SampleCards::drive(u"SHOOT_A"_s).mountPath,
                  .progress = 0.4,
                  .isBlocked = true});
}

// T005 gets a default Outcome: tested, but with no bytes and no seconds, so there is no speed to
// work out from it.
QWidget* good() {
    return panel({.devices = {card(u"A005"_s, measured(412, 0)), card(u"T005"_s, Outcome()),
                              drive(u"SHOOT_A"_s, measured(890, 840, {.link = USBLink{10'000, true}}))}});
}

// Each device brings a different finding: a card on a slow link, a drive that is 96 % full and
// writes at 22 MB/s, one that stalled, one that returned wrong data, and one without a result. The
// drive that vanished is handed over in lost and not among the devices.
QWidget* trouble() {
    return panel(
        {.devices = {card(u"A005"_s, measured(38, 0, {.link = USBLink{480, true}})),
                     drive(u"SHOOT_A"_s, measured(180, 22, {.link = USBLink{5'000, true}, .used = 0.96})),
                     drive(u"SHOOT_B"_s, Outcome{.stalled = true}),
                     drive(u"LOCATION_SOUND_AND_STILLS"_s, measured(160, 150, {.wrongData = true})),
                     drive(u"ARCHIV"_s)},
         .lost = {drive(u"SHUTTLE_07"_s, Outcome{.vanished = true})},
         .holdsCards = true});
}

// The drive to be formatted. The sheet and the offer in ready() both take it from here, so they
// speak of the same volume.
VolumeInfo old() {
    VolumeInfo volume = SampleCards::drive(u"SHUTTLE_07"_s);
    volume.fileSystem = u"exfat"_s;
    return volume;
}

FormatDriveSheet* sheet() {
    auto* sheet = new FormatDriveSheet(old(), nullptr);
    // Closing the sheet must not delete it, since the scene hands out the pointer and it has to
    // stay valid.
    sheet->setAttribute(Qt::WA_DeleteOnClose, false);
    return sheet;
}

QWidget* checking() {
    // Neither refuse() nor offer() has been called yet, so this is the sheet as it opens.
    return sheet();
}

QWidget* refused() {
    FormatDriveSheet* refused = sheet();
    refused->refuse(ui(
        u"Auf „SHUTTLE_07“ liegen laut Verlauf Kopien von Karten. Vasterline formatiert diese Platte nicht. Bitte im Finder prüfen und selbst löschen, wenn sie nicht mehr gebraucht werden."_s,
        u"According to the history, “SHUTTLE_07” holds copies of cards. Vasterline does not format it. Check it in Finder and delete them yourself if they are no longer needed."_s));
    return refused;
}

// The sheet with its offer, from which asked(), erasing() and failed() go on. It returns the sheet
// type and not a plain QWidget, because failed() still has to call fail() on it.
FormatDriveSheet* ready() {
    FormatDriveSheet* ready = sheet();
    ready->offer(
        {.volume = old(),
         .wholeDisk = u"sdc"_s,
         .newName = u"NORTHERN__A"_s,
         .otherVolumes = {SampleCards::drive(u"WINDOWS"_s)},
         .usedBytes = 41'300'000'000,
         .sample = {u"Fotos vom Motiv"_s, u"Kostüm.pdf"_s, u"notes.txt"_s,
                    u"Northern_Light_Drehbuch_Fassung_7_mit_allen_Anmerkungen.pdf"_s, u"old projects"_s}});
    return ready;
}

QWidget* asked() {
    return ready();
}

QWidget* erasing() {
    FormatDriveSheet* erasing = ready();
    // Goes the way a user would: tick the box, then press the button. The button is found by its
    // accessible name in the current language, so if the sheet words it differently, nothing is
    // pressed and the picture shows the plain offer.
    erasing->findChild<QCheckBox*>()->click();
    for (Button* button : erasing->findChildren<Button*>())
        if (button->accessibleName() == ui(u"Löschen und formatieren"_s, u"Erase and format"_s))
            button->click();
    return erasing;
}

QWidget* failed() {
    FormatDriveSheet* failed = ready();
    // Reports the failure straight on the offer, without pressing the button first.
    failed->fail(ui(u"Formatieren fehlgeschlagen: Das Laufwerk wird noch benutzt."_s,
                    u"Formatting failed: The drive is still in use."_s));
    return failed;
}

const Scene scenes[] = {{u"device-test-offered"_s, offered, {720, 1300}},
                        {u"device-test-running"_s, running, {720}},
                        {u"device-test-good"_s, good, {720}},
                        {u"device-test-trouble"_s, trouble, {720, 1300}},
                        {u"format-checking"_s, checking, {560}},
                        {u"format-refused"_s, refused, {560}},
                        {u"format-ready"_s, asked, {560}},
                        {u"format-erasing"_s, erasing, {560}},
                        {u"format-failed"_s, failed, {560}}};

}  // namespace
