/*
 * Turns the state of one card into the texts, colors and switches that its details show.
 * recordInspector puts the content together, and the helpers above it each derive one button, one
 * clip or one explanation. For the buttons the help text carries the decision: a button is enabled
 * when there is no reason against it, except while this card is being checked. A missing reach
 * means that the answer is not known yet and disables nothing.
 */
#include "HistoryPage/RecordInspectorContent.h"

#include <QFileInfo>

#include "Components/DamagedCopies.h"
#include "Components/ListedIssues.h"
#include "Design/Fmt.h"
#include "Planning/CardListing.h"
#include "Stills/Stills.h"

namespace {

using Content = RecordInspectorContent;

Content::Action report(const RecordInspectorState& state) {
    Content::Action action{.text = ui(u"Bericht öffnen"_s, u"Open report"_s)};
    // A reason from the record itself goes first. The search for the file counts only when there
    // is none, and only once its answer is there.
    if (const auto reason = state.record.noReportReason())
        action.help = reason->current();
    else if (state.reach && !state.reach->report)
        action.help = ui(
            u"Der Bericht wurde nicht gefunden. Liegt er nur auf den Platten, bitte eine davon anschließen."_s,
            u"The report was not found. If it is only on the drives, please connect one of them."_s);
    action.isEnabled = action.help.isEmpty();
    return action;
}

// Drives that are there and do not hold their copy any longer are named.
QString missingCopies(const RecordInspectorState& state) {
    QStringList lines;
    for (const VerifiedCopy& copy : state.record.copies) {
        // A copy without a volumeUUID matches no drive, so it is not named here even if its drive
        // is connected.
        const bool isConnected = std::ranges::any_of(state.volumes, [&](const VolumeInfo& volume) {
            return copy.volumeUUID && volume.uuid == copy.volumeUUID;
        });
        const QString date = Fmt::dateTime(copy.verifiedAt);
        const BackupCheck::Copy missing{.driveName = copy.volumeName,
                                        .state = {.kind = BackupCheck::State::Kind::missing}};
        if (isConnected) lines << BackupCheck::line(missing, date, date).current();
    }
    // With copies on A and B and only A connected, the text is one line about A. With neither
    // connected, the general sentence remains.
    if (!lines.isEmpty()) return lines.join(u'\n');
    return ui(u"Keine Platte mit einer Kopie ist angeschlossen."_s, u"No drive with a copy is connected."_s);
}

Content::Action copiesFolder(const RecordInspectorState& state) {
    Content::Action action{.text = ui(u"Im Finder zeigen"_s, u"Show in Finder"_s)};
    if (state.record.copies.isEmpty())
        action.help = ui(u"Noch keine geprüfte Kopie."_s, u"No verified copy yet."_s);
    else if (state.reach && !state.reach->copies)
        action.help = missingCopies(state);
    action.isEnabled = action.help.isEmpty();
    return action;
}

Content::Action check(const RecordInspectorState& state) {
    // Comes first and gives no help: the label already says why the button is disabled, and an
    // empty help adds nothing to the notice below the buttons.
    if (state.isChecking) return {ui(u"Prüft …"_s, u"Checking …"_s), {}, false};
    Content::Action action{.text = ui(u"Erneut prüfen"_s, u"Check again"_s)};
    // Goes before the test for other reading, because waiting for that to end would not help a
    // card without copies.
    if (state.record.copies.isEmpty())
        action.help = ui(u"Noch keine geprüfte Kopie."_s, u"No verified copy yet."_s);
    else if (!state.canCheck)
        action.help = ui(u"Gerade werden schon Platten gelesen."_s, u"Drives are being read already."_s);
    action.isEnabled = action.help.isEmpty();
    return action;
}

Content::Clip clip(const ClipTestResult& test, const QString& still) {
    // completeBaseName cuts off the last suffix alone: "A001.C002.mov" becomes "A001.C002", where
    // baseName would give "A001".
    Content::Clip clip{.still = still, .name = QFileInfo(test.path).completeBaseName()};
    // There is no default, so a compiler that warns about unhandled values can point here when
    // ClipTestStatus grows.
    switch (test.status) {
        case ClipTestStatus::ok:
            clip.result = ui(u"in Ordnung"_s, u"OK"_s);
            clip.color = DS::safe;
            break;
        case ClipTestStatus::defective:
            clip.result = ui(u"defekt"_s, u"defective"_s);
            clip.color = DS::error;
            clip.isDefective = true;
            break;
        case ClipTestStatus::untestable:
            clip.result = ui(u"nicht testbar"_s, u"not testable"_s);
            clip.color = DS::textTertiary;
            break;
    }
    return clip;
}

}  // namespace

RecordInspectorContent recordInspector(const RecordInspectorState& state) {
    const CardRecord& record = state.record;
    // A missing model or serial becomes a dash, so the places stay fixed: without a model, camera
    // "X" with serial "12" reads "X · – · 12".
    Content content{.id = record.id,
                    .roll = record.roll,
                    .state = CardVisualState::of(state.standing),
                    .camera = QStringList{record.cameraName, record.model.value_or(u"–"_s),
                                          record.serial.value_or(u"–"_s)}
                                  .join(u" · "_s),
                    .reason = state.standing.reason ? state.standing.reason->current() : QString(),
                    .report = report(state),
                    .copiesFolder = copiesFolder(state),
                    .check = check(state),
                    .canUnlock = record.isLocked()};
    const ListedIssues listed(record.issues, 100);
    content.issues = listed.issues;
    content.moreIssues = listed.more;
    if (state.checkResult)
        content.checkResult = {.text = state.checkResult->text,
                               .color = state.checkResult->isComplete ? DS::safe : DS::warn};
    // The size is read before the copy is appended, so the ids are 0, 1, 2 in the order of the
    // record.
    for (const VerifiedCopy& copy : record.copies)
        content.copies << Content::Copy{.id = int(content.copies.size()),
                                        .drive = copy.volumeName,
                                        .folder = Fmt::path(copy.rollPath, 60),
                                        .problem = copyProblem(copy.state())};
    // Looked up once for all clips. As the hash is const, a path without a still gives an empty
    // string and no new entry.
    const QHash<QString, QString> stills = Stills::clipFiles(state.stills, CardListing::clipsOf(record));
    for (const ClipTestResult& test : record.clipTests) content.clips << clip(test, stills[test.path]);
    return content;
}
