/*
 * Collects the messages that a card's row shows: why it waits, what is known of earlier copies,
 * and what goes wrong. cardNotices asks a series of independent conditions, so several notices can
 * appear together, in the order of the code. The helpers return an empty optional when their
 * notice does not apply. existingCopies separately builds the content for copies found on the
 * drives, which ExistingCopiesWarning displays.
 */
#include "CardRows/CardNotices.h"

#include "Components/CardVisualState.h"
#include "Components/KnownBackupNote.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

namespace {

// One id names one kind of notice. history and launch each serve several texts, but the branches
// that use them exclude each other, so no id occurs twice in a list.
enum Id { reading, stall, message, writable, history, launch, single, unknown, search };

// A queued card is still in the waiting stage, but its start is already settled, so hints about
// starting must not appear for it.
bool waitsForStart(const CardState& card) {
    return card.stage == PipelineStage::waiting && !card.queued;
}

// It never starts by itself, and only the user knows what it is.
bool isUnknown(const CardState& card) {
    // The test for prepared has to come first, because the plan is read through it. A card with a
    // previous copy is known and drops out here.
    if (!card.prepared || !waitsForStart(card) || card.prepared->plan.previous) return false;
    const CardPlan& plan = card.prepared->plan;
    // A recognised camera is not enough: without autoStart and without an existing roll the card
    // still counts as unknown.
    return plan.unknownCamera || (!plan.autoStart && !plan.existingRoll);
}

std::optional<Notice> ofStall(const CardState& card, Date now) {
    // The notice needs more than this: at exactly 60 seconds without progress there is none, at 61
    // there is.
    constexpr double patience = 60;  // seconds
    // This relies on the order of the stages, with the reading ones lying between copying and
    // secondRead. A card without any progress time yet is not reported as stalled.
    const bool reads = card.stage >= PipelineStage::copying && card.stage <= PipelineStage::secondRead;
    if (!reads || !card.progressAt || secondsSince1970(now) - secondsSince1970(*card.progressAt) <= patience)
        return std::nullopt;
    return Notice{
        .id = stall,
        .text = ui(
            u"Seit über einer Minute kommen keine Daten. Hängt die Karte, der Kartenleser oder eine Platte? Karte abziehen bricht sicher ab, die Kopie lässt sich danach fortsetzen."_s,
            u"No data for over a minute. Is the card, the reader or a drive hanging? Pulling the card stops safely; the copy can be resumed afterwards."_s),
        .symbol = Symbol::warning,
        .color = DS::warn};
}

Notice ofKnownBackup(const CardState& card, const QStringList& lines) {
    Notice notice{.id = history, .text = lines.join(u'\n')};
    // The info level sets no colour, so the notice keeps its default one.
    switch (KnownBackupNote::level(card)) {
        case KnownBackupNote::Level::ok:
            notice.symbol = Symbol::safe;
            notice.color = DS::safe;
            break;
        case KnownBackupNote::Level::warn:
            notice.symbol = Symbol::warning;
            notice.color = DS::warn;
            break;
        case KnownBackupNote::Level::info:
            notice.symbol = Symbol::drive;
            break;
    }
    return notice;
}

// What is known of earlier copies of the card.
std::optional<Notice> ofHistory(const CardState& card) {
    // Lines about a known backup take precedence and are not tied to the waiting stage. The texts
    // below are, since they tell what a start would do.
    if (const auto lines = KnownBackupNote::lines(card)) return ofKnownBackup(card, *lines);
    if (!card.prepared || !waitsForStart(card)) return std::nullopt;
    const CardPlan& plan = card.prepared->plan;
    // Resuming is tested before the previous copy, so a card to which both apply shows only that
    // it goes on.
    if (plan.resumed)
        return Notice{.id = history, .text = plan.resumed->text().current(), .symbol = Symbol::resume};
    if (!plan.previous || card.allowDuplicate) return std::nullopt;
    const QString roll = plan.previous->roll;
    // The count chooses the sentence. With 5 new files it says that only those are copied and the
    // rest is checked; with 0 it says that the card is compared with its copies.
    const qint64 count = card.prepared->newFiles;
    return Notice{
        .id = history,
        .text =
            count > 0
                ? ui(u"Bekannte Karte (%1): %2 neue Dateien seit der letzten Kopie. Nur sie werden kopiert, der Rest wird nachgeprüft."_s,
                     u"Known card (%1): %2 new files since the last copy. Only those are copied, the rest is checked again."_s,
                     roll, count)
                : ui(u"Bekannte Karte (%1): keine neuen Dateinamen. Sie wird beim Start mit den Kopien verglichen."_s,
                     u"Known card (%1): no new file names. It is compared with the copies when you start."_s,
                     roll),
        .symbol = {Symbol::folder, Symbol::Badge::plus}};
}

}  // namespace

// A detected card whose scan already holds files is not being read: it is being planned again, and
// its old contents can stay on screen.
bool isBeingRead(const CardState& card) {
    return card.stage == PipelineStage::detected && (!card.prepared || card.prepared->scan.files.isEmpty());
}

QList<Notice> cardNotices(const CardState& card, Date now, bool isAutomationOn) {
    QList<Notice> notices;
    if (isBeingRead(card))
        notices << Notice{.id = reading,
                          .text = ui(u"Karte wird gelesen …"_s, u"Reading card …"_s),
                          .isWorking = true,
                          .font = DS::body};
    if (const auto notice = ofStall(card, now)) notices << *notice;
    // Once there is a result, the message is dropped, and so is the hint about the writable mount
    // below.
    if (card.message && !card.result)
        notices << Notice{
            .id = message,
            .text = card.message->current(),
            .color = situationOf(card) == CardSituation::blocked ? DS::error : DS::textSecondary,
            .font = DS::body};
    if (card.mountedWritable && !card.result)
        notices << Notice{
            .id = writable,
            .text = ui(
                u"Karte ist beschreibbar eingehängt (schreibgeschützt ging nicht). Kopieren ist sicher, Vasterline schreibt nie auf Karten."_s,
                u"Card is mounted writable (read-only failed). Copying is safe, Vasterline never writes to cards."_s),
            .symbol = Symbol::info,
            .color = DS::warn};
    if (const auto notice = ofHistory(card)) notices << *notice;
    // Both branches say that the card starts only on click, so one is enough, and having been
    // inserted at launch wins. The branch for switched-off automation also leaves out unknown
    // cards, which get their own notice with the same advice to start them.
    if (card.foundAtLaunch && waitsForStart(card) && !card.knownBackup())
        notices << Notice{
            .id = launch,
            .text = ui(
                u"Diese Karte war schon eingesteckt, als Vasterline startete. Sie startet nur auf Klick."_s,
                u"This card was inserted before Vasterline started. It only starts on click."_s),
            .symbol = Symbol::info,
            .color = DS::warn};
    else if (!isAutomationOn && waitsForStart(card) && !card.knownBackup() && !card.hasCopies() &&
             !isUnknown(card))
        notices << Notice{.id = launch,
                          .text = ui(u"Die Automatik ist aus. Die Karte startet nur auf Klick."_s,
                                     u"Automation is off. The card only starts on click."_s),
                          .symbol = Symbol::automationOff};
    // The prepared test stands before the access to destinations and guards it. No destination at
    // all gives no notice here, and during a countdown the hint is held back.
    if (waitsForStart(card) && !card.countdown && !card.knownBackup() && !card.hasCopies() && card.prepared &&
        card.prepared->destinations.size() == 1)
        notices << Notice{
            .id = single,
            .text = ui(u"Nur „%1“ ist als Ziel angeschlossen. Die Karte braucht zwei Platten."_s,
                       u"Only “%1” is connected as a destination. The card needs two drives."_s,
                       card.prepared->destinations.first().destination.name),
            .symbol = Symbol::warning,
            .color = DS::warn};
    if (isUnknown(card))
        notices << Notice{.id = unknown,
                          .text = ui(u"Unbekannte Karte: Kamera und Rolle prüfen, dann starten."_s,
                                     u"Unknown card: check camera and roll, then start."_s),
                          .symbol = Symbol::unknown,
                          .color = DS::warn,
                          .font = DS::body};
    // This asks whether a check is running, not how far it is, so progress 0 shows as 0 %. The
    // cast cuts off decimals: 0.456 becomes 45 %.
    if (card.checkingExisting)
        notices << Notice{
            .id = search,
            .text = ui(u"Prüfe per Prüfsumme, ob die Karte schon auf den Platten liegt … %1 %"_s,
                       u"Checking by checksum whether the card is already on the drives … %1 %"_s,
                       int(*card.checkingExisting * 100)),
            .isWorking = true};
    return notices;
}

std::optional<ExistingCopiesContent> existingCopies(const CardState& card) {
    // hasCopies must hold before the next two lines, which dereference the search result and its
    // best match without a test. Unlike the hints about starting, this also applies to a queued
    // card.
    if (card.stage != PipelineStage::waiting || !card.hasCopies()) return std::nullopt;
    const ExistingCopies::Result& found = *card.existing;
    const ExistingCopies::Match best = *found.best();
    ExistingCopiesContent content;
    // The card was read, but of the copies only their lists and sizes.
    content.headline = {
        .text =
            found.isBackedUp()
                ? ui(u"Diese Karte liegt schon vollständig auf den Platten (Prüfsummen stimmen). Sie wird nicht noch einmal kopiert. Ob die Kopien noch heil sind, zeigt erst „Trotzdem kopieren“."_s,
                     u"This card is already fully on the drives (checksums match). It is not copied again. Only “Copy anyway” shows whether the copies are still whole."_s)
                : ui(u"Teile dieser Karte liegen schon auf „%1“: %2 von %3 Dateien mit gleicher Prüfsumme."_s,
                     u"Parts of this card are already on “%1”: %2 of %3 files with the same checksum."_s,
                     best.driveName, best.matched, best.total),
        .symbol = Symbol::copies,
        .color = DS::warn};

    constexpr qsizetype most = 4;
    // The sort works on a copy, because the search result belongs to the card and is constant
    // here.
    QList<ExistingCopies::Match> matches = found.matches;
    // The stable sort keeps equal matches in the order they were found. Matched counts of 10, 30,
    // 20, 30 and 5 become 30, 30, 20, 10, and the 5 is cut off.
    std::stable_sort(matches.begin(), matches.end(),
                     [](const auto& a, const auto& b) { return a.matched > b.matched; });
    // first() must not be asked for more than the list holds, hence the minimum. The single arg
    // call replaces its placeholders in one pass, so a folder name that contains "%3" is not
    // filled in by mistake.
    for (const ExistingCopies::Match& match : matches.first(std::min(most, matches.size())))
        content.folders << u"%1: %2 · %3/%4"_s.arg(match.driveName, Fmt::path(match.rollFolder, 70),
                                                   QString::number(match.matched),
                                                   QString::number(match.total));
    return content;
}

ExistingCopiesWarning::ExistingCopiesWarning()
    : Card({.fill = DS::warn.faded(0.08), .line = DS::warn.faded(0), .radius = 8}),
      headline(new NoticeLine),
      folders(new Label(DS::dataSmall, DS::textSecondary, Label::Fit::wrapped)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(8, 8, 8, 8);
    column->setSpacing(4);
    column->addWidget(headline);
    column->addWidget(folders);
}

void ExistingCopiesWarning::display(const ExistingCopiesContent& content) {
    headline->display(content.headline);
    // The folders share one label, one line each, so their number can change without adding or
    // removing widgets.
    folders->display(content.folders.join(u'\n'));
}
