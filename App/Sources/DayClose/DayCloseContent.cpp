/*
 * Translates the state of the day close into the texts, symbols, colours and switches of its page,
 * without touching a widget or changing the state. dayCloseContent() is the entry: it runs the
 * helpers and fills the parts of all steps, whichever is current; the page picks what to show. The
 * helpers share nothing but the state passed in. An empty text or a missing result is the sign for
 * the page to hide or blank a part.
 */
#include "DayClose/DayCloseContent.h"

#include "Components/DamagedCopies.h"
#include "Design/Counts.h"
#include "Design/Fmt.h"
#include "History/CardDays.h"
#include "Support/Paths.h"

namespace {

// Counts drives, not copies: two cards on the same two drives give 2. The volume's UUID tells
// drives apart and the name stands in where there is none; copies that are gone do not count.
QString summary(const DayCloseState& state) {
    QSet<QString> drives;  // two may have the same name
    for (const CardRecord& card : state.cards)
        for (const VerifiedCopy& copy : card.copies)
            if (copy.state() != CopyState::gone) drives << copy.volumeUUID.value_or(copy.volumeName);
    const LText cards = Counts::cards(state.cards.size());
    const QString& day = state.closing.day;
    // A closing without a day yet counts as today; the date is only spelled out for another day.
    if (day.isEmpty() || day == state.today)
        return ui(u"%1 von heute auf %2."_s, u"%1 from today on %2."_s, cards, Counts::drives(drives.size()));
    return ui(u"%1 vom %3 auf %2."_s, u"%1 from %3 on %2."_s, cards, Counts::drives(drives.size()),
              Fmt::day(day));
}

QList<Notice> cardsWithoutReport(const DayCloseState& state) {
    const Symbol symbol(Symbol::report, Symbol::Badge::clock);
    QList<Notice> notices;
    const auto warn = [&](const QString& text, const Symbol& symbol) {
        // The position in the list serves as id, so a notice's id changes when one before it goes
        // away.
        notices.append(
            {.id = int(notices.size()), .text = text, .symbol = symbol, .color = DS::warn, .font = DS::body});
    };
    // A day without cards gets this neutral line first; the lines on open cards still follow it.
    if (state.cards.isEmpty())
        notices.append(
            {.text = ui(u"Heute wurde noch keine Karte kopiert, deshalb gibt es noch keinen Bericht."_s,
                        u"No card was copied today, so there is no report yet."_s),
             .symbol = symbol,
             .font = DS::body});
    for (const QString& line : state.openCards) warn(line, Symbol::warning);
    for (const CardRecord& card : state.cards)
        if (const auto reason = card.noReportReason())
            warn(u"%1: %2"_s.arg(card.roll, reason->current()), symbol);
    return notices;
}

// Only the button of the running kind changes its title; the other keeps its own. Nothing can be
// started without a project or a card, nor while a check runs.
DayCloseContent::Check checkStep(const DayCloseState& state) {
    const DayCloser::State& closing = state.closing;
    const bool runsQuick = closing.isChecking && closing.isQuick;
    const bool runsFull = closing.isChecking && !closing.isQuick;
    return {
        .quick = runsQuick ? ui(u"Prüft …"_s, u"Checking …"_s) : ui(u"Schnellprüfung"_s, u"Quick check"_s),
        .full = runsFull ? ui(u"Prüft alles …"_s, u"Checking everything …"_s)
                         : ui(u"Vollständig prüfen"_s, u"Full check"_s),
        .canStart = !closing.isChecking && state.project && !state.cards.isEmpty(),
        .isRunning = closing.isChecking,
        .reading = closing.isChecking ? closing.reading : QString()};
}

// Needs closing.check to be set; resultOf() makes sure of that. It starts from the worst answer
// and the branches below soften it, so a result that fits none of them stays an error.
Notice headline(const DayCloser::State& closing) {
    const DayCloseResult& check = *closing.check;
    Notice notice{.text = ui(u"Probleme gefunden"_s, u"Problems found"_s),
                  .symbol = Symbol::error,
                  .color = DS::error,
                  .font = DS::title2};
    const bool hasErrors = std::ranges::any_of(
        check.issues, [](const Issue& issue) { return issue.severity == Severity::error; });
    if (check.complete()) {
        notice.text = ui(u"Alle Kopien sind unverändert und stimmen untereinander überein."_s,
                         u"All copies are unchanged and match each other."_s);
        notice.symbol = Symbol::safe;
        notice.color = DS::safe;
    } else if (check.passed()) {
        notice.text =
            ui(u"Alle angeschlossenen Kopien sind in Ordnung. Nicht angeschlossen: %1."_s,
               u"All connected copies are fine. Not connected: %1."_s, check.notConnected.join(u", "_s));
        notice.symbol = Symbol::safe;
        notice.color = DS::warn;
    } else if (check.isStopped && !hasErrors) {
        // A check that was stopped after finding an error keeps the headline about problems; only
        // a stop without errors is shown as a mere interruption.
        notice.text = check.wasSentAway ? ui(u"Prüfung beendet: Eine Platte wurde ausgeworfen."_s,
                                             u"Check ended: a drive was ejected."_s)
                                        : ui(u"Prüfung abgebrochen"_s, u"Check cancelled"_s);
        notice.symbol = Symbol::warning;
        notice.color = DS::warn;
    }
    return notice;
}

void addSound(const SyncCheck::Result& sync, DayCloseContent::Result& result) {
    constexpr qsizetype most = 12;
    // With no clips on one of the sides there is nothing to compare. The headline then keeps its
    // empty text, by which the page hides the whole sound part.
    if (sync.pictureClips == 0 || sync.soundClips == 0) return;
    result.sound = {.text = sync.ok() ? ui(u"Ton und Bild passen zusammen (%1 Bild-Clips, %2 Ton-Dateien)."_s,
                                           u"Sound and picture match (%1 picture clips, %2 sound files)."_s,
                                           sync.pictureClips, sync.soundClips)
                                      : ui(u"Ton/Bild-Abgleich"_s, u"Sound/picture check"_s),
                    .symbol = {Symbol::sound, sync.ok() ? Symbol::Badge::check : Symbol::Badge::alert},
                    .color = sync.ok() ? DS::safe : DS::warn,
                    .font = DS::body};
    for (const LText& warning : sync.warnings) result.soundWarnings << warning.current();
    QStringList clips;
    // Names at most 12 clips, as roll/clip: of 30 without sound, the first 12 are listed.
    for (const SyncCheck::Span& clip : sync.pictureWithoutSound.mid(0, most))
        clips << clip.roll + u'/' + clip.clip;
    result.clipsWithoutSound = clips.join(u", "_s);
}

std::optional<DayCloseContent::Result> resultOf(const DayCloser::State& closing) {
    // An old result disappears as soon as a new check starts, not when it ends.
    if (!closing.check || closing.isChecking) return std::nullopt;
    DayCloseContent::Result result{.headline = headline(closing), .issues = closing.check->issues};
    // A stopped check keeps its headline and issues, but gets no explanation and no word on sound.
    if (closing.check->isStopped) return result;
    result.explanation = ui(
        u"Die Karten werden dafür nicht gebraucht: geprüft wird gegen die Prüfsummen, die beim Kopieren gespeichert wurden."_s,
        u"The cards are not needed: the drives are checked against the checksums saved while copying."_s);
    // A check without a result is no proof of damage and does not count; one that has a result and
    // did not pass replaces the explanation with the help on damaged copies.
    const bool isAnyDamaged = std::ranges::any_of(
        closing.check->checks, [](const auto& check) { return check.result && !check.passed(); });
    if (isAnyDamaged) result.explanation = damagedCopiesHelp();
    if (closing.sync) addSound(*closing.sync, result);
    return result;
}

// People want the document. Without it there is still the page.
QList<DayCloseContent::File> reportFiles(const QList<DayPapers::File>& written) {
    // The first ending with a match wins for the whole list: a single PDF on one drive leaves out
    // the HTML files of all drives.
    for (const auto& ending : {u".pdf"_s, u".html"_s}) {
        QList<DayCloseContent::File> files;
        for (const DayPapers::File& file : written) {
            if (!file.path.endsWith(ending)) continue;
            QString place = file.drive.value_or(ui(u"Auf diesem Mac"_s, u"On this Mac"_s));
            // Where cards of several days lie on a drive, the report is in the folder of each.
            const auto isAlike = [&](const DayPapers::File& other) {
                return other.drive == file.drive && Paths::name(other.path) == Paths::name(file.path);
            };
            // The count includes the file itself, so more than 1 means a namesake on the same
            // drive. The folder two levels up then tells them apart: on drive A,
            // /Volumes/A/Day1/Reports/day.pdf gets the place A/Day1.
            if (std::ranges::count_if(written, isAlike) > 1)
                place += u'/' + Paths::name(Paths::parent(Paths::parent(file.path)));
            files.append({file.path, u"%1: %2"_s.arg(place, Paths::name(file.path))});
        }
        if (!files.isEmpty()) return files;
    }
    return {};
}

// Shared by the wrap-up and the end, so that both buttons read the same.
QString startOver(const DayVerdict& verdict) {
    return verdict.needsCheck ? ui(u"Prüfung wiederholen"_s, u"Repeat the check"_s)
                              : ui(u"Neu beginnen"_s, u"Start over"_s);
}

// Handing over and ejecting shut each other out. A running mail blocks only another mail, not the
// ejecting, while ejecting blocks all three.
DayCloseContent::WrapUp wrapUp(const DayCloseState& state) {
    const DayCloser::State& closing = state.closing;
    DayCloseContent::WrapUp step{
        .files = reportFiles(closing.reports),
        .canHandOver = !state.isHandingOver && !closing.isEjecting,
        .handoverLog = state.handoverLog,
        .canMail = !state.isMailing && !closing.isEjecting,
        .hasMail = state.hasReport,
        .mailLog = state.mailLog,
        .canStartOver = state.verdict.state == CardVisualState::error || state.verdict.needsCheck,
        .startOver = startOver(state.verdict),
        // The hand-over takes its proxies from the drives.
        .canEject = !state.isHandingOver && !closing.isEjecting,
        .isEjecting = closing.isEjecting};
    const auto warn = [&](const QString& text, DS::Color color) {
        step.warnings.append({.id = int(step.warnings.size()),
                              .text = text,
                              .symbol = color == DS::error ? Symbol::error : Symbol::warning,
                              .color = color,
                              .font = DS::body});
    };
    for (const QString& drive : closing.withoutReport)
        warn(ui(u"„%1“ hat den Tagesbericht nicht bekommen."_s, u"“%1” did not get the day report."_s, drive),
             DS::warn);
    QStringList ofAnotherDay;  // a night's last cards may belong to the next day
    for (const CardRecord& card : state.cards)
        if (!CardDays(closing.day).contain(card)) ofAnotherDay << card.roll;
    if (!ofAnotherDay.isEmpty())
        warn(ui(u"Von einem anderen Drehtag und nicht in diesem Bericht: %1"_s,
                u"From another shooting day and not in this report: %1"_s, ofAnotherDay.join(u", "_s)),
             DS::warn);
    // Better now than when the drives are out.
    if (state.verdict.state != CardVisualState::safe)
        for (const QString& reason : state.verdict.reasons)
            warn(reason, state.verdict.state == CardVisualState::error ? DS::error : DS::warn);
    // Without a project, recipients and places stay empty; the warnings above are already in the
    // step.
    if (!state.project) return step;
    const QString recipients = state.project->reportRecipients.value_or(QString());
    // With no recipients set, the line asks for them instead.
    step.recipients = recipients.isEmpty()
                          ? ui(u"Empfänger im Projekt eintragen (z. B. Produktion, Schnitt)"_s,
                               u"Set recipients in the project (e.g. production, editing)"_s)
                          : recipients;
    // A drive without a storage location still gets its line, so that the gap is seen.
    for (const ProjectDestination& drive : state.project->destinations)
        step.places << u"%1: %2"_s.arg(drive.name,
                                       drive.location.isEmpty()
                                           ? ui(u"kein Lagerort eingetragen"_s, u"no storage location set"_s)
                                           : drive.location);
    return step;
}

QString line(const DayCloser::Ejected& drive) {
    return drive.failure ? u"%1: %2"_s.arg(drive.drive, *drive.failure)
                         : ui(u"%1 ausgeworfen"_s, u"%1 ejected"_s, drive.drive);
}

DayCloseContent::End theEnd(const DayCloseState& state) {
    DayCloseContent::End end{.verdict = state.verdict,
                             .startOver = startOver(state.verdict),
                             .isEjecting = state.closing.isEjecting};
    QStringList drives;
    for (const DayCloser::Ejected& drive : state.closing.ejected) {
        drives << line(drive);
        // One drive that failed is enough to offer ejecting again.
        end.canEjectAgain |= drive.failure.has_value();
    }
    // The verdict's reasons stand one to a line, the drives share the last line: two reasons and
    // three drives make three lines.
    QStringList lines = state.verdict.reasons;
    if (!drives.isEmpty()) lines << drives.join(u" · "_s);
    end.detail = lines.join(u'\n');
    QStringList delivery{state.handoverLog, state.mailLog};
    // Without this an unused log would leave a blank line in the joined text.
    delivery.removeAll(QString());
    end.delivery = delivery.join(u'\n');
    return end;
}

}  // namespace

DayCloseContent dayCloseContent(const DayCloseState& state) {
    DayCloseContent content{.step = state.closing.step,
                            .summary = summary(state),
                            .withoutReport = cardsWithoutReport(state),
                            .check = checkStep(state),
                            .result = resultOf(state.closing),
                            .report = {.isWriting = state.closing.isWriting},
                            .wrapUp = wrapUp(state),
                            .end = theEnd(state)};
    // Nobody is to touch a card that is being copied. Once its copies are verified, the report needs no card.
    const bool isInterrupted = std::ranges::any_of(state.cards, [](const CardRecord& card) {
        return card.noReportReason() && card.status != CardStatus::copying &&
               card.status != CardStatus::verified;
    });
    // Such a card has a reason for its missing report, so withoutReport is not empty when this
    // hint is set; the page relies on that when it shows the two together.
    if (isInterrupted)
        content.resumeHint = ui(
            u"Zum Fortsetzen die Karte wieder einstecken oder in „Heute“ auf „Kopie fortsetzen“ klicken."_s,
            u"To continue, insert the card again or click “Resume copy” in Today."_s);
    // Without a failure the notice stays in its default form, and the page gets no failure text to
    // show.
    if (!state.closing.reportFailure.isEmpty())
        content.report.failure = {.text = state.closing.reportFailure,
                                  .symbol = Symbol::error,
                                  .color = DS::error,
                                  .font = DS::body};
    return content;
}
