/*
 * Feeds the Today page from the application model and passes the page's signals back to it. Model
 * changes, a timer and focus moves request a drawing through `redraw`; draw() then picks up new
 * results, displays a freshly built TodayContent and may offer the day plan. That order matters:
 * showNewResults() sets `result`, which content() needs for the banner and offerDayPlan() checks
 * so as not to cover it. The helpers at the top translate model state into the states of rows,
 * tiles, forecast and banner.
 */
#include "Today/LiveTodayPage.h"

#include "CardRows/LiveRows.h"
#include "Components/DriveWithClips.h"
#include "Design/Redraw.h"
#include "Design/TextField.h"
#include "DeviceTest/LiveDeviceTest.h"
#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "Format/LiveFormatDriveSheet.h"
#include "History/CardDays.h"
#include "Platform/Preferences.h"
#include "Projects/NewProject.h"
#include "Today/DayPlanEditor.h"
#include "Today/TodayCards.h"
#include "Updates/LiveUpdates.h"

using namespace std::chrono_literals;

namespace {

// Each card must have a sight, as its id is read without a check. The count of equal names
// includes the card itself, so more than 1 means that another one shares the name: A001, A001,
// B002 gives true, true, false.
QList<CardRowContent> notCopied(const AppModel& model, const QList<KnownCard>& listed) {
    QList<CardRowContent> rows;
    for (const KnownCard& card : listed) {
        const auto isCalledSo = [&](const KnownCard& other) { return other.name() == card.name(); };
        rows << notCopiedRow(card, model.controller.leftOut(card.sight->id) != nullptr,
                             std::ranges::count_if(listed, isCalledSo) > 1,
                             otherProject(model, card.project()));
    }
    return rows;
}

// Without a volume just the id is filled in and the rest keeps its defaults, so a drive that is
// not connected can't be ejected; its name has to come from the caller. Exclusion and the camera's
// sign depend on the volume's UUID and are skipped when it has none.
DriveTileState tile(const AppModel& model, const QString& id, const std::optional<VolumeInfo>& volume) {
    DriveTileState drive{.id = id, .volume = volume};
    if (!volume) return drive;
    drive.name = volume->name;
    drive.ejecting = model.ejector.ejecting().contains(volume->mountPath);
    drive.canEject = true;
    drive.isExcluded = volume->uuid && model.settings.global().neverDestination.contains(*volume->uuid);
    drive.isBlank = model.drives.blankDrives().contains(volume->id());
    drive.holdsClips = model.controller.standings().holdsClips(*volume);
    if (volume->uuid) drive.ofCamera = model.context->cameraDrives->signOn(*volume->uuid);
    return drive;
}

// The name of the drive that is known by this id, wherever it is now.
QString driveWithID(const AppModel& model, const QString& uuid) {
    // The first hit wins: a connected volume knows its present name, then come the names stored
    // with the projects, and last those noted with verified copies. If none of them knows the id,
    // a general phrase is returned, so the result can be put into a text without a check.
    if (const auto volume = model.drives.volume(uuid)) return volume->name;
    for (const Project& project : model.context->projects->projects())
        for (const ProjectDestination& drive : project.destinations)
            if (drive.volumeUUID == uuid) return drive.name;
    const QList<CardRecord> cards = model.context->history->cards();
    for (const CardRecord& card : cards)
        for (const VerifiedCopy& copy : card.copies)
            if (copy.volumeUUID == uuid) return copy.volumeName;
    return ui(u"eine andere Platte"_s, u"another drive"_s);
}

// Sorts the drives into destinations, others, those with clips and twins. The last two are filled
// at the end, because they take only volumes that neither of the first two lists shows already.
DrivesRowState drivesOf(const AppModel& model, const Project& project) {
    DrivesRowState state{.mode = project.destinationMode(),
                         .note = model.controller.destinationNote(),
                         .takesDrives = model.settings.global().autoDestinations};
    for (const ProjectDestination& destination : project.destinations) {
        const auto volume = model.drives.volume(destination.volumeUUID);
        DriveTileState drive = tile(model, destination.volumeUUID, volume);
        // The name stored with the project replaces the one that tile() took from the volume. For
        // a destination that is not connected it is the only name there is.
        drive.name = destination.name;
        drive.location = destination.location;
        drive.untrusted = destination.untrusted;
        if (volume) drive.cardsLeft = model.drives.cardsLeft(*volume);
        if (const auto warning = volume ? model.driveWarnings.of(*volume) : std::nullopt)
            drive.health = warning->current();
        state.destinations += drive;
    }
    // These tiles have the mount path as their id, unlike destinations, which have the volume
    // UUID.
    for (const VolumeInfo& volume : model.drives.otherDrives())
        state.others += tile(model, volume.mountPath, volume);
    const QList<VolumeInfo> twins = model.drives.twins();
    for (const VolumeInfo& volume : model.drives.volumes()) {
        DriveTileState drive = tile(model, volume.mountPath, volume);
        // Compared by mount path, because the ids of destinations and others are of different
        // kinds. A destination that is not connected has no volume and matches nothing.
        const bool isShown =
            std::ranges::any_of(state.destinations + state.others, [&](const DriveTileState& other) {
                return other.volume && other.volume->mountPath == volume.mountPath;
            });
        if (isShown) continue;
        // Clips come before twins: a volume that is both is listed with the clips only. One that
        // is neither appears in no list.
        if (drive.holdsClips) {
            state.withClips += drive;
        } else if (twins.contains(volume)) {
            // Whatever twins() returns must have a sharedUUID, which is read without a check here.
            drive.twin = driveWithID(model, *volume.sharedUUID);
            state.twins += drive;
        }
    }
    return state;
}

// Forecasts from the connected destinations only; when none is connected there is nothing to
// measure against and the result is empty. `today` gets the day's cards for which backupOf() finds
// nothing, while `known` is the experience from which the estimate is made.
std::optional<SpaceForecast::Result> forecastOf(const AppModel& model, const Project& project,
                                                const QString& day, const std::optional<DayPlan>& plan) {
    QList<SpaceForecast::Volume> drives;
    for (const ProjectDestination& destination : project.destinations)
        if (const auto volume = model.drives.volume(destination.volumeUUID))
            drives.append({destination.name, volume->available, volume->capacity});
    if (drives.isEmpty()) return std::nullopt;
    const History& history = *model.context->history;
    const QList<CardRecord> cards = history.cards(project.id);
    const CardDays ofToday(day);
    QList<CardRecord> today;
    // Points into `cards`, which therefore has to stay alive and unchanged until estimate() has
    // returned.
    QList<const CardRecord*> known;
    for (const CardRecord& card : cards) {
        // With five cards, two of them of today, `known` gets all five if there is a plan, but
        // only the three earlier ones if there is none.
        const bool isOfToday = ofToday.contain(card);
        // Without a plan, the earlier days tell how many cards to expect.
        if (plan || !isOfToday) known << &card;
        // Also one that is being finished: it is on the drives already.
        if (isOfToday && !history.backupOf(card)) today << card;
    }
    return SpaceForecast::estimate(plan, today, known, drives);
}

// To be called only for a card that has a result. The record in the history is preferred to the
// one kept in the result, so that the banner shows what is known now; the latter is used if the
// history no longer has it.
ResultBanner bannerOf(const AppModel& model, const CardState& card) {
    const CardRecord record =
        model.context->history->record(card.result->record.id).value_or(card.result->record);
    return resultBanner(record, model.records.standing(record));
}

}  // namespace

// The two row makers go to the base class before the member `model` is bound, so they capture the
// constructor's parameter. They and the connections below hold references to the model, which has
// to outlive the page. A card without an item in the controller gets the row for cards that were
// not copied.
LiveTodayPage::LiveTodayPage(AppModel& model)
    : TodayPage({.card =
                     [&model](const CardRowContent& card) {
                         const CardItemPtr item = model.controller.item(card.id);
                         return item ? liveCardRow(model, item) : liveNotCopiedRow(model, card.id);
                     },
                 .done = [&model](const DoneRowContent& card) { return liveDoneRow(model, card.id); }}),
      model(model),
      redraw(new Redraw(this, [this] { draw(); })) {
    redraw->watch(model);
    connect(&clock, &QTimer::timeout, redraw, &Redraw::request);  // the next day begins by itself
    clock.start(1min);
    // The focus also moves while the parts of the page are destroyed, after `redraw`.
    connect(qApp, &QApplication::focusChanged, redraw, [this] {
        focusSince = std::chrono::steady_clock::now();
        redraw->request();  // what waited for the end of typing
    });

    connect(header, &TodayHeader::projectChosen, &model.projects, &ProjectActions::setActive);
    // The day is asked for when the signal arrives, not when it is connected, so that a page left
    // open into the next day stores the place under that day.
    connect(header, &TodayHeader::placeChosen, this,
            [&model](const QString& place) { model.projects.setLocation(place, CardRecords::today()); });
    connect(this, &TodayPage::newProjectRequested, this,
            [this, &model] { askForNewProject(model, window()); });
    connect(this, &TodayPage::projectsRequested, &model, [&model] { model.select(SidebarItem::projects); });
    connect(proxies, &ProxyStatusLine::stopRequested, &model.proxies, &ProxyQueue::cancelAll);
    connect(drives, &DrivesRow::ejectRequested, &model.ejector, &Ejector::requestEject);
    connect(plan, &DayPlanBox::editRequested, this, &LiveTodayPage::editDayPlan);

    connect(drives, &DrivesRow::formatRequested, this, [this, &model](const VolumeInfo& volume) {
        (new LiveFormatDriveSheet(model, volume, window()))->open();
    });

    join(*deviceTest, model, true);
    join(*update, model);

    AutomationController& queue = model.controller;
    // The drive is captured by value, as the signal's reference may be gone by the time the
    // question is answered. Only a drive with clips on it leads to a question; any other is used
    // at once.
    connect(drives, &DrivesRow::useRequested, this, [this, &model](const VolumeInfo& drive) {
        const auto use = [&model, drive] { model.controller.useAsDestination(drive); };
        model.controller.standings().clipsOn(drive) ? askForDriveWithClips(drive.name, window(), use) : use();
    });
    connect(drives, &DrivesRow::copyRequested, &queue,
            [&queue](const VolumeInfo& drive) { queue.addManually(drive.mountPath); });
    connect(this, &TodayPage::startAllRequested, &queue, &AutomationController::startAll);
    // The ids are collected first and hidden in one call, so the list is not changed while it is
    // being walked through.
    connect(this, &TodayPage::openCardsHidden, &queue, [&queue] {
        QList<QUuid> cards;
        for (const SharedRecord& card : queue.cards().inOneLine()) cards << card->id;
        queue.hide(cards);
    });
    connect(this, &TodayPage::dataLossAccepted, &queue, &AutomationController::acceptDataLoss);
    connect(this, &TodayPage::mountRequested, &queue, &AutomationController::mountHeldBack);
    connect(this, &TodayPage::heldBackDismissed, &queue, &AutomationController::dismissHeldBack);
}

// While the page was hidden, draw() returned early, so its contents may be old. Results and the
// day plan are left to the requested drawing.
void LiveTodayPage::showEvent(QShowEvent* event) {
    display(content());  // before the first picture
    redraw->request();   // with all that belongs to it
    TodayPage::showEvent(event);
}

void LiveTodayPage::draw() {
    // Returning before showNewResults() leaves results unmarked while the page is hidden, and so
    // they are still new when it is shown.
    if (!isVisible()) return;
    showNewResults();
    display(content());
    offerDayPlan();
}

// Builds everything anew from the model and changes nothing. The day is read once, so that header,
// plan and forecast agree even if the day changes meanwhile. Without an active project, drives,
// plan and forecast keep their defaults.
TodayContent LiveTodayPage::content() const {
    const QString day = CardRecords::today();
    const auto project = model.projects.active();
    const TodayCards cards = todayCards(model.controller.cards().today(), day,
                                        project ? std::optional(project->id) : std::nullopt);
    const AutomationController& queue = model.controller;
    const ProxyQueue& proxyQueue = model.proxies;

    TodayContent content{
        .header = todayHeader({day, project, model.projects.all(), cards.counted}),
        .notices = TodayNotices::work(model.maintenance.reminders(), model.maintenance.idleCheckRunning(),
                                      model.unfinished.cards()),
        .openCards = TodayNotices::openCards(model.maintenance.openCards()),
        .proxies = proxyStatus(proxyQueue.finished(), proxyQueue.waiting(), proxyQueue.current(),
                               proxyQueue.errors()),
        .battery = TodayNotices::battery(model.power.batteryWarning()),
        .ready = cards.ready(),
        .atOnce = model.settings.global().parallelCards(),
        .heldBack = heldBackCards(queue.heldBack()),
        .update = offeredOnToday(model),
        .damagedFiles = TodayNotices::damagedFiles(JSONStore::unreadable(), SaveProblems::all()),
        .dataLoss = TodayNotices::dataLoss(model.context->history->seen.loss())};
    if (project) {
        const auto plan = model.context->projects->dayPlan(project->id, day);
        content.drives = drivesRow(drivesOf(model, *project));
        content.plan = dayPlan(plan, cards.counted);
        content.forecast = spaceForecast(forecastOf(model, *project, day, plan));
    }
    // Only the id is remembered, so the item may have left the queue since; then there is no
    // banner.
    const CardItemPtr finished = result ? queue.item(*result) : nullptr;
    if (finished && finished->state().result)  // it may be copied again already
        content.result = bannerOf(model, finished->state());
    for (const CardState& card : cards.running) content.running += cardRow(model, card);
    // Cards that were not copied share the list with the running ones. They are added before the
    // check for emptiness, which they therefore prevent.
    content.running += notCopied(model, cards.notCopied);
    if (content.running.isEmpty() && cards.open.isEmpty() && cards.done.isEmpty()) {
        const auto mayBeCameras = [&](const VolumeInfo& drive) {
            return queue.standings().holdsClips(drive);
        };
        const QList<VolumeInfo> others = model.drives.otherDrives();
        // Drives that hold clips are not counted as possible destinations: three other drives, one
        // of them with clips, give 2.
        content.empty = emptyToday(project, others.size() - std::ranges::count_if(others, mayBeCameras));
    }
    // Whoever has inserted a card that can't be copied, or has to decide something before any card is, has to
    // see that, and no invitation to insert one.
    const bool isStopped =
        !cards.failed.isEmpty() || !queue.heldBack().isEmpty() || queue.blockedByDataLoss();
    // An empty state that has a button stays even then, because the button offers something to do.
    if (isStopped && content.empty && content.empty->button.isEmpty()) content.empty.reset();
    for (const KnownCard& card : cards.open) content.open += doneRow(model, card);
    for (const KnownCard& card : cards.done) content.done += doneRow(model, card);
    for (const CardState& card : cards.failed) content.failed += cardRow(model, card);
    return content;
}

// Each card's result is shown once. One that finishes while another page is open waits for this one.
void LiveTodayPage::showNewResults() {
    // If several results are new in one pass, all are marked as shown and the last one in the
    // order of the items becomes the large one. The marks are in the model, not in the page.
    for (const CardItemPtr& item : model.controller.items()) {
        if (!item->state().result || model.shownResults.contains(item->id())) continue;
        model.shownResults.insert(item->id());
        result = item->id();
        // Each result starts its own timer, which may clear only its own card. If A finishes at 0
        // s and B at 3 s, A's timer finds B at 8 s and does nothing; B goes at 11 s.
        QTimer::singleShot(8s, this, [this, card = item->id()] {
            if (result != card) return;
            result.reset();
            redraw->request();
        });
    }
}

// Whoever has just gone to a field is about to type.
bool LiveTodayPage::isTyping() const {
    // A field that is being edited counts without a time limit, a line edit that merely has the
    // focus for 10 seconds. Nothing is scheduled for their end: the next drawing asks again, at
    // the latest after the clock's next tick.
    const QWidget* focus = QApplication::focusWidget();
    return isBeingEdited(focus) ||
           (qobject_cast<const QLineEdit*>(focus) && std::chrono::steady_clock::now() - focusSince < 10s);
}

// Once for each project and day, when the first card is there. It takes no keys from anybody, and covers no
// result.
void LiveTodayPage::offerDayPlan() {
    // Runs at the end of each drawing and has to be cheap to refuse. Whatever blocks it for now,
    // such as typing, a result or another dialog, returns before the question is marked as asked,
    // so a later drawing tries again.
    const auto project = model.projects.active();
    const QString day = CardRecords::today();
    const auto& cards = model.controller.items();
    const bool isAtWork =
        std::ranges::any_of(cards, [](const CardItemPtr& card) { return !card->state().isFinished(); });
    if (!project || !isAtWork || result || isTyping() || model.context->projects->dayPlan(project->id, day))
        return;
    // The key holds both project and day, so changing to another project on the same day can lead
    // to a question of its own.
    const QString asked = u"%1/%2"_s.arg(project->id.toString(QUuid::WithoutBraces).toUpper(), day);
    // An open question is not covered by another one.
    if (Preferences::planAsked.value(asked) || QApplication::activeModalWidget()) return;
    // Marked before the editor opens, so that neither a drawing behind it nor closing it without
    // saving brings the question back.
    Preferences::planAsked.set(true, asked);
    editDayPlan();
}

// Serves both the page's edit button and the offer above. A stored plan is opened for changing;
// without one the form is filled from the project alone.
void LiveTodayPage::editDayPlan() {
    const auto project = model.projects.active();
    if (!project) return;
    const QString day = CardRecords::today();
    const auto plan = model.context->projects->dayPlan(project->id, day);
    auto* editor = new DayPlanEditor(day, DayPlanForm::of(*project, plan), project->cameras, window());
    // The project's id is kept from the moment of opening, so the plan is saved to that project
    // even if another has become active meanwhile. The plan goes straight into the project store,
    // which is why `model.projects` is told of the change afterwards.
    connect(editor, &DayPlanEditor::saved, this, [this, id = project->id](const DayPlan& edited) {
        model.context->projects->setDayPlan(edited, id);
        model.projects.noteChange();
    });
    editor->open();
}
