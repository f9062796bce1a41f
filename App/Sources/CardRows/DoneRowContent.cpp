/*
 * Turns the state of a finished card into the texts, symbols and flags of its row, without
 * touching a widget. doneRow fills most fields in one initializer with the help of the functions
 * above it, then sets those that depend on a condition or on an earlier field. The order of these
 * later steps counts, because listIssues reads the resume message. The two functions at the end
 * word the question that is asked before an interrupted copy is removed.
 */
#include "CardRows/DoneRowContent.h"

#include <QDateTime>
#include <QLocale>

#include "ClipNotes/ClipNotes.h"
#include "Components/CardIdentity.h"
#include "Components/DamagedCopies.h"
#include "Components/ListedIssues.h"
#include "Design/Counts.h"
#include "Design/Fmt.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"

namespace {

// Ids of the notices from reportNote, which returns at most one of them.
enum Note { otherBackup, noReport };

// A full backup under another roll goes before a missing report, so the two are not shown
// together. With neither, the notice is empty.
Notice reportNote(const DoneRowState& state) {
    if (state.backedUpAs)
        return {
            .id = otherBackup,
            .text =
                !state.record.copies.isEmpty()
                    ? ui(u"Dieselbe Karte ist als %1 vollständig gesichert."_s,
                         u"The same card is fully backed up as %1."_s, *state.backedUpAs)
                    : ui(u"Diese Kopie wurde abgebrochen. Dieselbe Karte ist als %1 vollständig gesichert."_s,
                         u"This copy was stopped. The same card is fully backed up as %1."_s,
                         *state.backedUpAs)};
    if (const auto reason = state.record.noReportReason())
        return {.id = noReport, .text = reason->current(), .symbol = {Symbol::report, Symbol::Badge::clock}};
    return {};
}

// Needs both the copyMissing standing and a check. Without either of them the list is empty,
// whatever the other one says.
QList<Notice> missingCopies(const DoneRowState& state) {
    if (state.standing.situation != CardSituation::copyMissing || !state.check) return {};
    QList<Notice> notices;
    for (qsizetype index = 0; index < state.check->copies.size(); ++index) {
        const BackupCheck::Copy& copy = state.check->copies[index];
        if (copy.state.kind == BackupCheck::State::Kind::present) continue;
        const QString date = Fmt::dateTime(copy.copiedAt);
        // The id is the place in the check, not in this list: if the first and third of three
        // copies are gone, the notices have the ids 0 and 2.
        notices << Notice{.id = int(index),
                          .text = BackupCheck::line(copy, date, date).current(),
                          .symbol = Symbol::warning,
                          .color = DS::warn};
    }
    return notices;
}

// The factor 1000 is applied before the cast, so a fraction of a second is not cut off before it
// becomes milliseconds. The time is shown in the time zone and short format of this computer.
QString timeOf(Date date) {
    const auto local = QDateTime::fromMSecsSinceEpoch(qint64(secondsSince1970(date) * 1000));
    return QLocale().toString(local.time(), QLocale::ShortFormat);
}

QList<DoneRowContent::Copy> copies(const DoneRowState& state) {
    // A copy without a volume UUID cannot be matched with a mounted volume and counts as
    // connected, so its folder can still be shown.
    const auto isConnected = [&](const VerifiedCopy& copy) {
        return !copy.volumeUUID ||
               std::any_of(state.volumes.begin(), state.volumes.end(),
                           [&](const VolumeInfo& volume) { return volume.uuid == copy.volumeUUID; });
    };
    QList<DoneRowContent::Copy> copies;
    for (const VerifiedCopy& copy : state.record.copies) {
        // An empty text means that nothing is wrong with the copy. This one test decides the
        // badge, the color and whether the time of the check or the problem is shown.
        const QString problem = copyProblem(copy.state());
        const bool isProved = problem.isEmpty();
        // The id is the size of the list before this copy is added, so 0 for the first and 1 for
        // the second. That equals the copy's index in the record, as no copy is skipped.
        copies << DoneRowContent::Copy{
            .id = int(copies.size()),
            .symbol = {Symbol::drive, isProved ? Symbol::Badge::check : Symbol::Badge::cross},
            .color = isProved ? DS::safe : DS::warn,
            .drive = copy.volumeName,
            .folder = copy.pathInVolume.value_or(copy.rollPath),
            .checked = isProved ? ui(u"geprüft %1"_s, u"verified %1"_s, timeOf(copy.verifiedAt)) : problem,
            .canShow = isConnected(copy)};
    }
    return copies;
}

// The standing must have a reason, which doneRow checks before the call.
QString reasonOf(const DoneRowState& state) {
    const LText& reason = *state.standing.reason;
    // To acknowledge an empty clip is not enough.
    const bool isEmptyClip = std::ranges::any_of(state.record.issues, [&](const Issue& issue) {
        // The link between reason and issue is the message itself. If the card has an empty clip
        // but its standing gives another reason, the advice about the camera is not added.
        return issue.is("zero-byte") && issue.message == reason;
    });
    if (!isEmptyClip) return reason.current();
    return ui(u"%1. In der Kamera wiederherstellen oder löschen, dann die Karte noch einmal einstecken."_s,
              u"%1. Restore or delete it in the camera, then insert the card again."_s, reason.current());
}

// Reads content.resumeMessage, which has to be set before. An open issue asks for attention even
// when the filter below keeps it out of the list.
void listIssues(const QList<Issue>& issues, DoneRowContent& content) {
    QList<Issue> serious;
    for (const Issue& issue : issues) {
        if (issue.isOpen()) content.needsAttention = true;
        // The row says already how the copy goes on, and that may not be by itself.
        const bool isSaid = issue.is("dest-offline") && !content.resumeMessage.isEmpty();
        if (issue.severity != Severity::info && !isSaid) serious << issue;
    }
    const ListedIssues listed(serious, 3);
    content.issues = listed.issues;
    content.moreIssues = listed.more;
}

}  // namespace

DoneRowContent doneRow(const DoneRowState& state) {
    const CardRecord& record = state.record;
    // Designated initializers have to follow the order of the fields in DoneRowContent, so a field
    // moved there must move here too. Fields left out start empty or false.
    DoneRowContent content{.id = record.id,
                           .kind = symbolOf(record.kind),
                           .roll = record.roll,
                           .camera = cameraLine(record.cameraName, record.model.value_or(QString())),
                           .state = CardVisualState::of(state.standing),
                           .hasClipNotes = record.clipNotes.has_value(),
                           .reportNote = reportNote(state),
                           .canResume = state.canResume,
                           .canHide = state.canHide,
                           .missingCopies = missingCopies(state),
                           .copies = copies(state),
                           .secondRead = record.secondReadDone
                                             ? ui(u"Karte zweimal gelesen, beide Male gleich."_s,
                                                  u"Card read twice, identical both times."_s)
                                             : ui(u"Zweites Lesen der Karte fehlt noch."_s,
                                                  u"The second read of the card is still missing."_s)};
    // Second pass through cameraLine: the first joined the camera's name and model, this one joins
    // the result with the other project, which is empty for a card of the open one.
    content.camera = cameraLine(content.camera, state.otherProject);
    if (!record.isUnfinishedCopy())
        content.size =
            u"%1 · %2"_s.arg(Counts::clips(record.clipCount), ByteFormat::string(record.totalBytes));
    if (!ClipNotes::hasClips(record))
        content.noClips =
            ui(u"Von dieser Karte sind keine Clips gesichert."_s, u"No clips of this card are backed up."_s);
    // Set on its own, because reportNote leaves this reason out when it names another backup.
    if (const auto reason = record.noReportReason()) content.noReport = reason->current();
    // The message alone is not enough: if the card cannot be resumed it stays empty, and an
    // offline destination is then listed as an issue.
    if (state.canResume && state.message) content.resumeMessage = state.message->current();
    content.canRemove =
        record.status != CardStatus::verified && !record.jobIDs.isEmpty() && state.isCardInserted;
    if (state.standing.reason) content.reason = reasonOf(state);
    listIssues(record.issues, content);
    // “Backed up” alone would hide that there is only one copy.
    if (content.state.kind == CardVisualState::error || content.state.kind == CardVisualState::warning)
        content.needsAttention = true;
    return content;
}

QString removalTitle(const QString& roll) {
    return ui(u"Abgebrochene Kopie von %1 entfernen?"_s, u"Remove the interrupted copy of %1?"_s, roll);
}

QString removalMessage(const PartialCopyCleaner::Plan& plan) {
    // Stays empty when no file is kept, so that the last sentence simply ends. With two such files
    // it ends in “(2 file(s) stay because …)”.
    const LText kept =
        plan.kept.isEmpty()
            ? LText()
            : text(u" (%1 Datei(en) bleiben, weil nicht sicher ist, dass sie von Vasterline stammen)"_s,
                   u" (%1 file(s) stay because it is not certain they come from Vasterline)"_s,
                   plan.kept.size());
    return ui(
        u"%1 Datei(en), %2, die Vasterline bei diesem Versuch selbst geschrieben hat und die seitdem unverändert sind. Sie kommen in den Papierkorb der jeweiligen Platte, nichts wird endgültig gelöscht. Andere Dateien werden nicht angefasst%3."_s,
        u"%1 file(s), %2, that Vasterline wrote itself in this attempt and that are unchanged since. They go to each drive's Trash, nothing is deleted for good. No other file is touched%3."_s,
        plan.remove.size(), ByteFormat::string(plan.bytes()), kept);
}
