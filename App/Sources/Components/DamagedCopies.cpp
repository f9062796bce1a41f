#include "Components/DamagedCopies.h"

#include "Design/Fmt.h"

QString damagedCopiesHelp() {
    return ui(
        u"Ist die Karte noch nicht formatiert, bitte noch einmal einstecken und kopieren: Beschädigte Dateien werden dabei ersetzt. Sonst unter „Platten prüfen“ eine weitere Kopie von der heilen Platte machen."_s,
        u"If the card is not formatted yet, insert it again and copy it: damaged files are replaced. Otherwise make another copy from the good drive under “Check drives”."_s);
}
