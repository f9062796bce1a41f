#include "Phones/PhoneCards.h"

#include "Components/KnownBackupNote.h"
#include "Components/ListedIssues.h"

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

std::optional<QString> unlessEmpty(const QString& text) {
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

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
    if (!plan.previous || plan.previous->status != CardStatus::verified) return 0;
    return std::ranges::count_if(
        plan.card.clips, [&](const ClipRef& clip) { return !plan.previous->files.contains(clip.mediaPath); });
}

QString startLabel(const CardState& card) {
    if (card.knownBackup() || card.hasCopies()) return RL(u"Trotzdem kopieren"_s, u"Copy anyway"_s);
    if (card.checkingExisting) return RL(u"Ohne Prüfung starten"_s, u"Start without check"_s);
    return RL(u"Jetzt starten"_s, u"Start now"_s);
}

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
    phone.alreadyBackedUp = card.knownBackup() ? card.backup && !card.backup->dataMissing() : added > 0;
    if (phone.alreadyBackedUp && added > 0) phone.newClips = added;
    if (plan.resumed) {
        phone.backupNote = RL(plan.resumed->text());
        phone.backupNoteLevel = rawValue(KnownBackupNote::Level::info);
    }
}

void describeStart(const CardState& card, RemoteCard& phone) {
    // One that waits for its turn is started already.
    phone.startable = card.stage == PipelineStage::waiting && card.prepared && !card.queued &&
                      !card.prepared->plan.unknownCamera && (!card.knownBackup() || card.backup);
    phone.startLabel = startLabel(card);
    if (phone.startable) return;
    phone.notStartableReason = card.queued && card.message
                                   ? RL(*card.message)
                                   : RL(u"Bitte am Mac bestätigen (Kamera unbekannt oder Prüfung läuft)."_s,
                                        u"Please confirm on the Mac (unknown camera or check running)."_s);
}

RemoteJobTarget::State stateOf(const MountedDestination& drive, RemotePhase phase,
                               const PhoneCards::Standing* standing) {
    using State = RemoteJobTarget::State;
    switch (phase) {
        case RemotePhase::countdown:
        case RemotePhase::preflight:
            return State::waiting;
        case RemotePhase::failed:
        case RemotePhase::cancelled:
            return State::failed;
        case RemotePhase::done: {
            const auto isHere = [&](const VerifiedCopy& copy) {
                return copy.volumeUUID == drive.volume.uuid && !copy.damagedAt;
            };
            return standing && std::ranges::any_of(standing->record.copies, isHere) ? State::verified
                                                                                    : State::failed;
        }
        default:
            return State::running;
    }
}

void describeProgress(const CardState& card, RemoteJob& job) {
    if (const auto& progress = card.progress) {
        job.progress = progress->fraction();
        job.bytesDone = qint64(progress->bytesDone);
        job.bytesTotal = qint64(progress->bytesTotal);
        job.filesDone = progress->filesDone;
        job.filesTotal = progress->filesTotal;
        job.bytesPerSecond = progress->bytesPerSecond;
        job.currentFile = progress->currentFile;
        if (progress->bytesPerSecond > 0)
            job.etaSeconds =
                double(progress->bytesTotal - std::min(progress->bytesDone, progress->bytesTotal)) /
                progress->bytesPerSecond;
    } else if (card.prepared) {
        job.bytesTotal = qint64(card.prepared->scan.totalBytes());
        job.filesTotal = card.prepared->scan.files.size();
    }
    if (job.phase == RemotePhase::done) job.progress = 1;
}

void describeProblems(const CardState& card, const PhoneCards::Standing* standing, RemoteJob& job) {
    const QList<Issue> issues = card.result && standing ? standing->record.issues
                                : card.result           ? card.result->issues
                                : card.prepared         ? card.prepared->preflight.issues
                                                        : QList<Issue>();
    job.warnings = messages(issues, [](Severity severity) { return severity == Severity::warning; });
    job.errors = messages(issues, [](Severity severity) { return severity == Severity::error; });
    const auto add = [&](const QString& text, QStringList& texts) {
        if (!text.isEmpty() && !job.errors.contains(text) && !job.warnings.contains(text)) texts << text;
    };
    if (card.message && card.stage == PipelineStage::failed) add(RL(*card.message), job.errors);
    if (!standing || job.safeToFormat) return;
    const auto kind = standing->state.kind;
    const bool isSevere = kind == CardVisualState::error || kind == CardVisualState::copiesMissing;
    for (const QString& reason : standing->reasons) add(reason, isSevere ? job.errors : job.warnings);
    if (isSevere && job.errors.isEmpty()) job.errors << standing->state.word();
}

}  // namespace

QString PhoneCards::textOf(const QUuid& id) {
    return id.toString(QUuid::WithoutBraces).toUpper();
}

QString PhoneCards::idOf(const CardState& card, const QList<CardItemPtr>& queue) {
    if (!card.volume || !card.volume->uuid) return textOf(card.id);
    const bool isShared = std::ranges::any_of(queue, [&](const CardItemPtr& item) {
        const CardState& other = item->state();
        return other.id != card.id && !other.isFinished() && other.volume &&
               other.volume->uuid == card.volume->uuid;
    });
    return isShared ? textOf(card.id) : *card.volume->uuid;
}

std::optional<RemotePhase> PhoneCards::phaseOf(const CardState& card) {
    switch (card.stage) {
        case PipelineStage::detected:
        case PipelineStage::waiting:
            return card.countdown ? std::optional(RemotePhase::countdown) : std::nullopt;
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
    return std::nullopt;
}

RemoteCard PhoneCards::waiting(const CardState& card, const QString& id) {
    RemoteCard phone{.id = id,
                     .volumeName = card.volumeName(),
                     .sizeBytes = card.volume ? qint64(card.volume->capacity) : 0,
                     .statusText = CardVisualState::of(standingOf(card)).word()};
    if (card.prepared) describePlan(card, phone);
    describeStart(card, phone);
    if (const auto note = KnownBackupNote::lines(card)) phone.backupNote = note->join(u'\n');
    if (card.knownBackup()) phone.backupNoteLevel = rawValue(KnownBackupNote::level(card));
    return phone;
}

RemoteJob PhoneCards::job(const CardState& card, const QString& id, RemotePhase phase,
                          const Standing* standing, Date now) {
    RemoteJob job{.id = textOf(card.id),
                  .cardID = id,
                  .cardName = card.volume ? card.volume->name
                              : standing  ? standing->record.cardName
                                          : QString(),
                  .camera = unlessEmpty(card.cameraName()),
                  .phase = phase,
                  .countdownSeconds = card.countdown};
    if (card.prepared || card.result) job.roll = card.roll();
    if (standing) {
        job.safeToFormat = standing->state.isSafe();
        job.locked = standing->record.isLocked();
        job.hasReport = card.result && !standing->record.reportFiles.isEmpty();
    }
    describeProgress(card, job);
    describeProblems(card, standing, job);
    if (card.prepared)
        for (const MountedDestination& drive : card.prepared->destinations)
            job.targets << RemoteJobTarget{.targetID = drive.destination.volumeUUID,
                                           .name = drive.destination.name,
                                           .state = stateOf(drive, phase, standing),
                                           .progress = job.progress,
                                           .bytesPerSecond = job.bytesPerSecond};
    if (card.result) job.startedAt = card.result->job.copyStarted;
    if (card.isFinished())
        job.finishedAt =
            card.result && card.result->job.copyEnded ? card.result->job.copyEnded : std::optional(now);
    return job;
}
