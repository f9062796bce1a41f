/*
 * Reduces the situation of a card to one of a few kinds, and gives each kind its word, symbol and
 * colour. of() makes the choice; word(), symbol() and color() look at nothing but the result, so
 * views that show the same state agree. The seconds and the fraction matter to word() alone, for
 * the countdown and the copy. The overloads of of() for a CardState and a CardRecord are in
 * CardVisualStateRules.cpp.
 */
#include "Components/CardVisualState.h"

#include <cmath>

#include "Design/Fmt.h"

CardVisualState CardVisualState::of(const CardStanding& card) {
    switch (card.situation) {
        case CardSituation::countdown:
            return {.kind = countdown, .seconds = int(card.countdown.value_or(0))};
        case CardSituation::copying:
            return {.kind = copying, .fraction = card.copied};
        // Seconds and fraction stay at 0 here and in the cases below, so two states of the same
        // kind compare equal and a view can tell that nothing has changed.
        case CardSituation::checking:
        case CardSituation::testing:
        case CardSituation::reporting:
            return {verifying};
        case CardSituation::reading:
        case CardSituation::searching:
        case CardSituation::found:
        case CardSituation::waiting:
        case CardSituation::queued:
            return {ready};
        // Known is kept apart from safe: isSafe() is false for it, and its word does not allow
        // formatting.
        case CardSituation::known:
        case CardSituation::replaced:
            return {known};
        case CardSituation::safe:
        case CardSituation::confirmed:
            return {safe};
        case CardSituation::locked:
            return {locked};
        case CardSituation::copyMissing:
            return {copiesMissing};
        case CardSituation::notices:
            return {warning};
        // Whatever leaves doubt about the backup ends here, with the word that forbids formatting.
        // A new situation that is not clearly harmless belongs in this group.
        case CardSituation::doubtful:
        case CardSituation::blocked:
        case CardSituation::incomplete:
        case CardSituation::holdsMore:
        case CardSituation::unread:
        case CardSituation::leftOut:
        case CardSituation::removed:
            return {error};
    }
    // Reached only by a value outside the enum, which is then shown as ready.
    return {};
}

QString CardVisualState::word() const {
    switch (kind) {
        case countdown:
            return ui(u"Startet in %1 s"_s, u"Starts in %1 s"_s, seconds);
        case copying: {
            // The conversion of NaN or infinity to int is undefined, so those become 0. The rest
            // is cut, not rounded: 0.999 gives 99, and 100 appears only when the copy is complete.
            const int percent = std::isfinite(fraction) ? int(std::clamp(fraction, 0.0, 1.0) * 100) : 0;
            return ui(u"Kopiert %1 %"_s, u"Copying %1 %"_s, percent);
        }
        case verifying:
            return ui(u"Prüft"_s, u"Verifying"_s);
        case ready:
            return ui(u"Wartet"_s, u"Waiting"_s);
        case warning:
            return ui(u"Gesichert mit Hinweisen"_s, u"Backed up with notices"_s);
        case error:
            return ui(u"Nicht formatieren"_s, u"Do not format"_s);
        case safe:
            return ui(u"Darf formatiert werden"_s, u"Safe to format"_s);
        case locked:
            return ui(u"Gesperrt und sicher"_s, u"Locked and safe"_s);
        case known:
            return ui(u"Schon gesichert"_s, u"Already backed up"_s);
        case copiesMissing:
            return ui(u"Kopie fehlt, nicht formatieren"_s, u"Copy missing, do not format"_s);
    }
    return {};
}

Symbol CardVisualState::symbol() const {
    switch (kind) {
        case countdown:
            return Symbol::countdown;
        case copying:
            return Symbol::copying;
        case verifying:
            return Symbol::checking;
        case ready:
            return Symbol::waiting;
        case warning:
            return Symbol::warning;
        case error:
            return Symbol::error;
        case safe:
            return Symbol::safe;
        case locked:
            return Symbol::locked;
        case known:
            return Symbol::drive;
        case copiesMissing:
            // The same drive as for a known card, with a cross to tell that a copy is missing.
            return {Symbol::drive, Symbol::Badge::cross};
    }
    return {};
}

DS::Color CardVisualState::color() const {
    switch (kind) {
        case countdown:
            return DS::accent;
        case copying:
            return DS::copy;
        case verifying:
            return DS::verify;
        case ready:
        // A known card gets the quiet colour of a waiting one, not the colour of safe.
        case known:
            return DS::idle;
        case warning:
        // Drawn as a warning although the word forbids formatting, so the colour alone does not
        // tell whether a card may be formatted.
        case copiesMissing:
            return DS::warn;
        case error:
            return DS::error;
        // The same two kinds for which isSafe() is true. Keep both in step.
        case safe:
        case locked:
            return DS::safe;
    }
    return DS::idle;
}
