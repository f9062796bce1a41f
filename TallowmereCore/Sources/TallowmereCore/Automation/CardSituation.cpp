/*
 * Reduces what is known of a card to a single situation, from its stored record or from its state
 * in the queue. A queued card is judged by its stage; a waiting one is looked at more closely, and
 * a finished one is handed on to the judgement of its record. In both the first matching test
 * wins, so the order of the tests is part of the rule.
 */
#include "Automation/CardSituation.h"

#include "Automation/CardItem.h"

namespace {

// Warnings and infos do not count: with them alone, a backed up card still gets as far as notices.
bool hasError(const QList<Issue>& issues) {
    return std::ranges::any_of(issues, [](const Issue& issue) { return issue.severity == Severity::error; });
}

// Being queued beats everything else, so a queued card with known copies still shows as queued.
CardSituation ofWaiting(const CardState& card) {
    if (card.queued) return CardSituation::queued;
    // Relies on alreadySafe() being true only when there is a backup, which is dereferenced
    // unchecked.
    if (card.alreadySafe()) return card.backup->isLocked ? CardSituation::locked : CardSituation::confirmed;
    // Here the backup may be absent; the card is then simply known.
    if (card.knownBackup())
        return card.backup && card.backup->dataMissing() ? CardSituation::copyMissing : CardSituation::known;
    if (card.countdown) return CardSituation::countdown;
    if (card.checkingExisting) return CardSituation::searching;
    // Found copies ask for a decision only until a duplicate is allowed; after that the card waits
    // like a new one.
    return card.hasCopies() && !card.allowDuplicate ? CardSituation::found : CardSituation::waiting;
}

}  // namespace

// A failed status outweighs good copies. Being safe now is tested before having been safe once, so
// copyMissing is left for cards that lost it.
CardSituation situationOf(const CardRecord& record) {
    if (record.status == CardStatus::failed) return CardSituation::incomplete;
    if (record.safeToFormat()) return record.isLocked() ? CardSituation::locked : CardSituation::safe;
    if (record.wasSafeToFormat()) return CardSituation::copyMissing;
    if (record.status == CardStatus::copying) return CardSituation::copying;
    // One copy is no backup.
    return record.isBackedUp() && !hasError(record.issues) ? CardSituation::notices
                                                           : CardSituation::incomplete;
}

CardSituation situationOf(const CardState& card) {
    // There is no default, so that the compiler can point out a stage added later.
    switch (card.stage) {
        case PipelineStage::detected:
            return CardSituation::reading;
        case PipelineStage::waiting:
            return ofWaiting(card);
        case PipelineStage::preflight:
        case PipelineStage::copying:
            return CardSituation::copying;
        case PipelineStage::verifying:
        case PipelineStage::secondRead:
        case PipelineStage::mhl:
            return CardSituation::checking;
        case PipelineStage::analysing:
            return CardSituation::testing;
        case PipelineStage::reports:
            return CardSituation::reporting;
        case PipelineStage::done:
        case PipelineStage::failed:
            // The record decides, not the stage: a done card whose record failed is incomplete.
            // Without a result there is no record to judge, and the card is blocked.
            return card.result ? situationOf(card.result->record) : CardSituation::blocked;
        case PipelineStage::cancelled:
            return CardSituation::leftOut;
    }
    return CardSituation::reading;
}

bool isBusy(CardSituation situation) {
    // Each situation is listed, so a new one has to be sorted in deliberately. A running countdown
    // is not busy yet, whereas searching is, as it already reads the drives.
    switch (situation) {
        case CardSituation::reading:
        case CardSituation::searching:
        case CardSituation::queued:
        case CardSituation::copying:
        case CardSituation::checking:
        case CardSituation::testing:
        case CardSituation::reporting:
            return true;
        case CardSituation::found:
        case CardSituation::waiting:
        case CardSituation::countdown:
        case CardSituation::known:
        case CardSituation::confirmed:
        case CardSituation::blocked:
        case CardSituation::leftOut:
        case CardSituation::removed:
        case CardSituation::safe:
        case CardSituation::locked:
        case CardSituation::replaced:
        case CardSituation::notices:
        case CardSituation::incomplete:
        case CardSituation::copyMissing:
        case CardSituation::holdsMore:
        case CardSituation::unread:
        case CardSituation::doubtful:
            return false;
    }
    return false;
}
