// The row of a card in progress, in all its states.
#include "CardRows/CardRow.h"
#include "Design/Sheet.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Support/IssueCode.h"

namespace {

const QString longName = u"Drohne Zweite Einheit mit einem sehr langen Namen"_s;

// Each state below the one before, as on the page.
class Rows : public QWidget {
public:
    Rows() {
        column = new QVBoxLayout(this);
        column->setContentsMargins(16, 16, 16, 16);
        column->setSpacing(16);
    }
    // The row gets what cardRow() makes of card, drives and settings, and is expanded after that.
    // The layout makes it a child of this widget, which deletes it in the end; nobody else has to
    // keep it.
    void add(const CardState& card, bool isExpanded = false,
             QList<VolumeInfo> volumes = SampleCards::drives(), const GlobalSettings& global = {}) {
        auto* row = new CardRow;
        row->display(cardRow(CardRowState{.card = card, .volumes = volumes, .global = global}));
        row->setExpanded(isExpanded);
        column->addWidget(row);
    }

private:
    QVBoxLayout* column;
};

// Works on its own copy and returns it, so each row starts from a fresh sample and no change
// reaches the next one.
CardState with(CardState card, const std::function<void(CardState&)>& change) {
    change(card);
    return card;
}

QWidget* beforeTheCopy() {
    auto* rows = new Rows;
    rows->add(SampleCards::inserted());
    rows->add(with(SampleCards::waiting(), [](CardState& card) { card.checkingExisting = 0.42; }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) { card.countdown = 7; }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) { card.foundAtLaunch = true; }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) {
        card.queued = true;
        card.message = text(u"Startet, sobald die laufende Kopie fertig ist."_s,
                            u"Starts as soon as the running copy has finished."_s);
    }));
    // Camera name, volume name and colour profiles are long in the same row, together with
    // countdown and writable mount, so that they compete for its width.
    rows->add(with(SampleCards::waiting(u"T004"_s), [](CardState& card) {
        CardPlan& plan = card.prepared->plan;
        plan.card.kind = CardKind::audio;
        plan.cameraName = longName;
        plan.model = u"MixPre-6 II"_s;
        card.volume->name = u"SOUND_CARD_WITH_A_VERY_LONG_VOLUME_NAME_OF_THE_SECOND_UNIT"_s;
        card.prepared->colorProfiles = {u"S-Gamut3.Cine/S-Log3-Cine"_s, u"S-Log3"_s};
        card.countdown = 10;
        card.mountedWritable = true;
    }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) {
        card.stage = PipelineStage::failed;
        card.message = text(u"Auf „SHOOT_B“ fehlen 12,4 GB."_s, u"“SHOOT_B” lacks 12.4 GB."_s);
    }));
    return rows;
}

// A card that was copied before. Each copy starts as present, then the last one gets the given
// state: known(Kind::missing) has every drive present but the last, known(Kind::present) has them
// all.
CardState known(BackupCheck::State::Kind second) {
    using Kind = BackupCheck::State::Kind;
    return with(SampleCards::waiting(), [=](CardState& card) {
        card.prepared->plan.previous = SampleCards::done(u"A005"_s);
        // Both get the same fingerprint, so that the plan matches the earlier record;
        // copiedBefore() clears one of them for the row with new files.
        card.prepared->plan.previous->fingerprint = card.prepared->plan.fingerprint = u"same"_s;
        card.backup.emplace().recordSafe = true;
        for (const VolumeInfo& drive : SampleCards::drives())
            card.backup->copies << BackupCheck::Copy{.volumeUUID = drive.uuid,
                                                     .driveName = drive.name,
                                                     .physicalIdentity = drive.name,
                                                     .copiedAt = dateFromSeconds(1798725900),
                                                     .state = {Kind::present}};
        card.backup->copies.last().state = {second, 3, 29};
    });
}

QWidget* copiedBefore() {
    using Kind = BackupCheck::State::Kind;
    auto* rows = new Rows;
    rows->add(known(Kind::present));
    rows->add(known(Kind::missing));
    rows->add(known(Kind::notConnected));
    rows->add(with(known(Kind::present), [](CardState& card) { card.backup.reset(); }));
    // Without its fingerprint the earlier record no longer equals the plan: 12 files are new, and
    // the countdown runs.
    rows->add(with(known(Kind::present), [](CardState& card) {
        card.prepared->plan.previous->fingerprint.clear();
        card.prepared->newFiles = 12;
        card.countdown = 7;
    }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) {
        card.prepared->plan.resumed = ResumedCopy{.roll = u"A005"_s, .matchedFiles = 18, .totalFiles = 29};
        card.countdown = 7;
    }));
    const QString folder = u"/media/set/%1/Northern Light/DT04_20261231/A-Cam/A005"_s;
    rows->add(with(SampleCards::waiting(), [&](CardState& card) {
        // value_or() copies what is there before emplace() replaces it, so the matches add up: the
        // first turn starts from a new result and leaves SHOOT_A, the second keeps it and adds
        // SHOOT_B. A plain emplace() in the loop would leave SHOOT_B alone.
        for (const QString& drive : {u"SHOOT_A"_s, u"SHOOT_B"_s})
            card.existing.emplace(card.existing.value_or(ExistingCopies::Result())).matches
                << ExistingCopies::Match{drive, folder.arg(drive), 29, 29, drive};
    }));
    // Matches that are not whole, 18 and 4 of 29 against 29 of 29 in the row above, the second in
    // a folder with a long name.
    rows->add(with(SampleCards::waiting(), [&](CardState& card) {
        card.existing.emplace().matches = {
            {u"SHOOT_A"_s, folder.arg(u"SHOOT_A"_s), 18, 29, u"A"_s},
            {u"ARCHIV"_s, folder.arg(u"ARCHIV/Noch ein Ordner mit langem Namen"_s), 4, 29, u"C"_s}};
    }));
    rows->add(with(SampleCards::waiting(), [](CardState& card) {
        card.prepared->plan.existingRoll = ExistingRollFolder{
            .name = u"A005"_s, .drives = {u"SHOOT_A"_s, u"SHOOT_B"_s}, .matchedFiles = 3, .totalFiles = 29};
        card.overrides.existingFolder = ExistingFolderChoice::addMissing;
    }));
    return rows;
}

// In the order of the stages: preflight, copying, checking, analysing, reports. Copying has four
// rows, for a fast copy, a slow drive, a shorter list of drives and a standstill.
QWidget* whileCopying() {
    auto* rows = new Rows;
    rows->add(with(SampleCards::waiting(), [](CardState& card) { card.stage = PipelineStage::preflight; }));
    rows->add(with(SampleCards::copying(), [](CardState& card) {
        card.progress->bytesPerSecond = 1.5e9;
        card.prepared->destinations.last().destination.name = u"SHOOT_B mit einem langen Namen"_s;
    }));
    rows->add(with(SampleCards::copying(), [](CardState& card) {
        card.progress->bytesPerSecond = 142e6;
        card.progress->slowDrives = {{u"uuid of SHOOT_B"_s, 142e6}};
    }));
    // Just SHOOT_A is handed over as a connected drive, while the card keeps the destinations of
    // the sample.
    rows->add(SampleCards::copying(0.38), false, {SampleCards::drive(u"SHOOT_A"_s)});
    rows->add(with(SampleCards::copying(0.38), [](CardState& card) {
        card.progress->bytesPerSecond = 0;
        card.progressAt = currentDate() - std::chrono::minutes(2);
    }));
    rows->add(SampleCards::checking());
    // Starts from a check that is through and puts numbers of files in place of its bytes: 3 of
    // 29, about 10 %.
    rows->add(with(SampleCards::checking(1), [](CardState& card) {
        card.stage = PipelineStage::analysing;
        card.progress = CopyProgress{.bytesDone = 3, .bytesTotal = 29, .filesDone = 3, .filesTotal = 29};
    }));
    rows->add(with(SampleCards::checking(1), [](CardState& card) {
        card.stage = PipelineStage::reports;
        card.progress = CopyProgress();
    }));
    return rows;
}

// Rows that are unfolded. The first has the lock setting, an unknown camera, a warning and an
// error, of which the error alone names a file; the second is being copied and has a long part in
// its roll.
QWidget* withDetails() {
    auto* rows = new Rows;
    GlobalSettings locks;
    locks.lockCards = true;
    rows->add(with(SampleCards::waiting(u"X001"_s),
                   [](CardState& card) {
                       CardPlan& plan = card.prepared->plan;
                       plan.unknownCamera = true;
                       plan.issues = {
                           Issue(Severity::warning, "clip-gap",
                                 text(u"Clips 12 bis 14 fehlen auf der Karte."_s,
                                      u"Clips 12 to 14 are missing on the card."_s)),
                           Issue(Severity::error, "incomplete-clip",
                                 text(u"Ein Clip ist unvollständig."_s, u"A clip is incomplete."_s),
                                 u"PRIVATE/M4ROOT/CLIP/C0019.MP4"_s)};
                   }),
              true, SampleCards::drives(), locks);
    rows->add(with(SampleCards::copying(),
                   [](CardState& card) {
                       // Needs a sample whose roll has at least one component, as the first is
                       // overwritten in place.
                       card.prepared->plan.rollComponents[0] = longName;
                       card.prepared->plan.previous = SampleCards::done(u"B004"_s);
                   }),
              true);
    return rows;
}

// The functions are stored, not their widgets: these arrays are filled before main() runs, when
// there is no QApplication yet and no widget can be made. Each scene has two widths, 640 and 980.
const Scene scenes[] = {{u"card-before"_s, beforeTheCopy, {640, 980}},
                        {u"card-known"_s, copiedBefore, {640, 980}},
                        {u"card-copying"_s, whileCopying, {640, 980}},
                        {u"card-details"_s, withDetails, {640, 980}}};

}  // namespace
