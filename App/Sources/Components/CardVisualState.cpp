#include "Components/CardVisualState.h"

#include <cmath>

#include "Design/Fmt.h"

namespace {

bool hasError(const QList<Issue>& issues) {
    return std::any_of(issues.begin(), issues.end(),
                       [](const Issue& issue) { return issue.severity == Severity::error; });
}

CardVisualState safeOrLocked(bool isLocked) {
    return {isLocked ? CardVisualState::locked : CardVisualState::safe};
}

CardVisualState ofResult(const PipelineResult& result) {
    const CardRecord& record = result.record;
    if (record.status == CardStatus::failed || record.copies.isEmpty()) return {CardVisualState::error};
    if (record.safeToFormat()) return safeOrLocked(record.isLocked());
    return {hasError(result.issues) ? CardVisualState::error : CardVisualState::warning};
}

CardVisualState ofWaiting(const CardState& card) {
    if (card.alreadySafe()) return safeOrLocked(card.backup->isLocked);
    if (card.queued || !card.knownBackup()) {
        if (!card.countdown) return {CardVisualState::ready};
        return {.kind = CardVisualState::countdown, .seconds = int(*card.countdown)};
    }
    return {card.backup && card.backup->dataMissing() ? CardVisualState::copiesMissing
                                                      : CardVisualState::known};
}

// All that is missing is the end of a copy, say because a drive dropped out, and a further copy was made
// since.
bool lacksOnlyTheEnd(CardRecord record) {
    return std::exchange(record.status, CardStatus::verified) == CardStatus::partial && record.safeToFormat();
}

}  // namespace

CardVisualState CardVisualState::of(const CardState& card) {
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
    if (record.safeToFormat())
        return check && check->dataMissing() ? CardVisualState{copiesMissing}
                                             : safeOrLocked(record.isLocked());
    if (record.status == CardStatus::copying) return {copying};
    return {record.copies.isEmpty() || hasError(record.issues) ? error : warning};
}

QString CardVisualState::word() const {
    switch (kind) {
        case countdown:
            return ui(u"Startet in %1 s"_s, u"Starts in %1 s"_s, seconds);
        case copying: {
            const int percent = std::isfinite(fraction) ? int(std::clamp(fraction, 0.0, 1.0) * 100) : 0;
            return ui(u"Kopiert %1 %"_s, u"Copying %1 %"_s, percent);
        }
        case verifying:
            return ui(u"Prüft"_s, u"Verifying"_s);
        case ready:
            return ui(u"Wartet"_s, u"Waiting"_s);
        case warning:
            return ui(u"Gesichert mit Hinweisen"_s, u"Backed up with notices"_s);
        case error:
            return ui(u"Nicht formatieren"_s, u"Do not format"_s);
        case safe:
            return ui(u"Darf formatiert werden"_s, u"Safe to format"_s);
        case locked:
            return ui(u"Gesperrt und sicher"_s, u"Locked and safe"_s);
        case known:
            return ui(u"Schon gesichert"_s, u"Already backed up"_s);
        case copiesMissing:
            return ui(u"Kopie fehlt, nicht formatieren"_s, u"Copy missing, do not format"_s);
    }
    return {};
}

Symbol CardVisualState::symbol() const {
    switch (kind) {
        case countdown:
            return Symbol::countdown;
        case copying:
            return Symbol::copying;
        case verifying:
            return Symbol::checking;
        case ready:
            return Symbol::waiting;
        case warning:
            return Symbol::warning;
        case error:
            return Symbol::error;
        case safe:
            return Symbol::safe;
        case locked:
            return Symbol::locked;
        case known:
            return Symbol::drive;
        case copiesMissing:
            return {Symbol::drive, Symbol::Badge::cross};
    }
    return {};
}

DS::Color CardVisualState::color() const {
    switch (kind) {
        case countdown:
            return DS::accent;
        case copying:
            return DS::copy;
        case verifying:
            return DS::verify;
        case ready:
        case known:
            return DS::idle;
        case warning:
        case copiesMissing:
            return DS::warn;
        case error:
            return DS::error;
        case safe:
        case locked:
            return DS::safe;
    }
    return DS::idle;
}

QString reasonNotToFormat(const CardRecord& record, const CardVisualState& state) {
    if (lacksOnlyTheEnd(record))
        return ui(
            u"Die Kopie wurde nicht zu Ende gebracht. Bitte die Karte einstecken und die Kopie fortsetzen."_s,
            u"The copy was not brought to its end. Please insert the card and resume the copy."_s);
    if (const auto reason = record.notSafeReason(); reason && state.kind != CardVisualState::safe)
        return reason->current();
    const bool isCopied = state.isSafe() || state.kind == CardVisualState::known;
    if (isCopied || state.kind == CardVisualState::copiesMissing) return {};
    if (state.kind != CardVisualState::error)
        return ui(u"Die Karte steckt wieder und kann mehr enthalten, als gesichert ist."_s,
                  u"The card is in again and may hold more than was backed up."_s);
    return ui(
        u"Die Karte war wieder eingesteckt und kann mehr enthalten, als gesichert ist. Bitte noch einmal einstecken und kopieren."_s,
        u"The card was inserted again and may hold more than was backed up. Please insert it once more and copy it."_s);
}
