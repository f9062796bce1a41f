// The day close: every step, every verdict, and every way in which a check can end.
#include "DayClose/DayClosePage.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Support/IssueCode.h"

using Step = DayCloser::Step;

namespace {

using Check = DayCloseResult::CopyCheck;

// Builds the day that the scenes start from and then change: four finished cards, a project with
// two destinations, and a check that has already ended well. The check is engaged on return, so a
// scene from the time before it has to reset it, while judge() can rely on it.
DayCloseState day(Step step) {
    DayCloseState state{.closing = {.step = step, .day = u"2026-12-31"_s},
                        .today = u"2026-12-31"_s,
                        .cards = {SampleCards::done(u"A003"_s), SampleCards::done(u"A004"_s),
                                  SampleCards::done(u"B003"_s), SampleCards::done(u"T004"_s)},
                        .project = Project(u"Northern Light"_s)};
    // The loop needs the reference, since a number set on a copy would be lost. Day 4 agrees with
    // the DT04 in the paths and file names below.
    for (CardRecord& card : state.cards) card.dayNumber = 4;
    state.project->reportRecipients = u"production@example.com, edit@example.com"_s;
    state.project->destinations = {{.name = u"SHOOT_A"_s, .location = u"Transporter 1"_s},
                                   {.name = u"SHOOT_B"_s}};
    // emplace() engages the optional and returns a reference into the state, so the results below
    // land there directly. They are ordered by card, then by copy: with two copies for each card,
    // index 3 is the second copy of A004, which damaged() counts on.
    DayCloseResult& check = state.closing.check.emplace();
    for (const CardRecord& card : state.cards)
        for (const VerifiedCopy& copy : card.copies)
            check.checks << Check{.roll = card.roll,
                                  .drive = copy.volumeName,
                                  .root = copy.rollPath,
                                  .result = MHLVerifyResult{.checkedFiles = 38},
                                  .record = card.id,
                                  .copy = copy};
    return state;
}

// Works out the verdict from the state as it is at this moment, so it has to run after the last
// change to the cards, the check or the ejected drives. It dereferences the check without asking,
// so the check must be engaged.
void judge(DayCloseState& state, bool areDrivesOut = true, const QStringList& missing = {}) {
    DayAtItsEnd end{.check = *state.closing.check, .missing = missing, .areDrivesOut = areDrivesOut};
    for (const CardRecord& card : state.cards) {
        // The standing is derived again for each card, so copies or issues that a scene has
        // changed count towards the verdict.
        end.cards.append({.record = card, .standing = standingOf(card)});
        // Every card is put down as one to be checked, whether the check holds a result for it or
        // not. A card that was added after day() therefore shows up as unchecked.
        end.toCheck << card.id;
    }
    state.verdict = dayVerdict(end);
}

// Turns the state into content and shows it on a new page without a parent, so whoever receives
// the page has to take care of it. Changes to the state after this call do not reach the page.
QWidget* page(const DayCloseState& state) {
    auto* page = new DayClosePage;
    page->display(dayCloseContent(state));
    return page;
}

// The two patterns count differently: in the text %1 is the roll, in the path it is the drive.
// damage(A004, SHOOT_B) gives “A004 on SHOOT_B” and /media/set/SHOOT_B/Northern
// Light/DT04_20261231/A-Cam/A004.
Issue damage(const QString& roll, const QString& drive) {
    return Issue(
        Severity::error, "dayclose-mhl",
        text(u"%1 auf %2: 2 abweichend, 0 fehlend"_s, u"%1 on %2: 2 mismatched, 0 missing"_s, roll, drive),
        u"/media/set/%1/Northern Light/DT04_20261231/A-Cam/%2"_s.arg(drive, roll));
}

// --- the check ---------------------------------------------------------------------------------------------

QWidget* before() {
    DayCloseState state = day(Step::check);
    // day() delivers a finished check. Without the reset the page would be given results before
    // anybody has started one.
    state.closing.check.reset();
    return page(state);
}

QWidget* nothingCopied() {
    DayCloseState state = day(Step::check);
    state.closing.check.reset();
    // With the cards gone, the pulled card is known from openCards alone, as a ready sentence and
    // not as a record.
    state.cards.clear();
    state.openCards << text(u"A005: Vor dem Kopieren abgezogen."_s,
                            u"A005: Pulled out before it was copied."_s)
                           .current();
    return page(state);
}

QWidget* checking() {
    DayCloseState state = day(Step::check);
    // The check stays engaged while it is marked as running, so the page gets results and progress
    // together.
    state.closing.isChecking = true;
    state.closing.isQuick = false;
    state.closing.reading = u"A004 – SHOOT_B"_s;
    // Index 1 is A004. It becomes a card whose backup was broken off: partial, with neither copies
    // nor reports. The results in the check stay as they were, because day() filled them in before
    // the copies are cleared here.
    state.cards[1].status = CardStatus::partial;
    state.cards[1].copies.clear();
    state.cards[1].reportFiles.clear();
    return page(state);
}

QWidget* stopped() {
    DayCloseState state = day(Step::check);
    // Both flags go onto the check that day() has filled, so its results are still there beside
    // the note that it was stopped. The step remains the check and does not move on to the report.
    state.closing.check->isStopped = true;
    state.closing.check->wasSentAway = true;
    return page(state);
}

QWidget* passed() {
    DayCloseState state = day(Step::report);
    // The check from day() is left as it is. Only the comparison of picture and sound is added,
    // and without warnings.
    state.closing.sync = {.pictureClips = 114, .soundClips = 61};
    return page(state);
}

QWidget* driveAway() {
    DayCloseState state = day(Step::report);
    state.closing.check->notConnected = {u"SHOOT_B"_s};
    // This issue is a warning and has no path, unlike the errors from damage(), which point to a
    // folder on the drive.
    state.closing.check->issues << Issue(
        Severity::warning, "dayclose-offline",
        text(
            u"„SHOOT_B“ ist nicht angeschlossen und wurde nicht geprüft. Später unter ‚Platten prüfen‘ nachholen."_s,
            u"“SHOOT_B” is not connected and was not checked. Do it later under ‘Check drives’."_s));
    // The “2” in the warning is written out by hand and has to agree with the two clips listed in
    // pictureWithoutSound.
    state.closing.sync = {.pictureClips = 114,
                          .soundClips = 12,
                          .pictureWithoutSound = {{.roll = u"A004"_s, .clip = u"C0012"_s},
                                                  {.roll = u"A004"_s, .clip = u"C0013"_s}},
                          .warnings = {text(u"2 Bild-Clips haben keinen Ton mit passendem Timecode."_s,
                                            u"2 picture clips have no sound with matching timecode."_s)}};
    return page(state);
}

QWidget* damaged() {
    DayCloseState state = day(Step::report);
    // Needs at least four results in the check. The two file names match the “2 mismatched, 0
    // missing” that damage() writes for A004 on SHOOT_B, so both have to be changed together.
    state.closing.check->checks[3].result->mismatched = {u"C0001.MP4"_s, u"C0002.MP4"_s};
    // The assignment replaces the whole list. The second error stands for a drive that gives no
    // answer, so it has a text but no path.
    state.closing.check->issues = {damage(u"A004"_s, u"SHOOT_B"_s),
                                   Issue(Severity::error, "dayclose-mhl",
                                         text(u"T004 auf SHOOT_A: Platte antwortet nicht"_s,
                                              u"T004 on SHOOT_A: drive does not respond"_s))};
    // A failed report is a sentence of its own in the state and not one of the issues of the
    // check, so both appear in this scene.
    state.closing.reportFailure = text(u"Der Tagesbericht ließ sich nicht sichern. Kein Platz mehr."_s,
                                       u"The day report could not be saved. No space left."_s)
                                      .current();
    return page(state);
}

// --- report and drives -------------------------------------------------------------------------------------

DayCloseState written() {
    // The state after the report was saved, shared by wrapUp() and ejecting(). It is returned by
    // value, so each of them can change its own.
    DayCloseState state = day(Step::wrapUp);
    const QString name = u"DT04_2026-12-31_Tagesbericht.pdf"_s;
    // The first two reports name the drive that they are on. The third lies in the home folder and
    // therefore has no drive name.
    state.closing.reports = {{u"/media/set/SHOOT_A/"_s + name, u"SHOOT_A"_s},
                             {u"/media/set/SHOOT_B/"_s + name, u"SHOOT_B"_s},
                             {u"/home/set/"_s + name}};
    state.hasReport = true;
    // The drives are still connected at this step, so the verdict must not take them as ejected.
    judge(state, false);
    return state;
}

QWidget* wrapUp() {
    return page(written());
}

QWidget* ejecting() {
    DayCloseState state = written();
    state.closing.withoutReport = {u"SHUTTLE"_s};
    state.closing.isEjecting = true;
    state.handoverLog = text(u"Fertig: Schnitt_DT04 · 114 Clips · 110 Proxys · 4 Proxys fehlen noch"_s,
                             u"Done: Edit_DT04 · 114 clips · 110 proxies · 4 proxies still missing"_s)
                            .current();
    state.mailLog =
        text(u"Es ließ sich kein Mailprogramm öffnen."_s, u"No mail program could be opened."_s).current();
    // written() has already judged the day with all copies in place. Once A004 loses its last copy
    // that verdict is out of date, so judge() has to run again.
    state.cards[1].copies.removeLast();
    judge(state, false);
    return page(state);
}

// --- the last sentence -------------------------------------------------------------------------------------

QWidget* ended(const std::function<void(DayCloseState&)>& change = nullptr) {
    // Frame for the scenes of the last step: the day, both drives ejected, the report sent, then
    // the change of the scene, and the verdict last. The change has to come before judge(), or the
    // verdict would not know of it.
    DayCloseState state = day(Step::done);
    state.closing.ejected = {{.drive = u"SHOOT_A"_s}, {.drive = u"SHOOT_B"_s}};
    state.mailLog = text("Tagesbericht verschickt.", "Day report sent.").current();
    // The default is an empty function, and calling that would throw, hence the question. Without
    // a change the day ends well.
    if (change) change(state);
    // A single failure is enough for the drives not to count as out: refused() sets one on
    // SHOOT_B, so this yields false although SHOOT_A was ejected.
    judge(state, std::ranges::none_of(state.closing.ejected,
                                      [](const auto& drive) { return drive.failure.has_value(); }));
    return page(state);
}

QWidget* refused() {
    return ended([](DayCloseState& state) {
        state.closing.ejected[1].failure =
            text(
                u"Vasterline liest noch darauf (Prüfung oder Proxys). In einer Minute noch einmal auswerfen."_s,
                u"Vasterline is still reading it (check or proxies). Eject again in a minute."_s)
                .current();
    });
}

QWidget* toBeAcknowledged() {
    return ended([](DayCloseState& state) {
        // Index 2 is B003. Its copies and its check stay complete, so this warning is the only
        // difference from a day that ends well.
        state.cards[2].issues = {Issue(Severity::warning, "clip-gap", {}, std::nullopt, true)};
    });
}

QWidget* missing() {
    return ended([](DayCloseState& state) {
        // Two gaps of different kinds: A004 has one copy fewer than it had, and the new card A007
        // has none at all.
        state.cards[1].copies.removeLast();
        state.cards << SampleCards::done(u"A007"_s);
        // last() is A007 only because the card was appended just before. In the other order A007
        // would keep its copies and T004 would lose them.
        state.cards.last().copies.clear();
    });
}

QWidget* checkAgain() {
    // A007 is fully copied but joins after day() has filled the check. judge() asks for it in
    // toCheck and there is no result for it, so the day needs another check.
    return ended([](DayCloseState& state) { state.cards << SampleCards::done(u"A007"_s); });
}

QWidget* forgotten() {
    // Does not go through ended(), because that has no way to hand over missing cards. Nothing is
    // listed as ejected here, so judge() is told directly that the drives are out.
    DayCloseState state = day(Step::done);
    judge(state, true,
          {text("A-Cam: 2 von 3 Karten gesichert, 1 fehlt.", "A-Cam: 2 of 3 cards backed up, 1 missing.")
               .current()});
    return page(state);
}

// Name, function that builds the widget, and the widths if the scene sets its own. The number in
// the name follows the step: 1 check, 2 report, 3 wrap-up, 4 done. ended() needs the lambda
// because a default argument is lost when a function is passed on as a pointer.
const Scene scenes[] = {{u"dayclose-1-before"_s, before, {770, 1400}},
                        {u"dayclose-1-nothing"_s, nothingCopied},
                        {u"dayclose-1-checking"_s, checking},
                        {u"dayclose-1-stopped"_s, stopped},
                        {u"dayclose-2-passed"_s, passed},
                        {u"dayclose-2-away"_s, driveAway},
                        {u"dayclose-2-damaged"_s, damaged, {770, 1400}},
                        {u"dayclose-3-report"_s, wrapUp, {770, 1400}},
                        {u"dayclose-3-ejecting"_s, ejecting},
                        {u"dayclose-4-safe"_s, [] { return ended(); }, {770, 1400}},
                        {u"dayclose-4-refused"_s, refused},
                        {u"dayclose-4-notice"_s, toBeAcknowledged},
                        {u"dayclose-4-missing"_s, missing},
                        {u"dayclose-4-again"_s, checkAgain},
                        {u"dayclose-4-forgotten"_s, forgotten}};

}  // namespace
