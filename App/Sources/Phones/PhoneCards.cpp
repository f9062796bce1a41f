/*
 * Turns what the application knows of a card into the tile that a phone shows. phaseOf() decides
 * first: without a phase the card goes through waiting(), with one through job(). Both fill in the
 * plain fields and then let the describe functions add to the same tile, where later ones read
 * what earlier ones wrote, so their order matters. A card may be known by its item in the queue,
 * by its record or only by a sighting, and the fallbacks follow that order.
 */
#include "Phones/PhoneCards.h"

#include "CardRows/CardNotices.h"
#include "Components/CardProgress.h"
#include "Components/KnownBackupNote.h"
#include "Components/ListedIssues.h"

// rawValue() makes of these the `look` that is sent with each tile, so the names are part of what
// phones read.
RAW_VALUES(CardVisualState::Kind, countdown, copying, verifying, ready, warning, error, safe, locked, known,
           copiesMissing)

namespace {

RemoteCardKind kindOf(CardKind kind) {
    switch (kind) {
        case CardKind::video:
            return RemoteCardKind::video;
        case CardKind::audio:
            return RemoteCardKind::audio;
        case CardKind::photo:
            return RemoteCardKind::photo;
        case CardKind::unknown:
            break;
    }
    return RemoteCardKind::unknown;
}

// Makes "no text" a missing value, so that a tile carries no empty camera name.
std::optional<QString> unlessEmpty(const QString& text) {
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

// Filters before it shortens, so that issues nobody asked for take none of the 3 places. What
// ListedIssues says of the rest becomes the last line.
QStringList messages(const QList<Issue>& issues, const std::function<bool(Severity)>& wanted) {
    QList<Issue> found;
    for (const Issue& issue : issues)
        if (wanted(issue.severity)) found << issue;
    const ListedIssues listed(found, 3);
    QStringList texts;
    for (const Issue& issue : listed.issues) texts << RL(issue.message);
    if (!listed.more.isEmpty()) texts << listed.more;
    return texts;
}

// How many clips an earlier copy of the card does not hold.
qint64 newClips(const CardPlan& plan) {
    // Only a verified earlier copy counts. Clips are compared by media path: of 10 on the card
    // with 8 in the earlier copy, 2 are new. Without such a copy the answer is 0, which here means
    // "nothing to compare" and not "all are held".
    if (!plan.previous || plan.previous->status != CardStatus::verified) return 0;
    return std::ranges::count_if(
        plan.card.clips, [&](const ClipRef& clip) { return !plan.previous->files.contains(clip.mediaPath); });
}

// The order matters: a card with copies asks for "Copy anyway" even while the check still runs.
QString startLabel(const CardState& card) {
    if (card.knownBackup() || card.hasCopies()) return RL(u"Trotzdem kopieren"_s, u"Copy anyway"_s);
    if (card.checkingExisting) return RL(u"Ohne Prüfung starten"_s, u"Start without check"_s);
    return RL(u"Jetzt starten"_s, u"Start now"_s);
}

// Needs `card.prepared`. Replaces what waiting() put in for the time before: the size is now that
// of the scanned files, no longer the capacity of the volume.
void describePlan(const CardState& card, RemoteCard& phone) {
    const PreparedCard& prepared = *card.prepared;
    const CardPlan& plan = prepared.plan;
    phone.kind = kindOf(plan.card.kind);
    phone.camera = plan.cameraName;
    phone.model = plan.model;
    phone.roll = plan.roll;
    phone.sizeBytes = qint64(prepared.scan.totalBytes());
    phone.clipCount = plan.card.clips.size();
    phone.targetPath = plan.rollPath();
    phone.warnings =
        messages(prepared.preflight.issues, [](Severity severity) { return severity >= Severity::warning; });
    const qint64 added = newClips(plan);
    // For a known backup, its copies must have been looked up and their data be there. Any other
    // card counts as backed up only if a verified earlier copy lacks some of its clips: with 8 of
    // 10 held, this is true and `newClips` is 2; with 10 of 10 it is false here.
    phone.alreadyBackedUp = card.knownBackup() ? card.backup && !card.backup->dataMissing() : added > 0;
    if (phone.alreadyBackedUp && added > 0) phone.newClips = added;
}

// Each condition has its counterpart in PhoneCommands::startCard(), so change both together. A
// known backup can be started only once `card.backup` is filled in.
void describeStart(const CardState& card, RemoteCard& phone) {
    // One that waits for its turn is started already.
    phone.startable = card.stage == PipelineStage::waiting && card.prepared && !card.queued &&
                      !card.prepared->plan.unknownCamera && (!card.knownBackup() || card.backup);
    phone.startLabel = startLabel(card);
    if (phone.startable) return;
    // The card's own message goes before the general one about the camera. A card with neither,
    // such as one that is queued without a message, gets no reason.
    if (card.message)
        phone.notStartableReason = RL(*card.message);
    else if (card.prepared && card.prepared->plan.unknownCamera)
        phone.notStartableReason = RL(u"Bitte am Mac bestätigen (Kamera unbekannt oder Prüfung läuft)."_s,
                                      u"Please confirm on the Mac (unknown camera or check running)."_s);
}

// Why the card waits, and what is known of its copies, as its row in the window says it.
void describeNotes(const CardState& card, RemoteCard& phone) {
    // Comes after describePlan() and describeStart(), because it strikes out what their warnings
    // and reason say already.
    QList<Notice> notices = cardNotices(card, currentDate());
    if (const auto copies = existingCopies(card)) notices << copies->headline;
    notices.removeIf([&](const Notice& notice) { return notice.text == phone.notStartableReason; });
    phone.warnings.removeIf([&](const QString& warning) {  // it is said once
        return warning == phone.notStartableReason ||
               std::ranges::any_of(notices, [&](const Notice& notice) { return notice.text == warning; });
    });
    if (notices.isEmpty()) return;
    QStringList lines;
    for (const Notice& notice : notices) lines << notice.text;
    phone.backupNote = lines.join(u'\n');
    // A known backup brings its own level, other cards begin with info. One notice in a warning or
    // error colour is enough to make the whole note a warning.
    auto level = card.knownBackup() ? KnownBackupNote::level(card) : KnownBackupNote::Level::info;
    for (const Notice& notice : notices)
        if (notice.color == DS::warn || notice.color == DS::error) level = KnownBackupNote::Level::warn;
    phone.backupNoteLevel = rawValue(level);
}

// Lists the proved and failed copies of the record first, then the planned drives that have none.
// If a job ended with drives A and B planned and a proved copy on A alone, A is verified and B
// failed.
void describeTargets(const KnownCard& card, RemoteJob& job) {
    using State = RemoteJobTarget::State;
    // While the job is active the record is left out, and the drives are described by the running
    // state alone.
    const QList<VerifiedCopy> copies =
        card.record && !isActive(job.phase) ? card.record->copies : QList<VerifiedCopy>();
    for (const VerifiedCopy& copy : copies) {
        job.targets << RemoteJobTarget{
            .targetID = copy.volumeUUID.value_or(QString()),
            .name = copy.volumeName,
            .state = copy.state() == CopyState::proved ? State::verified : State::failed,
            .progress = 1};
    }
    if (!card.item || !card.item->state().prepared) return;
    const CardState& state = card.item->state();
    for (const MountedDestination& drive : state.prepared->destinations) {
        const auto isOnIt = [&](const VerifiedCopy& copy) { return copy.volumeUUID == drive.volume.uuid; };
        // Without this a drive with a copy in the record would be listed twice.
        if (std::ranges::any_of(copies, isOnIt)) continue;
        RemoteJobTarget target{.targetID = drive.destination.volumeUUID, .name = drive.destination.name};
        if (!isActive(job.phase))
            target.state = State::failed;
        else if (job.phase != RemotePhase::countdown && job.phase != RemotePhase::preflight)
            target.state = State::running;
        // There is one progress for the card, so drives that run together show the same figures:
        // at 0.4, both of two drives say 0.4.
        if (state.progress && target.state == State::running) {
            target.progress = state.progress->fraction();
            target.bytesPerSecond = state.progress->bytesPerSecond;
        }
        job.targets << target;
    }
}

void describeProgress(const CardState& card, RemoteJob& job) {
    const CardProgress whole = CardProgress::of(card);
    job.progress = whole.fraction;
    if (card.isRunning()) job.step = whole.phase;
    job.countdownSeconds = card.countdown;
    if (card.prepared) {
        // The scan's totals hold until the copy reports its own, and again when the copying is
        // over.
        job.bytesTotal = qint64(card.prepared->scan.totalBytes());
        job.filesTotal = card.prepared->scan.files.size();
    }
    if (const auto& progress = card.progress) {
        // Later steps count anew, and every drive for itself.
        const bool isCopied = card.stage > PipelineStage::copying;
        if (!isCopied) job.bytesTotal = qint64(progress->bytesTotal);
        if (!isCopied) job.filesTotal = progress->filesTotal;
        // With 100 files scanned and 30 of them verified, the phone reads 100 of 100, not 30. The
        // comparison above relies on PipelineStage naming the later steps after `copying`.
        job.bytesDone = isCopied ? job.bytesTotal : qint64(progress->bytesDone);
        job.filesDone = isCopied ? job.filesTotal : progress->filesDone;
        job.bytesPerSecond = progress->bytesPerSecond;
        job.currentFile = progress->currentFile;
    }
}

// What speaks against the card, in the window's words. None of it is said twice.
void describeProblems(const KnownCard& card, const std::optional<DoneRowContent>& row, RemoteJob& job) {
    const auto& item = card.item;
    // A row comes only with a record, which is read here without a check. Then its issues count,
    // else those of the preflight.
    const QList<Issue> issues = row                              ? card.record->issues
                                : item && item->state().prepared ? item->state().prepared->preflight.issues
                                                                 : QList<Issue>();
    job.warnings = messages(issues, [](Severity severity) { return severity == Severity::warning; });
    job.errors = messages(issues, [](Severity severity) { return severity == Severity::error; });
    // Looks through both lists, so that a text already among the errors isn't repeated as a
    // warning.
    const auto add = [&](const QString& text, QStringList& texts) {
        if (!text.isEmpty() && !job.errors.contains(text) && !job.warnings.contains(text)) texts << text;
    };
    if (isActive(job.phase)) {
        // phaseOf() gives an active phase only from the stage of an item, so there is an item
        // here.
        for (const Notice& notice : cardNotices(item->state(), currentDate()))
            if (notice.color == DS::warn || notice.color == DS::error) add(notice.text, job.warnings);
        return;
    }
    // A card that may be formatted keeps the issues listed above, but gets no further reasons.
    if (job.safeToFormat) return;
    const CardVisualState state = CardVisualState::of(card.standing);
    const bool isSevere =
        state.kind == CardVisualState::error || state.kind == CardVisualState::copiesMissing;
    // What follows goes into one list, chosen by how the card looks: errors for a severe state,
    // warnings for others.
    QStringList& texts = isSevere ? job.errors : job.warnings;
    if (row && state.kind == CardVisualState::known) add(row->reportNote.text, texts);  // the later backup
    if (card.standing.reason) add(card.standing.reason->current(), texts);
    if (row)
        for (const Notice& notice : row->missingCopies) add(notice.text, texts);
    // Pages from before know a card that must not be formatted by its errors.
    if (isSevere && job.errors.isEmpty() && job.phase == RemotePhase::done) job.errors << state.word();
}

// Phones know fewer steps than the queue: the second read and the MHL count as verifying.
// `detected` and `waiting` become a countdown, as phaseOf() asks for those only while one runs.
RemotePhase phaseAt(PipelineStage stage) {
    switch (stage) {
        case PipelineStage::detected:
        case PipelineStage::waiting:
            return RemotePhase::countdown;
        case PipelineStage::preflight:
            return RemotePhase::preflight;
        case PipelineStage::copying:
            return RemotePhase::copying;
        case PipelineStage::verifying:
        case PipelineStage::secondRead:
        case PipelineStage::mhl:
            return RemotePhase::verifying;
        case PipelineStage::analysing:
            return RemotePhase::testing;
        case PipelineStage::reports:
            return RemotePhase::reporting;
        case PipelineStage::done:
            return RemotePhase::done;
        case PipelineStage::failed:
            return RemotePhase::failed;
        case PipelineStage::cancelled:
            return RemotePhase::cancelled;
    }
    return RemotePhase::failed;
}

// When a card came to its end, as far as anybody knows.
Date endOf(const KnownCard& card) {
    // The end of the copy in this run is the best answer. Without a record, the sighting or else
    // the insertion has to do.
    if (card.item && card.item->state().result && card.item->state().result->job.copyEnded)
        return *card.item->state().result->job.copyEnded;
    if (!card.record)
        return card.sight ? card.sight->seenAt : card.item ? card.item->state().insertedAt : Date();
    // The latest moment counts: a record made at 10:00 with copies verified at 10:20 and 10:35
    // ends at 10:35.
    Date last = card.record->createdAt;
    for (const VerifiedCopy& copy : card.record->copies) last = std::max(last, copy.verifiedAt);
    return last;
}

}  // namespace

// Jobs are found by comparing this text exactly, so its form, upper case without braces, must be
// the same wherever a job's id is made.
QString PhoneCards::textOf(const QUuid& id) {
    return id.toString(QUuid::WithoutBraces).toUpper();
}

// If two unfinished cards share a volume UUID, each is named by its own item's id. When one of
// them finishes, the other is named by the UUID again, so an id holds only for the queue as it is
// now.
QString PhoneCards::idOf(const CardState& card, const QList<CardItemPtr>& queue) {
    if (!card.volume || !card.volume->uuid) return textOf(card.id);
    const bool isShared = std::ranges::any_of(queue, [&](const CardItemPtr& item) {
        const CardState& other = item->state();
        return other.id != card.id && !other.isFinished() && other.volume &&
               other.volume->uuid == card.volume->uuid;
    });
    return isShared ? textOf(card.id) : *card.volume->uuid;
}

std::optional<RemotePhase> PhoneCards::phaseOf(const KnownCard& card) {
    const CardState* state = card.item ? &card.item->state() : nullptr;
    // Until there is a result the stage decides, except for a cancelled card. After that the
    // record and the card's standing do, whatever the stage says.
    if (state && !state->result && state->stage != PipelineStage::cancelled) {
        const bool isWaiting =
            state->stage == PipelineStage::detected || state->stage == PipelineStage::waiting;
        return isWaiting && !state->countdown ? std::nullopt : std::optional(phaseAt(state->stage));
    }
    if (!card.record) return RemotePhase::cancelled;  // its copy never began
    // An incomplete card whose record still awaits a restored clip isn't a failure; it counts as
    // done.
    const bool hasFailed =
        card.standing.situation == CardSituation::incomplete && !card.record->awaitsRestoredClip();
    return hasFailed ? RemotePhase::failed : RemotePhase::done;
}

// Needs an item. Name, capacity and look are known at once; the plan is added when the card is
// prepared, and the notes come last because they drop what is said elsewhere.
RemoteCard PhoneCards::waiting(const KnownCard& card, const QString& id) {
    const CardState& state = card.item->state();
    const CardVisualState look = CardVisualState::of(card.standing);
    RemoteCard phone{.id = id,
                     .volumeName = state.volumeName(),
                     .sizeBytes = state.volume ? qint64(state.volume->capacity) : 0,
                     .statusText = look.word(),
                     .look = rawValue(look.kind)};
    if (card.record) phone.roll = card.record->roll;
    if (state.prepared) describePlan(state, phone);
    describeStart(state, phone);
    describeNotes(state, phone);
    return phone;
}

// One of item, record and sighting must be there: the name and the camera are taken from the first
// that is.
RemoteJob PhoneCards::job(const KnownCard& card, RemotePhase phase, const Around& around) {
    const CardState* item = card.item ? &card.item->state() : nullptr;
    const auto& record = card.record;
    const CardVisualState look = CardVisualState::of(card.standing);
    RemoteJob job{.id = around.id,
                  .cardID = around.cardID,
                  .cardName = item     ? item->volumeName()
                              : record ? record->cardName
                                       : card.sight->name,
                  .camera = unlessEmpty(item     ? item->cameraName()
                                        : record ? record->cameraName
                                                 : card.sight->cameraName.value_or(QString())),
                  .roll = card.name(),
                  .phase = phase,
                  .etaSeconds = around.secondsLeft,
                  .safeToFormat = !isActive(phase) && look.isSafe(),
                  .locked = record && record->isLocked(),
                  .hasReport = around.row && !record->reportFiles.isEmpty(),
                  .statusText = look.word(),
                  .look = rawValue(look.kind)};
    // Set only when true; otherwise the field keeps its default.
    if (around.canRetry) job.canRetry = true;
    if (item) describeProgress(*item, job);
    if (card.wasNotCopied()) job.bytesTotal = qint64(card.sight->totalBytes());
    // A copied card takes its total from the record, over whatever describeProgress() wrote, and
    // its bar is full.
    if (around.row) {
        job.bytesTotal = qint64(record->totalBytes);
        job.progress = 1;
    }
    describeTargets(card, job);
    // Reads the phase and `safeToFormat`, so both must be set by now.
    describeProblems(card, around.row, job);
    if (item && item->result) job.startedAt = item->result->job.copyStarted;
    if (!isActive(phase)) job.finishedAt = endOf(card);
    return job;
}
