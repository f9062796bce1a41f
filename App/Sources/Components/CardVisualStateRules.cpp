// Which state a card is in. Its word, symbol and colour are in CardVisualState.cpp.
#include "Components/CardVisualState.h"

namespace {

// One error is enough; lesser issues alone make a card a warning at most.
bool hasError(const QList<Issue>& issues) {
    return std::any_of(issues.begin(), issues.end(),
                       [](const Issue& issue) { return issue.severity == Severity::error; });
}

// For a record that is safe to format.
CardVisualState safeOrLocked(const CardRecord& record) {
    // Locked only until an unlocking is recorded. A record that was never locked, or has been
    // unlocked, is simply safe.
    return {record.lockedAt && !record.unlockedAt ? CardVisualState::locked : CardVisualState::safe};
}

// The order matters: a failed record or one without copies is an error before anything else is
// asked. Of the rest, those not safe to format are split by whether an issue is an error.
CardVisualState ofResult(const PipelineResult& result) {
    const CardRecord& record = result.record;
    if (record.status == CardStatus::failed || record.copies.isEmpty()) return {CardVisualState::error};
    if (record.safeToFormat()) return safeOrLocked(record);
    return {hasError(result.issues) ? CardVisualState::error : CardVisualState::warning};
}

CardVisualState ofWaiting(const CardState& card) {
    // Comes before queue and countdown: a card that is already safe is shown so even while it
    // waits.
    if (const auto record = card.alreadySafe()) return safeOrLocked(*record);
    // A queued card is treated like a new one, even if a backup of it is known. Only a known card
    // that is not queued gets past this block.
    if (card.queued || !card.knownBackup()) {
        if (!card.countdown) return {CardVisualState::ready};
        return {.kind = CardVisualState::countdown, .seconds = int(*card.countdown)};
    }
    return {card.backup && card.backup->dataMissing() ? CardVisualState::copiesMissing
                                                      : CardVisualState::known};
}

}  // namespace

CardVisualState CardVisualState::of(const CardState& card) {
    // A result outranks the stage, so the cases below apply to cards without one. That is why done
    // can stand with ready.
    if (card.result) return ofResult(*card.result);
    switch (card.stage) {
        case PipelineStage::waiting:
            return ofWaiting(card);
        case PipelineStage::preflight:
        case PipelineStage::copying:
            return {.kind = copying, .fraction = card.progress ? card.progress->fraction() : 0};
        case PipelineStage::verifying:
        case PipelineStage::secondRead:
        case PipelineStage::mhl:
        case PipelineStage::analysing:
        case PipelineStage::reports:
            return {verifying};
        case PipelineStage::failed:
            return {error};
        case PipelineStage::detected:
        case PipelineStage::done:
        case PipelineStage::cancelled:
            return {ready};
    }
    return {};
}

CardVisualState CardVisualState::of(const CardRecord& record, const std::optional<BackupCheck>& check) {
    if (record.status == CardStatus::failed) return {error};
    // The check matters only to a record that counts as safe: missing data takes that away.
    // Without a check the record is believed as it stands.
    if (record.safeToFormat())
        return check && check->dataMissing() ? CardVisualState{copiesMissing} : safeOrLocked(record);
    if (record.status == CardStatus::copying) return {copying};
    return {record.copies.isEmpty() || hasError(record.issues) ? error : warning};
}
