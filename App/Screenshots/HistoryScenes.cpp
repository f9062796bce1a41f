// The history page: the cards with the details of one, and the clips with their drives.
#include "ClipNotes/ClipNoteRow.h"
#include "Components/Disclosure.h"
#include "Design/Fmt.h"
#include "HistoryPage/HistoryPage.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Support/IssueCode.h"

namespace {

// Made anew at each start, so it must not be compared with anything stored. Cards, clips and the
// table of names share it, and through it a record finds its project. It has to stand before
// projects, which is built from it.
const QUuid film = QUuid::createUuid();
const ProjectNames projects{{film, u"Northern Light"_s}};

using Change = std::function<void(CardRecord&)>;

// A finished card of the film with six clips that passed their test. For A004 the paths run from
// A004C001 to A004C006. The change comes last, so it can override everything that is set before
// it.
CardRecord card(const QString& roll, const Change& change = nullptr) {
    CardRecord card = SampleCards::done(roll);
    card.projectID = film;
    card.dayNumber = 4;
    card.serial = u"10426"_s;
    for (int number = 1; number <= 6; ++number)
        card.clipTests << ClipTestResult{.path = u"XDROOT/Clip/%1C00%2_261231AB.MXF"_s.arg(roll).arg(number),
                                         .status = ClipTestStatus::ok};
    if (change) change(card);
    return card;
}

void lock(CardRecord& card) {
    card.lockedAt = card.createdAt;
}

// Leaves three kinds of copies behind. The last copy is marked as damaged first, then a copy of
// the first one is appended as SHUTTLE and marked as lost. The order matters, because last() means
// a different copy after the append.
void damage(CardRecord& card) {
    card.copies.last().damagedAt = card.createdAt;
    card.copies << card.copies.first();
    card.copies.last().volumeName = u"SHUTTLE"_s;
    card.copies.last().lostAt = card.createdAt;
    // Reaches for the second and third clip, so it can only be used on a card that already has its
    // clip tests. card() adds them before it calls the change.
    card.clipTests[1].status = ClipTestStatus::defective;
    card.clipTests[2].status = ClipTestStatus::untestable;
    card.issues = {Issue(Severity::warning, "clip-gap",
                         text(u"Clips 12 bis 14 fehlen auf der Karte. Wurden sie in der Kamera gelöscht?"_s,
                              u"Clips 12 to 14 are missing on the card. Were they deleted in the camera?"_s),
                         std::nullopt, true)};
}

QList<CardRecord> cards() {
    QList<CardRecord> cards;
    for (const QString& roll : {u"A001"_s, u"B001"_s, u"A002"_s, u"B002"_s, u"A003"_s, u"B003"_s, u"A004"_s})
        cards << card(roll);
    // The indexes follow the list above: 1 is B001, 5 is B003. Whoever reorders the rolls moves
    // the lock and the damage to other cards.
    lock(cards[1]);
    damage(cards[5]);
    // The sound card is appended after the others and dated 40 minutes later. full() takes it from
    // the end of the list for the inspector.
    cards << card(u"T004"_s, [](CardRecord& sound) {
        sound.cameraName = ui(u"Ton"_s, u"Sound"_s);
        sound.model = u"MixPre-6 II"_s;
        sound.createdAt += std::chrono::minutes(40);
    });
    return cards;
}

// The state shown for a card is derived from its standing, as in the inspector. The inspector is
// hidden from the start, so a scene that needs it has to call show().
HistoryPage* page(int mode = HistoryPage::showsCards) {
    auto* page =
        new HistoryPage([](const CardRecord& card) { return CardVisualState::of(standingOf(card)); }, mode);
    page->setMinimumHeight(560);
    page->inspector->hide();
    return page;
}

RecordInspectorState details(const CardRecord& record) {
    return {.record = record, .standing = standingOf(record)};
}

QWidget* empty() {
    HistoryPage* history = page();
    history->cards->display({}, {}, {});
    return history;
}

QWidget* full() {
    HistoryPage* history = page();
    // Table, selection and inspector are filled separately. cards() builds its list anew at each
    // call, so the inspector gets its own record and not the one from the table.
    history->cards->display(cards(), projects, {});
    history->cards->selectRow(0);
    history->inspector->display(recordInspector(details(cards().last())));
    history->inspector->displayNotes(cards().last());
    history->inspector->show();
    return history;
}

QWidget* searchedInVain() {
    HistoryPage* history = page();
    // The field and the table are told separately, so both need the same word. None of the rolls,
    // names or models set above contains it.
    history->setSearch(u"alexa"_s);
    history->cards->display(cards(), projects, u"alexa"_s);
    return history;
}

// Shows the inspector without the page around it. The notes come from the same record as the
// details, so both always speak of one card.
RecordInspector* inspector(const RecordInspectorState& state) {
    auto* inspector = new RecordInspector;
    inspector->setMinimumHeight(920);
    inspector->display(recordInspector(state));
    inspector->displayNotes(state.record);
    return inspector;
}

QWidget* safe() {
    return inspector(details(card(u"A004"_s)));
}

QWidget* locked() {
    RecordInspectorState state = details(card(u"A004"_s, lock));
    state.reach = CardRecords::Reach{.report = true};
    RecordInspector* widget = inspector(state);
    // The note names its card by id, and the id has to come from the record on display. It follows
    // display(), since it is added to a widget that is already filled.
    widget->noteUnlock(state.record.id,
                       ui(u"Bitte die Karte %1 einstecken."_s, u"Please insert card %1."_s, u"A004"_s));
    return widget;
}

QWidget* damaged() {
    RecordInspectorState state = details(card(u"A004"_s, damage));
    // The result carries the id of the card that it belongs to, together with the finished
    // sentence.
    state.checkResult = {state.record.id, ui(u"A004 auf SHOOT_B: 1 abweichend, 0 fehlend"_s,
                                             u"A004 on SHOOT_B: 1 mismatched, 0 missing"_s)};
    return inspector(state);
}

QWidget* beingRead() {
    RecordInspectorState state = details(card(u"A004"_s));
    state.isChecking = true;
    return inspector(state);
}

QWidget* withUnsavedNotes() {
    const CardRecord record = card(u"A004"_s);
    RecordInspector* widget = inspector(details(record));
    // Opens the first foldable part and then sends the signal that an edited row would send. The
    // path is taken from the first clip of the same record, so the edit belongs to a clip that the
    // inspector knows.
    widget->findChild<Disclosure*>()->click();
    emit widget->findChild<ClipNoteRow*>()->edited(
        record.clipTests.first().path, {.good = true, .scene = u"12"_s, .take = u"3"_s, .comment = {}});
    return widget;
}

QWidget* clipsOnDrives() {
    const Date checked = dateFromSeconds(1798725900);
    using Place = FootageIndex::Place;
    const Place here{.volumeName = u"SHOOT_A"_s,
                     .path = u"/a"_s,
                     .verifiedAt = checked,
                     .connected = true,
                     .present = true};
    const Place away{.volumeName = u"SHUTTLE"_s, .path = u"/b"_s, .verifiedAt = checked};
    // Variants of the two places: gone is connected but its file is not there, damaged lies on
    // SHOOT_B, and erased sits on the drive that is away and is marked as gone. They are copies,
    // so here and away stay as they are.
    Place gone = here, damaged = here, erased = away;
    erased.state = CopyState::gone;
    gone.present = false;
    damaged.volumeName = u"SHOOT_B"_s;
    damaged.state = CopyState::damaged;
    FootageContent content{.projects = projects, .isSearching = true};
    int number = 0;
    // One clip for each list of places, from three copies down to none at all. The last list is
    // written out as a type, so that it stands for a clip without places.
    for (const QList<Place>& places :
         {QList<Place>{here, damaged, away}, {here, erased}, {gone, away}, {away}, QList<Place>{}}) {
        FootageIndex::Hit hit{.projectID = film,
                              .name = u"A004C00%1_261231AB.MXF"_s.arg(++number),
                              .size = 2'500'000'000,
                              .roll = u"A004"_s,
                              .camera = u"A-Cam"_s,
                              .day = u"2026-12-31"_s,
                              .dayNumber = 4,
                              .places = places};
        // Only the second clip gets a note, marked as good and otherwise empty. The counter was
        // raised while the name was built, so it already holds the number of this clip.
        if (number == 2) hit.note = ClipNote{.good = true, .scene = {}, .take = {}, .comment = {}};
        content.hits << hit;
    }
    // Uses the other mode of the page. The search field gets the text here, while the content only
    // says that a search is on and brings its hits along.
    HistoryPage* history = page(HistoryPage::showsClips);
    history->setSearch(u"a004"_s);
    history->footage->display(content);
    return history;
}

// Whole pages are taken at 770 and partly at 1230 as well, the inspector alone at 340 and partly
// at 290.
const Scene scenes[] = {{u"history-empty"_s, empty, {770}},
                        {u"history-full"_s, full, {770, 1230}},
                        {u"history-in-vain"_s, searchedInVain, {770}},
                        {u"history-clips"_s, clipsOnDrives, {770, 1230}},
                        {u"inspector-safe"_s, safe, {290, 340}},
                        {u"inspector-locked"_s, locked, {340}},
                        {u"inspector-damaged"_s, damaged, {340}},
                        {u"inspector-checking"_s, beingRead, {340}},
                        {u"inspector-unsaved"_s, withUnsavedNotes, {290, 340}}};

}  // namespace
