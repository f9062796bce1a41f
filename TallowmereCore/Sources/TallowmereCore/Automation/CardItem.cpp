/*
 * Derives what is asked about a card from its CardState: its names, its place in a list and
 * whether it may start. Roll, camera and sort key come from the result if there is one, else from
 * the plan, else from a placeholder. CardItem wraps the state and lets it be edited only through
 * change(), which emits changed() after each edit.
 */
#include "Automation/CardItem.h"

#include "Support/Paths.h"
#include "Support/Text.h"

namespace {

// Video gets 0, audio 2 and any other kind 1. sortKey() uses 3 for cards without a plan, so a new
// rank must stay below that.
int rankOf(CardKind kind) {
    switch (kind) {
        case CardKind::video:
            return 0;
        case CardKind::audio:
            return 2;
        default:
            return 1;
    }
}

}  // namespace

QString CardState::roll() const {
    return result ? result->record.roll : prepared ? prepared->plan.roll : u"–"_s;
}

QString CardState::cameraName() const {
    return result ? result->record.cameraName : prepared ? prepared->plan.cameraName : QString();
}

QString CardState::volumeName() const {
    return volume ? volume->name : Paths::name(mountPath);
}

QString CardState::logName() const {
    const QString card = u'(' + volumeName() + u')';
    return prepared || result ? roll() + u' ' + card : card;
}

bool CardState::isRunning() const {
    // Compares positions in PipelineStage, so a stage added there between these two counts as
    // running, too.
    return stage >= PipelineStage::preflight && stage <= PipelineStage::reports;
}

bool CardState::isFinished() const {
    return stage >= PipelineStage::done;
}

bool CardState::readyToStart() const {
    if (stage != PipelineStage::waiting || queued || checkingExisting || !prepared) return false;
    // A card whose backup is still complete needs no other one.
    if (!allowDuplicate && prepared->plan.unchangedSafeRecord() && !(backup && backup->dataMissing()))
        return false;
    // Copies that were found on the drives hold it back until the user allows a duplicate.
    if (hasCopies() && !allowDuplicate) return false;
    // If the planned roll exists already, the user must first have chosen the existing folder or
    // another name.
    return !prepared->plan.existingRoll || overrides.existingFolder || overrides.folderName;
}

bool CardState::SortKey::operator<(const SortKey& other) const {
    if (kind != other.kind) return kind < other.kind;
    if (letter != other.letter) return Text::precedes(letter, other.letter);
    return Text::precedes(roll, other.roll);
}

CardState::SortKey CardState::sortKey() const {
    if (result) return {rankOf(result->record.kind), result->record.letter, roll()};
    if (prepared) return {rankOf(prepared->plan.card.kind), prepared->plan.letter, roll()};
    return {3, u"~"_s, roll()};
}

std::optional<CardRecord> CardState::knownBackup() const {
    return allowDuplicate || !prepared ? std::nullopt : prepared->plan.unchangedSafeRecord();
}

std::optional<CardRecord> CardState::alreadySafe() const {
    // Until the backup was checked and found safe there is no answer, even if knownBackup() has a
    // record.
    return backup && backup->safe() ? knownBackup() : std::nullopt;
}

void CardState::forgetFiles() {
    if (prepared) {
        prepared->scan = {.root = prepared->scan.root};
        // The plan holds a scan of its own, which would keep the file list alive if only the other
        // were emptied.
        prepared->plan.scan = prepared->scan;
        prepared->plan.card.clips.clear();
        prepared->plan.previous.reset();
    }
    if (!result) return;
    JobState& job = result->job;
    job.files.clear();
    job.sourceHashes.clear();
    job.secondReadHashes.clear();
    job.ownBadCopies.reset();
    job.olderVersions.reset();
    job.doubtful.reset();
    // The drives themselves stay listed; only their files go.
    for (DestinationState& drive : job.destinations) drive.files.clear();
}

CardItem::CardItem(const QString& mountPath, const std::optional<QString>& bsdName) {
    state_.mountPath = mountPath;
    state_.bsdName = bsdName;
}

void CardItem::change(const std::function<void(CardState&)>& edit) {
    edit(state_);
    // Done after the edit, so that the options can't differ from the state, whichever of the two
    // was changed.
    state_.options.mountedWritable = state_.mountedWritable;
    emit changed();
}
