/*
 * Words for the user about a copy that does not count, and advice on how to get a good one again.
 */
#include "Components/DamagedCopies.h"

#include "Design/Fmt.h"

QString copyProblem(CopyState copy) {
    switch (copy) {
        // Leaves the switch for the empty text at the end, by which callers can tell that there is
        // nothing to report.
        case CopyState::proved:
            break;
        case CopyState::damaged:
            return ui(u"beschädigte Dateien gefunden"_s, u"damaged files were found"_s);
        case CopyState::gone:
            return ui(u"Dateien fehlen auf der Platte"_s, u"files are missing on the drive"_s);
    }
    return {};
}

QString damagedCopiesHelp() {
    return ui(
        u"Ist die Karte noch nicht formatiert, bitte noch einmal einstecken und kopieren: Beschädigte Dateien werden dabei ersetzt. Sonst unter „Platten prüfen“ eine weitere Kopie von der heilen Platte machen."_s,
        u"If the card is not formatted yet, insert it again and copy it: damaged files are replaced. Otherwise make another copy from the good drive under “Check drives”."_s);
}
