// The row of a finished card, in all its states.
#include "CardRows/DoneRow.h"
#include "Design/Fmt.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Support/IssueCode.h"

namespace {

// Stacks finished rows below each other, so that one picture can show many states. The layout
// belongs to the widget, and adding a row to it hands the row over as well, so nobody has to
// delete anything singly.
class Rows : public QWidget {
public:
    Rows() {
        column = new QVBoxLayout(this);
        column->setContentsMargins(16, 16, 16, 16);
        column->setSpacing(8);
    }
    DoneRow* add(DoneRowState state, bool isExpanded = false) {
        // A default standing counts as not given and is derived from the record. A scene that
        // names one, such as replaced or holdsMore, keeps it. A default standing can therefore not
        // be asked for on purpose.
        if (state.standing == CardStanding()) state.standing = standingOf(state.record);
        // Overwrites whatever the scene passed, so that all rows know the same drives.
        state.volumes = SampleCards::drives();
        auto* row = new DoneRow;
        row->display(doneRow(state));
        row->setExpanded(isExpanded);
        column->addWidget(row);
        // Handed back so that a scene can add a note to the row once it is displayed, as with
        // noteReport() and noteRemoval().
        return row;
    }

private:
    QVBoxLayout* column;
};

// Changes its own copy of the card and returns it, so a varied record can be written right inside
// the braces of a state. The change must not be empty, since it is called without a question.
CardRecord with(CardRecord card, const std::function<void(CardRecord&)>& change) {
    change(card);
    return card;
}

Issue notice() {
    return Issue(Severity::warning, "clip-gap",
                 text(u"Clips 12 bis 14 fehlen auf der Karte. Wurden sie in der Kamera gelöscht?"_s,
                      u"Clips 12 to 14 are missing on the card. Were they deleted in the camera?"_s),
                 std::nullopt, true);
}

CardRecord stopped() {
    // A backup that was broken off: partial, with no copies, files or reports, and without the
    // second read. Several rows start from it and add their own reason.
    return with(SampleCards::done(u"B003"_s), [](CardRecord& card) {
        card.status = CardStatus::partial;
        card.copies.clear();
        card.files.clear();
        card.reportFiles.clear();
        card.secondReadDone = false;
    });
}

QWidget* folded() {
    auto* rows = new Rows;
    rows->add({.record = SampleCards::done()});
    rows->add({.record = with(SampleCards::done(u"T004"_s), [](CardRecord& card) {
                   card.kind = CardKind::audio;
                   card.cameraName = u"Ton der zweiten Einheit mit einem langen Namen"_s;
                   card.lockedAt = card.createdAt;
                   // Engages the optional with empty notes, which is not the same as a card
                   // without any.
                   card.clipNotes.emplace();
               })});
    rows->add(
        {.record = with(SampleCards::done(u"A003"_s), [](CardRecord& card) { card.issues = {notice()}; })});
    // The two copies end differently: the one on SHOOT_A is present, the one on SHOOT_B has been
    // replaced. The record itself also has its last copy marked as lost.
    BackupCheck check{.recordSafe = true};
    using Kind = BackupCheck::State::Kind;
    check.copies = {
        {.driveName = u"SHOOT_A"_s, .copiedAt = dateFromSeconds(1798725900), .state = {Kind::present}},
        {.driveName = u"SHOOT_B"_s, .copiedAt = dateFromSeconds(1798725900), .state = {Kind::replaced}}};
    rows->add({.record = with(SampleCards::done(u"A002"_s),
                              [](CardRecord& card) { card.copies.last().lostAt = card.createdAt; }),
               .check = check});
    rows->add({.record = stopped(),
               .canResume = true,
               .message = text(u"„SHOOT_B“ wurde getrennt."_s, u"“SHOOT_B” was disconnected."_s),
               .isCardInserted = true});
    // The standing is given here, so add() does not derive it from the record, which on its own
    // would be just another stopped card.
    rows->add({.record = stopped(), .standing = {CardSituation::replaced}, .backedUpAs = u"B004"_s});
    rows->add({.record = SampleCards::done(u"A001"_s)})->noteReport(false);
    rows->add({.record = SampleCards::done(u"A006"_s), .standing = {CardSituation::holdsMore}});
    rows->add({.record = with(stopped(), [](CardRecord& card) {  // pulled
                   // Runs from 10 to 98, which makes 89 errors. Starting at 10 keeps the number at
                   // two digits, so the names are C0010 to C0098 and all have the same length.
                   for (int clip = 10; clip < 99; ++clip) {
                       const QString path = u"PRIVATE/M4ROOT/CLIP/C00%1.MP4"_s.arg(clip);
                       card.issues << Issue(
                           Severity::error, "source-read",
                           text(u"Quelle nicht lesbar: %1"_s, u"Cannot read source: %1"_s, path));
                   }
               })});
    return rows;
}

QWidget* unfolded() {
    auto* rows = new Rows;
    rows->add({.record = SampleCards::done()}, true);
    rows->add(
        {.record = with(
             SampleCards::done(u"A003"_s),
             [](CardRecord& card) {
                 // These lines reach for the last copy without asking, so the sample card must
                 // have at least one. The other copies stay intact.
                 card.copies.last().damagedAt = card.createdAt;
                 card.copies.last().volumeUUID = u"away"_s;
                 card.copies.last().pathInVolume =
                     u"Northern Light, zweite Staffel/DT04_20261231_München/Drohne Zweite Einheit/A003"_s;
                 // The same notice twice, but only the last one is acknowledged, so a single row
                 // shows both the open and the settled form.
                 card.issues = {notice(), notice()};
                 card.issues.last().acknowledgedBy = u"Ada"_s;
                 card.issues.last().acknowledgedAt = card.createdAt;
             })},
        true);
    rows->add({.record = stopped(), .isCardInserted = true}, true)
        ->noteRemoval(
            ui(u"12 Datei(en) im Papierkorb der Platten."_s, u"12 file(s) moved to the drives' Trash."_s));
    return rows;
}

// Cards of earlier days that are not backed up.
QWidget* stillOpen() {
    auto* rows = new Rows;
    // Gives every row in this scene the same day 3 of the shoot and the right to be hidden. What
    // differs comes from the card alone.
    const auto add = [&](const CardRecord& card, bool isExpanded = false) {
        rows->add({.record = card, .otherProject = Fmt::shootDay(3, u"2026-12-30"_s), .canHide = true},
                  isExpanded);
    };
    // Takes one copy away and marks the one before it as lost, so it needs at least two. With
    // exactly two, one copy remains on record and none can be found.
    const auto losesLastCopy = [](CardRecord& card) {
        card.copies.removeLast();
        card.copies.last().lostAt = card.createdAt;
    };
    add(with(SampleCards::done(u"A002"_s), [](CardRecord& card) {
        // Starts from the files that were copied and adds one more, so the record began with a
        // file that it did not finish. The assignment must come first, since it engages the
        // optional that the next line reaches into.
        card.startedFiles = card.files;
        card.startedFiles->insert(u"PRIVATE/M4ROOT/CLIP/C0099.MP4"_s, 5);
    }));
    add(stopped());
    add(with(SampleCards::done(u"A003"_s), [](CardRecord& card) {
        card.issues = {Issue(
            Severity::warning, "incomplete-clip",
            text(
                u"Unfertige Aufnahme gefunden (C0019.RSV). In der Kamera wiederherstellen und die Karte erneut kopieren."_s,
                u"Unfinished recording found (C0019.RSV). Restore it in the camera and copy the card again."_s),
            std::nullopt, true)};
    }));
    // The same loss twice, first folded and then unfolded, to show both views of it.
    add(with(SampleCards::done(u"A004"_s), losesLastCopy));
    add(with(SampleCards::done(u"A005"_s), losesLastCopy), true);
    return rows;
}

const Scene scenes[] = {{u"done-folded"_s, folded, {672, 980}},
                        {u"done-open"_s, unfolded, {672, 980}},
                        {u"done-earlier"_s, stillOpen, {672, 980}}};

}  // namespace
