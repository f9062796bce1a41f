#include "Model/CardRecords.h"

#include "Automation/ReportRebuild.h"
#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "Model/AppSettings.h"
#include "Platform/Host.h"
#include "Support/InBackground.h"

using namespace std::chrono_literals;

namespace {

// Whether one record of a card covers another: the user may have had an unchanged card copied once more.
bool covers(const CardRecord& later, const CardRecord& record) {
    if (later.id == record.id) return true;
    return record.cardVolumeUUID && later.cardVolumeUUID == record.cardVolumeUUID &&
           !record.files.isEmpty() && includes(later.files, record.files);
}

// The newest sight of the record's card, when it may hold more than what was backed up.
std::optional<CardState> cameBackWithMore(const QList<CardItemPtr>& newestFirst, const CardRecord& record,
                                          const History& history) {
    bool wasReadSince = false;
    for (const CardItemPtr& item : newestFirst) {
        const CardState& card = item->state();
        if (card.result) {
            const CardRecord& copy = card.result->record;
            if (copy.id == record.id) return std::nullopt;
            // Copied under a record of its own, with all that has been added, if anything.
            if (covers(copy, record)) {
                const bool isCovered = copy.fingerprint == record.fingerprint ||
                                       history.record(copy.id).value_or(copy).safeToFormat();
                return isCovered ? std::nullopt : std::optional(card);
            }
        } else if (card.prepared && card.prepared->plan.previous &&
                   covers(*card.prepared->plan.previous, record)) {
            const bool isUnchanged = card.prepared->plan.fingerprint == record.fingerprint;
            return isUnchanged ? std::nullopt : std::optional(card);
        }
        // A card that is still being read, or can't be, is known by its volume.
        if (!card.volume || !card.volume->uuid || card.volume->uuid != record.cardVolumeUUID) continue;
        if (card.prepared || card.result)
            wasReadSince = true;
        else if (!wasReadSince)
            return card;
    }
    return std::nullopt;
}

// The card in the queue whose copy is being made.
bool isCopyOf(const CardState& card, const CardRecord& record) {
    return card.isRunning() && card.prepared && card.prepared->plan.roll == record.roll &&
           card.prepared->plan.cardVolumeUUID == record.cardVolumeUUID;
}

}  // namespace

CardRecords::CardRecords(AutomationController& controller, const DriveList& drives,
                         const AppSettings& settings)
    : controller(controller), drives(drives), settings(settings) {}

QString CardRecords::today() {
    return ShootDay::day(currentDate(), QTimeZone::systemTimeZone());
}

QList<CardRecord> CardRecords::records(const std::optional<QString>& day) const {
    const auto project = controller.context()->projects->active();
    if (!project) return {};
    if (!day) return controller.context()->history->cards(project->id);
    // Screens ask often, and a long history holds thousands: only the day's cards are looked at closely.
    const Date noon = ShootDay::date(*day) + 12h;
    const QTimeZone zone = QTimeZone::systemTimeZone();
    const auto isOfDay = [&](const CardRecord& card) {
        return card.day == *day ||
               (std::chrono::abs(card.createdAt - noon) < 48h && ShootDay::day(card.createdAt, zone) == *day);
    };
    QList<CardRecord> cards;
    const QList<CardRecord> all = controller.context()->history->cards();
    for (const CardRecord& card : all)
        if (card.projectID == project->id && isOfDay(card)) cards << card;
    return cards;
}

std::optional<CardRecord> CardRecords::lastRecord() const {
    const auto project = controller.context()->projects->active();
    const CardRecord* last = nullptr;
    const QList<CardRecord> all = controller.context()->history->cards();
    for (const CardRecord& card : all)
        if (project && card.projectID == project->id && (!last || card.createdAt > last->createdAt))
            last = &card;
    return last ? std::optional(*last) : std::nullopt;
}

std::optional<BackupCheck> CardRecords::check(const QUuid& record) const {
    const auto& checks = controller.recordChecks();
    const auto found = checks.find(record);
    return found == checks.end() ? std::nullopt : std::optional(*found);
}

CardVisualState CardRecords::state(const CardRecord& record) const {
    if (controller.context()->history->laterBackup(record)) return {CardVisualState::known};
    if (record.status == CardStatus::copying)  // only the queue knows how far it is
        for (const CardItemPtr& item : controller.items())
            if (isCopyOf(item->state(), record)) return CardVisualState::of(item->state());
    const auto state = CardVisualState::of(record, check(record.id));
    if (!state.isSafe()) return state;
    const auto card = cameBackWithMore(controller.items(), record, *controller.context()->history);
    if (!card) return state;
    // Nobody is going to copy the rest.
    if (card->stage == PipelineStage::cancelled) return {CardVisualState::error};
    return CardVisualState::of(*card);
}

void CardRecords::acknowledge(const QUuid& record, const QUuid& issue) {
    const QString name = settings.userName();
    controller.context()->history->acknowledge(record, issue, name.isEmpty() ? Host::loginName() : name,
                                               controller.context()->clock->now());
    emit changed();
    rewriteReport(record);
}

void CardRecords::saveClipNotes(const QUuid& record, const QMap<QString, ClipNote>& notes) {
    controller.context()->history->setClipNotes(record, notes);
    emit changed();
    rewriteReport(record);
}

void CardRecords::rewriteReport(const QUuid& record) {
    // One at a time, and the last with the newest state.
    if (const auto running = rewrites.find(record); running != rewrites.end()) {
        *running = true;
        return;
    }
    rewrites[record] = false;
    inBackground(
        this, [context = controller.context(), record] { return ReportRebuild::run(*context, record); },
        [this, record](bool) {
            const bool again = rewrites.take(record);
            emit changed();
            if (again) rewriteReport(record);
        });
}
