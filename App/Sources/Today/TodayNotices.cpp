#include "Today/TodayNotices.h"

#include "Design/Fmt.h"
#include "Support/Paths.h"

namespace {

void add(QList<Notice>& notices, const QString& text, Symbol symbol, DS::Color color) {
    notices.append(
        {.id = int(notices.size()), .text = text, .symbol = symbol, .color = color, .font = DS::body});
}

}  // namespace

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

Notice TodayNotices::battery(const std::optional<QString>& warning) {
    if (!warning) return {};
    return {.text = *warning, .symbol = Symbol::battery, .color = DS::warn, .font = DS::body};
}

QList<Notice> TodayNotices::damagedFiles(const QStringList& setAside, const QList<Issue>& notSaved) {
    QList<Notice> notices;
    QStringList names;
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

ResultBanner resultBanner(const CardState& card, const std::optional<CardRecord>& record,
                          const CardVisualState& recordState) {
    const bool isBackedUp = record && record->status != CardStatus::failed && !record->copies.isEmpty();
    CardState now = card;
    if (now.result && record) now.result->record = *record;
    const CardVisualState state = isBackedUp ? recordState : CardVisualState::of(now);
    const QString roll = card.roll();
    const auto reason = record ? record->notSafeReason() : std::nullopt;
    const QString notSafe = ui(u"%1 nicht formatieren"_s, u"Do not format %1"_s, roll);
    switch (state.kind) {
        case CardVisualState::safe:
        case CardVisualState::locked: {
            const qsizetype copies = record ? record->copies.size() : 0;
            return {state, ui(u"%1 darf formatiert werden"_s, u"%1 is safe to format"_s, roll),
                    ui(u"%1 von %1 Kopien geprüft · Prüfliste geschrieben"_s,
                       u"%1 of %1 copies verified · checksum list written"_s, copies)};
        }
        case CardVisualState::warning:
            return {state, ui(u"%1 ist gesichert"_s, u"%1 is backed up"_s, roll),
                    reason ? reason->current() : ui(u"Hinweise ansehen"_s, u"see notices"_s)};
        case CardVisualState::copiesMissing:
            return {
                state, notSafe,
                ui(u"Eine Kopie liegt nicht mehr auf der Platte."_s, u"A copy is no longer on its drive."_s)};
        default:
            return {state, notSafe,
                    reason         ? reason->current()
                    : card.message ? card.message->current()
                                   : ui(u"Fehler"_s, u"Error"_s)};
    }
}
