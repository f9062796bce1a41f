/*
 * Joins the rows of cards to the application's model. The content functions read the model at one
 * moment and return plain values; the functions that make rows connect their signals to calls on
 * the controller and the other models. A row in progress redraws itself when something it watches
 * changes, while the other two rows are returned without content and have to be displayed by their
 * owner. Handlers of a row's signals have the row as their context and so end with it.
 */
#include "CardRows/LiveRows.h"

#include <QPointer>
#include <QTimer>

#include "ClipNotes/ClipNotesSheet.h"
#include "Components/CardIdentity.h"
#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "History/CardDays.h"
#include "Model/DayVerdict.h"
#include "Model/LockModels.h"

// Adds the model's open project and its list of projects to the overload that does the work. When
// no project is open, nullopt is passed for it.
QString otherProject(const AppModel& model, const std::optional<QUuid>& project) {
    const auto active = model.projects.active();
    return otherProject(project, active ? std::optional(active->id) : std::nullopt, *model.context->projects);
}

CardRowContent cardRow(const AppModel& model, const CardState& card) {
    // The controller may have no item for this id. The standing is then worked out from the card's
    // state alone.
    const CardItemPtr item = model.controller.item(card.id);
    // The tests before the lookup guard the two dereferences: a card without a volume, or a volume
    // without a UUID, is not taken for a drive. Neither is a disk image.
    const bool isDrive = card.volume && card.volume->uuid && !card.volume->isDiskImage &&
                         model.drives.backupCandidates().contains(*card.volume->uuid);
    return cardRow({.card = card,
                    .otherProject = otherProject(
                        model, card.prepared ? std::optional(card.prepared->projectID) : std::nullopt),
                    .standing = item ? model.controller.standings().of(item) : standingOf(card),
                    .volumes = model.drives.volumes(),
                    .global = model.settings.global(),
                    .lockTestedModels = LockModels::tested(),
                    .canTest = !model.deviceTest.isBlocked(),
                    .isAutomationOn = model.controller.automationOn(),
                    .isDrive = isDrive});
}

// For a card that was left out. Remove takes it off the list; any other command means that it
// shall be copied after all.
CardRow* liveNotCopiedRow(AppModel& model, const QUuid& sight) {
    auto* row = new CardRow;
    QObject::connect(row, &CardRow::commanded, row, [&model, sight](CardCommand command) {
        if (command == CardCommand::remove) return model.controller.takeOff(sight);
        // The row knows only the id of the sight, so the card is looked up at the click. If there
        // is none by then, nothing happens.
        const CardItemPtr card = model.controller.leftOut(sight);
        if (!card) return;
        model.controller.prepare(card);
        model.controller.startNow(card);  // once it is planned, also if somebody had stopped its countdown
    });
    return row;
}

CardRow* liveCardRow(AppModel& model, const CardItemPtr& card) {
    auto* row = new CardRow;
    AutomationController& queue = model.controller;
    QObject::connect(row, &CardRow::commanded, row, [&model, &queue, card](CardCommand command) {
        // There is no default branch, so a command that is not named here does nothing, and
        // compilers can warn about it when the enum grows.
        switch (command) {
            case CardCommand::hold:
                return queue.stopCountdown(card);
            case CardCommand::testFirst:
                return model.deviceTest.start();
            case CardCommand::leaveOut:
                // Leaving out and stopping are the same call and differ only in the flag, false
                // here and true for stop.
                return queue.cancel(card, false);
            case CardCommand::copyAnyway:
                return queue.copyAnyway(card);
            case CardCommand::start:
                return queue.startNow(card);
            case CardCommand::skipAnalysis:
                return queue.skipAnalysis(card);
            case CardCommand::stop:
                return queue.cancel(card, true);
            case CardCommand::remove:
                return queue.remove(card);
        }
    });
    QObject::connect(row, &CardRow::planEdited, row,
                     [&queue, card](const PlanEdit& edit) { queue.change(card, edit); });
    QObject::connect(row, &CardRow::optionsEdited, row,
                     [&queue, card](const OptionsEdit& edit) { queue.setOptions(card, edit); });
    QObject::connect(row, &CardRow::cameraNamed, row, [&model, card](const QString& name) {
        // The name is stored by way of the plan, so it is dropped while the card is not prepared.
        if (card->state().prepared) model.projects.nameCamera(card->state().prepared->plan, name);
    });

    // Each redraw builds the whole content anew from the card's state at that time. Whatever else
    // should refresh the row needs a watch of its own below.
    auto* redraw = new Redraw(row, [&model, card, row] { row->display(cardRow(model, card->state())); });
    redraw->watch(*card);
    redraw->watch(model.drives);
    redraw->watch(model.settings);
    // A copy that hangs changes nothing, and that is what has to be said.
    auto* clock = new QTimer(row);
    // Asks for a redraw every 5000 ms, but only while the card is running. The timer is a child of
    // the row and goes with it.
    QObject::connect(clock, &QTimer::timeout, redraw, [redraw, card] {
        if (card->state().isRunning()) redraw->request();
    });
    clock->start(5000);
    return row;
}

// Needs a record, but the item may be null: the card then cannot be resumed and has no message.
// For a card that is not among today's, the shooting day is joined to the camera line at the end.
DoneRowContent doneRow(const AppModel& model, const KnownCard& card) {
    const CardRecord& record = *card.record;
    const auto other = model.context->history->backupOf(record);
    const CardItemPtr& item = card.item;
    DoneRowContent row = doneRow({.record = record,
                                  .otherProject = otherProject(model, record.projectID),
                                  .standing = card.standing,
                                  .check = model.records.check(record.id),
                                  .backedUpAs = other ? std::optional(other->roll) : std::nullopt,
                                  .canResume = item && model.controller.canRetry(item),
                                  .canHide = card.canBeHidden,
                                  .message = item ? item->state().message : std::nullopt,
                                  .isCardInserted = model.drives.cardInserted(record),
                                  .volumes = model.drives.volumes()});
    // Today may have a card of the same roll.
    if (!CardDays(CardRecords::today()).contain(record))
        row.camera = cameraLine(row.camera, Fmt::shootDay(record.dayNumber, record.day));
    return row;
}

// Keeps the id of the record and not the record itself, so a row that lives long does not act on
// old data.
DoneRow* liveDoneRow(AppModel& model, const QUuid& id) {
    auto* row = new DoneRow;
    // Becomes null when the row is destroyed. The callbacks below may be called after that and
    // have to test it first.
    const QPointer<DoneRow> alive(row);
    // The record may have changed since the row was made.
    const auto with = [&model, id](auto action) {
        return [&model, id, action](const auto&... values) {
            if (const auto record = model.context->history->record(id)) action(*record, values...);
        };
    };
    // Only makes the plan and has the row ask. The cleanup itself runs from removalConfirmed.
    const auto ask = [&model, alive](const CardRecord& record) {
        model.unfinished.planCleanup(record, [alive](const PartialCopyCleaner::Plan& plan) {
            if (alive) alive->askToRemove(plan);
        });
    };
    // If the outcome brings a new plan, the row asks again instead of running it unasked. This can
    // repeat until an outcome has none.
    const auto remove = [&model, alive](const CardRecord& record, const PartialCopyCleaner::Plan& plan) {
        model.unfinished.runCleanup(record, plan, [alive](const UnfinishedCopies::Outcome& outcome) {
            if (!alive) return;
            alive->noteRemoval(outcome.text);
            if (outcome.newPlan) alive->askToRemove(*outcome.newPlan);
        });
    };
    const auto openReport = [&model, alive](const CardRecord& record) {
        model.records.openReport(record, [alive](bool opened) {
            if (alive) alive->noteReport(opened);
        });
    };
    // The number is an index into the record's copies. It is compared with the fresh record, which
    // may have fewer copies than the row shows.
    const auto showFolder = [&model, alive](const CardRecord& record, int copy) {
        if (copy < record.copies.size())
            model.records.showCopies({record.copies[copy]}, [alive, copy](bool shown) {
                if (alive) alive->noteFolder(copy, shown);
            });
    };
    // The sheet is given the window, not the row, and its signal goes straight to the records, so
    // saving does not depend on the row.
    const auto editNotes = [&model, row](const CardRecord& record) {
        auto* sheet = new ClipNotesSheet(record, row->window());
        QObject::connect(sheet, &ClipNotesSheet::saved, &model.records, &CardRecords::saveClipNotes);
        sheet->open();
    };
    QObject::connect(row, &DoneRow::reportRequested, row, with(openReport));
    QObject::connect(row, &DoneRow::notesRequested, row, with(editNotes));
    QObject::connect(row, &DoneRow::removalPlanRequested, row, with(ask));
    QObject::connect(row, &DoneRow::removalConfirmed, row, with(remove));
    QObject::connect(row, &DoneRow::folderRequested, row, with(showFolder));
    // The id is enough here, so the record is not fetched first.
    QObject::connect(row, &DoneRow::acknowledged, row,
                     [&model, id](const QUuid& issue) { model.records.acknowledge(id, issue); });
    QObject::connect(row, &DoneRow::resumeRequested, row, with([&model](const CardRecord& record) {
                         if (const CardItemPtr item = model.controller.itemOf(record))
                             model.controller.retry(item);
                     }));
    QObject::connect(row, &DoneRow::hidden, row, [&model, id] { model.controller.hideCard(id); });
    return row;
}
