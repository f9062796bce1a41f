/*
 * Serves the history's cards to the screens and keeps their reports up to date. Lists of cards are
 * limited to the active project. A change by the user is written to the history first, then
 * signalled, and then its card goes to the head of a queue of outdated reports. Drives that arrive
 * can add cards to the same queue, which is worked off one at a time in the background.
 */
#include "Model/CardRecords.h"

#include "Automation/CardPapers.h"
#include "Automation/ReportRebuild.h"
#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "History/CardDays.h"
#include "Model/AppSettings.h"
#include "Platform/Host.h"
#include "Support/InBackground.h"

CardRecords::CardRecords(AutomationController& controller, DriveList& drives, const AppSettings& settings)
    : controller(controller), drives(drives), settings(settings) {
    drives.whenListed(this, [this] { lookForReports({}); });
    connect(&drives, &Observable::changed, this, &CardRecords::noteDrives);
    // A card that was being copied may be finished now, so its waiting report gets another chance.
    connect(&controller, &Observable::changed, this, &CardRecords::renewNextReport);
}

QString CardRecords::today() {
    return ShootDay::today();
}

QList<CardRecord> CardRecords::records(const std::optional<QString>& day,
                                       const std::optional<QString>& until) const {
    const auto project = controller.context()->projects->active();
    if (!project) return {};
    if (!day) return controller.context()->history->cards(project->id);
    const CardDays days(*day, until);
    QList<CardRecord> cards;
    const QList<CardRecord> all = controller.context()->history->cards();
    for (const CardRecord& card : all)
        if (card.projectID == project->id && days.contain(card)) cards << card;
    return cards;
}

std::optional<CardRecord> CardRecords::lastRecord() const {
    const auto project = controller.context()->projects->active();
    // Points into the list below, which has to live until the copy is made at the end. Of two
    // cards with the same time the first stays.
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

CardStanding CardRecords::standing(const CardRecord& record) const {
    return controller.standings().of(record);
}

void CardRecords::acknowledge(const QUuid& record, const QUuid& issue) {
    const QString name = settings.userName();
    controller.context()->history->acknowledge(record, issue, name.isEmpty() ? Host::loginName() : name,
                                               controller.context()->clock->now());
    emit changed();
    renewReport(record);
}

void CardRecords::saveClipNotes(const QUuid& record, const QMap<QString, ClipNote>& notes) {
    controller.context()->history->setClipNotes(record, notes);
    emit changed();
    renewReport(record);
}

// With A and B connected before and B and C now, only C counts as arrived. A is forgotten, so it
// arrives anew when it comes back. Volumes without a UUID are passed over.
void CardRecords::noteDrives() {
    QList<VolumeInfo> arrived;
    QSet<QString> now;
    for (const VolumeInfo& volume : drives.volumes()) {
        if (!volume.uuid) continue;
        now << *volume.uuid;
        if (!connected.contains(*volume.uuid)) arrived << volume;
    }
    connected = now;
    if (!arrived.isEmpty()) lookForReports(arrived);
}

// What was acknowledged or noted right before the program ended is in no report yet, and what was while a
// drive was away is not in those there.
void CardRecords::lookForReports(const QList<VolumeInfo>& arrived) {
    const auto find = [cards = controller.context()->history->cards(), arrived] {
        QList<QUuid> found;
        for (const CardRecord& card : cards)
            if (card.reportDue || CardPapers::isOutdated(card, arrived)) found << card.id;
        return found;
    };
    inBackground(this, find, [this](const QList<QUuid>& found) {
        for (const QUuid& card : found)
            if (!outdated.contains(card)) outdated << card;
        renewNextReport();
    });
}

void CardRecords::renewReport(const QUuid& record) {
    // Removed before it is put in front, so a card stands in the queue once, and what the user
    // just changed comes first.
    outdated.removeAll(record);
    outdated.prepend(record);
    renewNextReport();
}

// One after the other: making their pages is a lot of work. That of a card that is being copied is written at
// the end, and has to wait until then.
void CardRecords::renewNextReport() {
    if (isRenewing) return;
    const auto next = std::ranges::find_if(outdated, [this](const QUuid& id) {
        const auto record = controller.context()->history->record(id);
        // A card that is gone from the history is taken as well, otherwise its id would stay in
        // the queue for good.
        return !record || !controller.standings().copying(*record);
    });
    if (next == outdated.end()) return;
    const QUuid record = *next;
    // Taken out before the work starts: a change made meanwhile puts the card in again, and its
    // report is brought up to date once more.
    outdated.erase(next);
    isRenewing = true;
    const auto renew = [context = controller.context(), record] {
        ReportRebuild::bringUpToDate(*context, record);
        return true;
    };
    inBackground(this, renew, [this](bool) {
        isRenewing = false;
        emit changed();
        renewNextReport();
    });
}
