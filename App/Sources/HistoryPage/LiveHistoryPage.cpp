/*
 * Feeds the history page from the model and passes on what the user asks for. Changes in the
 * model, in the finder or on the page request a redraw, and draw then fills the table or the
 * footage list, and the inspector, from the current state. Which files of the shown card can be
 * reached is asked later and answered through a callback, which stores the answer and requests
 * another redraw.
 */
#include "HistoryPage/LiveHistoryPage.h"

#include <QTimer>

#include "Components/SaveDialog.h"
#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "Platform/Desktop.h"
#include "Platform/Preferences.h"
#include "Stills/Stills.h"

using namespace std::chrono_literals;

namespace {

// The arrow keys pass many cards a second: drives are only asked about the one on which they rest.
constexpr auto restingTime = 150ms;

// If two projects share an id, the first in the list gives the name.
ProjectNames projectNames(const AppModel& model) {
    ProjectNames names;
    const QList<Project> projects = model.context->projects->projects();
    for (const Project& project : projects)
        if (!names.contains(project.id)) names[project.id] = project.name;
    return names;
}

}  // namespace

LiveHistoryPage::LiveHistoryPage(AppModel& model)
    : HistoryPage([&model](const CardRecord& card) { return model.records.state(card); },
                  Preferences::historyMode.value()),
      model(model),
      redraw(new Redraw(this, [this] {
          // A request that comes while the page is hidden is dropped. Nothing is lost by that,
          // because showEvent draws anew.
          if (isVisible()) draw();
      })) {
    redraw->watch(model);
    redraw->watch(finder);
    connect(this, &HistoryPage::changed, redraw, &Redraw::request);
    connect(this, &HistoryPage::modeChosen, this, [](int mode) { Preferences::historyMode.set(mode); });
    // The thread holds its own copy of the list and touches nothing of the page, so it may outlive
    // both the signal and the page.
    connect(footage->table, &FootageTable::filesRequested, this,
            [](const QStringList& files) { std::thread([files] { Desktop::show(files); }).detach(); });
    connect(footage, &FootageSearch::saveRequested, this, &LiveHistoryPage::saveList);
    connectInspector();
}

// Empty when no card is chosen, and also when the history has no record for the chosen one, so
// callers have one case to test.
std::optional<CardRecord> LiveHistoryPage::chosenRecord() const {
    return cards->chosenCard() ? model.context->history->record(*cards->chosenCard()) : std::nullopt;
}

void LiveHistoryPage::connectInspector() {
    // Wraps an action so that the record is looked up when the signal arrives, not when it is
    // connected. Without a chosen record the signal has no effect.
    const auto with = [this](auto action) {
        return [this, action] {
            if (const auto record = chosenRecord()) action(*record);
        };
    };
    connect(inspector, &RecordInspector::reportRequested, this, with([this](const CardRecord& record) {
                model.records.openReport(record, [this](bool opened) {
                    // An empty reached differs from whatever findReach compares it with, so the
                    // next redraw drops the old answer and asks again.
                    if (!opened) reached = {};  // look again
                    redraw->request();
                });
            }));
    connect(inspector, &RecordInspector::copiesRequested, this,
            with([this](const CardRecord& record) { model.records.showCopies(record.copies); }));
    connect(inspector, &RecordInspector::checkRequested, this,
            with([this](const CardRecord& record) { model.recheck.start(record); }));
    connect(inspector, &RecordInspector::unlockConfirmed, this, with([this](const CardRecord& record) {
                // The id is kept with the callback, because another card may be shown when the
                // result arrives. noteUnlock compares it.
                model.records.unlockCard(record, [this, id = record.id](const QString& result) {
                    inspector->noteUnlock(id, result);
                });
            }));
    connect(inspector, &RecordInspector::acknowledged, this, [this](const QUuid& issue) {
        if (cards->chosenCard()) model.records.acknowledge(*cards->chosenCard(), issue);
    });
    connect(inspector, &RecordInspector::notesSaved, &model.records, &CardRecords::saveClipNotes);
}

void LiveHistoryPage::showEvent(QShowEvent* event) {
    draw();  // before the first picture
    HistoryPage::showEvent(event);
}

// When another page is opened, search and choice are forgotten. A closed window keeps them.
void LiveHistoryPage::hideEvent(QHideEvent* event) {
    HistoryPage::hideEvent(event);
    // isHidden tells whether the page itself was hidden. When its window closes, the page gets
    // this event too, but isHidden stays false.
    if (!isHidden()) return;
    // The changed signal this can raise draws nothing, since the page is no longer visible.
    setSearch({});
    cards->startOver();
    inspector->startOver();
    footage->startOver();
    finder.stop();
    model.records.noteOpened(std::nullopt);
    // Drops a check result that was already seen here. One that nobody has seen yet stays in the
    // model.
    forgetSeenResult(std::nullopt);
}

void LiveHistoryPage::draw() {
    if (mode() == showsCards) {
        finder.stop();
        cards->display(model.context->history->cards(), projectNames(model), search());
    } else {
        drawFootage();
    }
    // Also needed while clips are shown: it then hides the inspector and tells the model that no
    // card is open.
    drawInspector();
}

void LiveHistoryPage::drawInspector() {
    const auto record = chosenRecord();
    const bool isShown = record && mode() == showsCards;
    const auto shown = isShown ? std::optional(record->id) : std::nullopt;
    model.records.noteOpened(shown);
    forgetSeenResult(shown);
    if (isShown) {
        // Must run before the content is built: for a new card it empties reach, which would
        // otherwise still describe the previous one.
        findReach(*record);
        const auto& result = model.recheck.result();
        // The result counts as seen once its own card is displayed, which is what allows
        // forgetSeenResult to drop it later.
        if (result && result->card == record->id) seenResult = record->id;
        const auto project = model.context->projects->project(record->projectID);
        inspector->display(
            recordInspector({.record = *record,
                             .standing = model.records.standing(*record),
                             .stills = Stills::cardFolder(*record, project ? project->name : QString(),
                                                          model.context->history->cards()),
                             .reach = reach,
                             .volumes = model.drives.volumes(),
                             .isChecking = model.recheck.running() == record->id,
                             .canCheck = model.recheck.canStart(),
                             .checkResult = result && result->card == record->id ? result : std::nullopt}));
        inspector->displayNotes(*record);
    }
    inspector->setVisible(isShown);
}

// What a check has found stays until another card is shown. It may have taken hours: whoever looked at other
// cards meanwhile finds it here later.
void LiveHistoryPage::forgetSeenResult(const std::optional<QUuid>& shown) {
    // If the result of card A was seen, redrawing A keeps it, while showing B or no card drops it.
    if (!seenResult || seenResult == shown) return;
    seenResult.reset();
    model.recheck.forgetResult();
}

// Runs on each redraw of a card, but asks again only if something the answer depends on has
// changed. The start and the end of a check count as such changes.
void LiveHistoryPage::findReach(const CardRecord& record) {
    Reached now{record.id, record.reportFiles, record.copies, {}, model.recheck.running() == record.id};
    // Path and id together, so that another drive mounted at the same path is noticed as well.
    for (const VolumeInfo& volume : model.drives.volumes()) now.drives << volume.mountPath + volume.id();
    if (now == reached) return;
    // For the same card the old answer stays until the new one comes, so its buttons don't
    // flicker. For another card it would be wrong.
    if (now.card != reached.card) reach.reset();
    reached = now;
    QTimer::singleShot(restingTime, this, [this, record, now] {
        // If cards A, B and C are passed at 0, 50 and 100 ms, the timers of A and B end at 150 and
        // 200 ms, find C in reached and give up. That of C asks at 250 ms.
        if (now != reached) return;
        model.records.findReach(record, [this, now](const CardRecords::Reach& found) {
            // Card, copies or drives may have changed again before the answer came. A late answer
            // must not replace that of the current card.
            if (now != reached) return;
            reach = found;
            redraw->request();
        });
    });
}

void LiveHistoryPage::drawFootage() {
    const ProjectNames names = projectNames(model);
    // Asked on each draw with the whole current state. What is displayed next is whatever the
    // finder has by then; later hits come with another redraw, since the constructor watches the
    // finder.
    finder.ask({.text = search(),
                .onlyClips = footage->onlyClips(),
                .cards = model.context->history->cards(),
                .projects = names,
                .volumes = model.drives.volumes()});
    footage->display({finder.hits(), names, finder.isSearching(), finder.hasAnswer()});
}

void LiveHistoryPage::saveList() {
    SaveDialog{.title = ui(u"Liste sichern"_s, u"Save list"_s),
               .name = ui(u"Clips und Platten.tsv"_s, u"Clips and drives.tsv"_s),
               .filter = ui(u"Tabelle mit Tabulatoren (*.tsv)"_s, u"Tab-separated text (*.tsv)"_s),
               .content = [hits = finder.hits(),
                           names = projectNames(model)] { return FootageIndex::tsv(hits, names).toUtf8(); },
               .failed =
                   [&model = model](const QString& reason) {
                       model.message.show(ui(u"Die Liste wurde nicht gesichert: %1"_s,
                                             u"The list was not saved: %1"_s, reason));
                   }}
        .open(window());
}
