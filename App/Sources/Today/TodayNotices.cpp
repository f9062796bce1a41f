/*
 * Puts what the application has to tell on the Today page into words, each with its symbol and
 * colour. The functions keep no state and get everything as arguments. Where there is nothing to
 * say they return an empty list, a default Notice or an empty string, so callers can pass on the
 * results without a check. The banner for a finished card is made here as well and decides whether
 * the card is called safe to format.
 */
#include "Today/TodayNotices.h"

#include "Design/Fmt.h"
#include "Support/Paths.h"

namespace {

// The id is the notice's position, taken before it is appended: 0, 1, 2. It is unique within one
// list only, and if the first notice goes, the next one takes over its 0.
void add(QList<Notice>& notices, const QString& text, Symbol symbol, DS::Color color) {
    notices.append(
        {.id = int(notices.size()), .text = text, .symbol = symbol, .color = color, .font = DS::body});
}

}  // namespace

// The order is fixed: reminders, the idle check, interrupted copies. Two reminders and a running
// check give the ids 0, 1 and 2; zero interrupted copies add nothing.
QList<Notice> TodayNotices::work(const QList<LText>& reminders, const std::optional<QString>& idleCheck,
                                 qsizetype interruptedCopies) {
    QList<Notice> notices;
    for (const LText& reminder : reminders) add(notices, reminder.current(), Symbol::reminder, DS::warn);
    if (idleCheck)
        add(notices,
            ui(u"„%1“ wird im Leerlauf nachgeprüft …"_s, u"Re-checking “%1” while idle …"_s, *idleCheck),
            Symbol::checking, DS::textSecondary);
    if (interruptedCopies > 0)
        add(notices,
            ui(u"%1 unterbrochene Kopie(n). Karte und Zielplatten wieder anschließen, die Kopie setzt dort fort, wo sie stand."_s,
               u"%1 interrupted copy(ies). Reconnect card and drives; the copy resumes where it stopped."_s,
               interruptedCopies),
            Symbol::resume, DS::warn);
    return notices;
}

Notice TodayNotices::openCards(const std::optional<LText>& which) {
    if (!which) return {};
    return {.text = which->current(), .symbol = Symbol::reminder, .color = DS::warn, .font = DS::body};
}

Notice TodayNotices::battery(const std::optional<QString>& warning) {
    if (!warning) return {};
    return {.text = *warning, .symbol = Symbol::battery, .color = DS::warn, .font = DS::body};
}

QList<Notice> TodayNotices::damagedFiles(const QStringList& setAside, const QList<Issue>& notSaved) {
    QList<Notice> notices;
    QStringList names;
    // All files set aside share one notice and are listed by name without their folder. Each
    // failed saving gets its own below, because it brings its own message.
    for (const QString& path : setAside) names += Paths::name(path);
    if (!names.isEmpty())
        add(notices,
            ui(u"Eine Datei mit Verlauf oder Projekten war beschädigt und wurde zur Sicherheit beiseitegelegt: %1. Bitte melden, bevor Karten formatiert werden."_s,
               u"A history or project file was damaged and was set aside: %1. Please report this before formatting cards."_s,
               names.join(u", "_s)),
            Symbol::damaged, DS::error);
    for (const Issue& issue : notSaved) add(notices, issue.message.current(), Symbol::damaged, DS::error);
    return notices;
}

QString TodayNotices::dataLoss(const std::optional<DataLoss>& loss) {
    if (!loss) return {};
    // If it is not known whether the loss is an unsaved state, it is treated as data that could
    // not be read, which is the graver message.
    if (loss->isUnsaved.value_or(false))
        return ui(
            u"Was Vasterline zuletzt über Karten und Kopien wusste, wurde nicht gespeichert, etwa weil auf diesem Computer kein Platz mehr war. Alles davor ist da. Automatik ist aus, nichts startet von selbst."_s,
            u"What Vasterline last knew about cards and copies was not saved, for example because this computer’s disk was full. Everything before that is there. Automation is off, nothing starts by itself."_s);
    return ui(
        u"Verlauf oder Projekte konnten nicht gelesen werden. Vasterline kennt deshalb gerade keine früheren Karten, Rollen und Zielplatten. Automatik ist aus, nichts startet von selbst."_s,
        u"History or projects could not be read. Vasterline does not know earlier cards, rolls and destinations right now. Automation is off, nothing starts by itself."_s);
}

// The cases go from the best to the worst: safe to format, backed up with notices, and everything
// else. A situation without a branch of its own therefore ends in the warning not to format.
ResultBanner resultBanner(const CardRecord& record, const CardStanding& card) {
    const auto state = CardVisualState::of(card);
    // One copy without an `mhlFile` is enough for the checksum list to count as missing. This
    // changes only the second line of the banner, not the permission to format.
    const bool isListed =
        std::ranges::all_of(record.copies, [](const VerifiedCopy& copy) { return copy.mhlFile.has_value(); });
    if (state.isSafe())
        return {state, ui(u"%1 darf formatiert werden"_s, u"%1 is safe to format"_s, record.roll),
                isListed ? ui(u"%1 von %2 Kopien geprüft · Prüfliste geschrieben"_s,
                              u"%1 of %2 copies verified · checksum list written"_s, record.driveCount(),
                              record.copies.size())
                         : ui(u"%1 von %2 Kopien geprüft · Prüfliste fehlt"_s,
                              u"%1 of %2 copies verified · checksum list missing"_s, record.driveCount(),
                              record.copies.size())};
    // Needed by both remaining cases. If the standing gives no reason, the text points to the
    // notices, so that the second line is not left blank.
    const QString reason = card.reason ? card.reason->current() : ui(u"Hinweise ansehen"_s, u"see notices"_s);
    if (card.situation == CardSituation::notices)
        return {state, ui(u"%1 ist gesichert"_s, u"%1 is backed up"_s, record.roll), reason};
    return {state, ui(u"%1 nicht formatieren"_s, u"Do not format %1"_s, record.roll), reason};
}
