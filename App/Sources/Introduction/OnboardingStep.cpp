/*
 * Supplies the content of the introduction as one ordered list, each entry pairing a page of the
 * sidebar with a symbol, a title and a text. The position in the list is the step number that
 * OnboardingCard works with: its display() clamps the wanted step to the list, takes symbol, title
 * and text from that entry and leaves the section aside. StepDots uses only the length, to size
 * itself. Nothing here keeps state, so the list can be asked for again at any time.
 */
#include "Introduction/OnboardingStep.h"

#include "Design/Fmt.h"

// Builds the whole list anew on each call, and ui() then picks the German or the English wording
// of each title and text. Number and order of the entries do not depend on the language, so a step
// number stays valid when the language changes between two calls. Callers rely on at least one
// entry: OnboardingCard::display() clamps to the range from 0 to size - 1, which would be empty
// without one. A caller that reads several fields should keep the returned list, as display()
// does, instead of building it again for each field.
QList<OnboardingStep> onboardingSteps() {
    // The first and the last entry have a fixed role, because the card shows the language switch
    // and Skip at step 0 and Let's go or Create project at the last. The title numbers are typed
    // by hand in both languages and match the index only because the welcome is step 0: “4.” is at
    // index 4, “Done” at 11. A new entry after “3.” moves “4.” to index 5, so it and the later
    // numbers must change in both languages, while the dots widen to 13 * 10 - 4 = 126 pixels by
    // themselves.
    return {
        {SidebarItem::today, Symbol::hello, ui(u"Willkommen bei Vasterline"_s, u"Welcome to Vasterline"_s),
         ui(u"Vasterline sichert jede Speicherkarte doppelt, prüft jede Datei und sagt dir, wann du "
            "die Karte formatieren darfst. Diese Einführung dauert zwei Minuten. Du findest sie "
            "jederzeit wieder im Menü Hilfe."_s,
            u"Vasterline backs up every card twice, checks every file and tells you when the card may "
            "be formatted. This introduction takes two minutes. You can open it again any time from "
            "the Help menu."_s)},
        {SidebarItem::projects, Symbol::folder,
         ui(u"1. Ein Projekt pro Dreh"_s, u"1. One project per shoot"_s),
         ui(u"Leg hier ein Projekt an: Name, Kameras und Ordnerstruktur auf den Platten. Mit „Als "
            "Vorlage sichern“ startet das nächste Projekt in Sekunden mit denselben Einstellungen."_s,
            u"Create a project here: name, cameras and folder structure on the drives. With “Save as "
            "template” the next project starts in seconds with the same settings."_s)},
        {SidebarItem::today,
         {Symbol::drive, Symbol::Badge::plus},
         ui(u"2. Zwei Zielplatten anstecken"_s, u"2. Connect two destination drives"_s),
         ui(u"Steck zwei externe Platten an. Vasterline nimmt sie als die zwei Sicherungen und zeigt "
            "sie oben unter „Ziele“. Eine leere exFAT-Platte bis 2 TB braucht einmal „Als Ziel "
            "nehmen“, damit nie eine leere Karte zur Sicherung wird."_s,
            u"Connect two external drives. Vasterline takes them as the two backups and shows them "
            "under “Destinations”. An empty exFAT drive up to 2 TB needs one click on “Use as "
            "destination”, so an empty card never becomes a backup."_s)},
        {SidebarItem::today, Symbol::card, ui(u"3. Karte einstecken"_s, u"3. Insert a card"_s),
         ui(u"Vasterline erkennt Kamera und Rolle, hängt die Karte schreibgeschützt ein und zeigt sie "
            "hier. Mit Automatik (Blitz oben rechts) startet die Kopie nach dem Countdown, sonst mit "
            "„Jetzt starten“ oder „Alle starten“. Eine laufende Kopie wird nie unterbrochen."_s,
            u"Vasterline recognises camera and roll, mounts the card read-only and shows it here. "
            "With automation (bolt at the top right) the copy starts after the countdown, otherwise "
            "with “Start now” or “Start all”. A running copy is never interrupted."_s)},
        {SidebarItem::today, Symbol::safe,
         ui(u"4. Erst bei Grün formatieren"_s, u"4. Format only when green"_s),
         ui(u"Grau wartet, Blau kopiert, Hellblau prüft, Gelb ist ein Hinweis, Rot ein Fehler. Grün "
            "heißt: zwei geprüfte Kopien auf zwei Platten, die Karte zweimal gelesen, alle Hinweise "
            "bestätigt. Erst dann die Karte in der Kamera formatieren."_s,
            u"Grey waits, blue copies, light blue verifies, yellow is a notice, red an error. Green "
            "means: two verified copies on two drives, the card read twice, all notices "
            "acknowledged. Only then format the card in the camera."_s)},
        {SidebarItem::history, Symbol::history, ui(u"5. Verlauf"_s, u"5. History"_s),
         ui(u"Jede Karte mit Kartenbericht (PDF), Clip-Notizen und Prüfsummen. Hier findest du jede "
            "Sicherung wieder, auch Wochen später."_s,
            u"Every card with its card report (PDF), clip notes and checksums. Find every backup here "
            "again, also weeks later."_s)},
        {SidebarItem::media, Symbol::film, ui(u"6. Medien"_s, u"6. Media"_s),
         ui(u"Clips von Karten und Platten ansehen. Vasterline liest dabei nur und schreibt nichts "
            "auf die Karte."_s,
            u"Look at clips on cards and drives. Vasterline only reads and never writes to the card."_s)},
        {SidebarItem::drives,
         {Symbol::drive, Symbol::Badge::check},
         ui(u"7. Platten prüfen"_s, u"7. Check drives"_s),
         ui(u"Liest die Sicherungen noch einmal gegen die gespeicherten Prüfsummen, ohne dass die "
            "Karten stecken müssen. Am besten einmal im Monat. Hier gibt es auch den "
            "Kartenleser-Test, die dritte Kopie (z. B. NAS) und das Langzeitarchiv."_s,
            u"Reads the backups again against the saved checksums, without the cards. Best once a "
            "month. Here you also find the card reader test, the third copy (e.g. NAS) and the "
            "long-term archive."_s)},
        {SidebarItem::dayClose, Symbol::dayClose, ui(u"8. Tagesabschluss"_s, u"8. Day close"_s),
         ui(u"Am Ende des Drehtags: prüft alle Karten des Tages auf allen Platten, gleicht Ton und "
            "Bild ab, verschickt den Tagesbericht, erstellt die Schnittübergabe für Avid, Premiere "
            "und Resolve und wirft die Platten sicher aus."_s,
            u"At the end of the shooting day: checks all cards of the day on all drives, matches "
            "sound and picture, sends the day report, creates the editing handover for Avid, "
            "Premiere and Resolve and ejects the drives safely."_s)},
        {SidebarItem::today, Symbol::phone,
         ui(u"9. Kopierstand aufs Handy"_s, u"9. Copy status on your phone"_s),
         ui(u"Unter Einstellungen › Handy (Strg+,) zeigt Vasterline einen QR-Code (für unterwegs nach "
            "Klick auf „Handy koppeln“). Mit der Handykamera scannen, fertig: Du siehst den "
            "Kopierstand im WLAN oder mit „Von unterwegs“ überall, ohne Anmeldung am Handy, und "
            "bekommst eine Nachricht, wenn eine Karte formatiert werden darf oder etwas schiefgeht. "
            "iPhone: die Seite danach über Teilen › Zum Home-Bildschirm ablegen, sonst erlaubt Apple "
            "keine Nachrichten."_s,
            u"Under Settings › Phone (Ctrl+,) Vasterline shows a QR code (for “From anywhere” after "
            "clicking “Pair phone”). Scan it with the phone camera and you are done: you see the "
            "copy status on Wi-Fi or, with “From anywhere”, everywhere, without signing in on the "
            "phone, and you get a message when a card is safe to format or something goes wrong. "
            "iPhone: afterwards add the page via Share › Add to Home Screen, otherwise Apple allows "
            "no notifications."_s)},
        {SidebarItem::today, Symbol::settings,
         ui(u"10. Einstellungen und Konto"_s, u"10. Settings and account"_s),
         ui(u"In den Einstellungen (Strg+,) verknüpfst du dein Vasterline-Konto: Berichte landen dann "
            "in Google Drive, und der Tagesbericht geht von deiner eigenen Mail-Adresse raus."_s,
            u"In Settings (Ctrl+,) you link your Vasterline account: reports then go to Google Drive, "
            "and the day report is sent from your own mail address."_s)},
        {SidebarItem::today, Symbol::finish, ui(u"Fertig"_s, u"Done"_s),
         ui(u"Das war's. Leg ein Projekt an, steck zwei Platten und eine Karte ein, Vasterline "
            "erledigt den Rest."_s,
            u"That's it. Create a project, connect two drives and insert a card; Vasterline does the "
            "rest."_s)},
    };
}
