/*
 * Decides which buttons a card's row offers, from its stage and from what is known about earlier
 * copies. cardButtons chooses by stage, and a waiting card goes on to ofWaitingCard and, with a
 * known backup, to ofKnownCard. The results are plain values that carry a command id and do not
 * run anything themselves. CardActionButton is the widget that shows one such value.
 */
#include "CardRows/CardCommands.h"

#include "Design/Fmt.h"

namespace {

CardButton leaveOut() {
    return {.id = CardCommand::leaveOut, .text = ui(u"Nicht kopieren"_s, u"Don't copy"_s)};
}

// Hide is leaveOut with another text, so both send the same command. The copy button stays visible
// but is disabled while card.backup is empty.
QList<CardButton> ofKnownCard(const CardState& card) {
    CardButton hide = leaveOut(), copy = copyAnywayButton();
    hide.text = ui(u"Ausblenden"_s, u"Hide"_s);
    copy.help = ui(
        u"Kopiert die Karte auf die angeschlossenen Ziele. Fehlende Dateien werden ergänzt. Liegt die Karte dort schon vollständig, kommt die neue Kopie in einen eigenen Ordner. Nichts wird überschrieben."_s,
        u"Copies the card to the connected destinations. Missing files are added. If the card is already complete there, the new copy gets its own folder. Nothing is overwritten."_s);
    copy.isEnabled = card.backup.has_value();
    return {hide, copy};
}

// The order of the tests matters. A queued card gets leaveOut alone, even with a known backup, and
// a known backup takes precedence over copies that were merely found. The prominent start button
// is left for a card to which none of the cases applies.
QList<CardButton> ofWaitingCard(const CardState& card) {
    if (card.queued) return {leaveOut()};
    if (card.knownBackup()) return ofKnownCard(card);
    if (card.hasCopies()) return {leaveOut(), copyAnywayButton()};
    // While the check for copies still runs, the button reads like a start but sends copyAnyway.
    if (card.checkingExisting) {
        CardButton start = copyAnywayButton();
        start.text = ui(u"Ohne Prüfung starten"_s, u"Start without check"_s);
        return {leaveOut(), start};
    }
    return {leaveOut(),
            {.id = CardCommand::start, .text = ui(u"Jetzt starten"_s, u"Start now"_s), .isProminent = true}};
}

}  // namespace

CardButton copyAnywayButton() {
    return {.id = CardCommand::copyAnyway, .text = ui(u"Trotzdem kopieren"_s, u"Copy anyway"_s)};
}

CardButton removeButton() {
    return {.id = CardCommand::remove, .text = ui(u"Entfernen"_s, u"Remove"_s)};
}

QList<CardButton> cardButtons(const CardState& card) {
    switch (card.stage) {
        case PipelineStage::detected:
            return {leaveOut()};
        case PipelineStage::waiting:
            return ofWaitingCard(card);
        case PipelineStage::preflight:
        case PipelineStage::copying:
        case PipelineStage::verifying:
        case PipelineStage::secondRead:
            return {{.id = CardCommand::stop, .text = ui(u"Kopie abbrechen …"_s, u"Cancel copy …"_s)}};
        case PipelineStage::analysing:
            return {
                {.id = CardCommand::skipAnalysis,
                 .text = ui(u"Analyse überspringen"_s, u"Skip analysis"_s),
                 .help = ui(
                     u"Die Karte ist schon gesichert und geprüft. Es fehlen dann nur Standbilder und Abspieltest."_s,
                     u"The card is already backed up and verified. Only stills and playback test will be missing."_s)}};
        case PipelineStage::mhl:
        case PipelineStage::reports:
            return {};
        case PipelineStage::done:
        case PipelineStage::failed:
        case PipelineStage::cancelled:
            return {removeButton()};
    }
    return {};
}

// Prominence is fixed here. display does not read isProminent, so a button whose prominence
// changes has to be built anew.
CardActionButton::CardActionButton(bool isProminent) : Button(isProminent ? Kind::prominent : Kind::plain) {}

void CardActionButton::display(const CardButton& content) {
    Button::display(content.text, Symbol::none, content.help);
    setEnabled(content.isEnabled);
}
