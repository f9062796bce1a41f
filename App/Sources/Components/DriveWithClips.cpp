/*
 * Asks before a drive with uncopied clips becomes a destination. Only the confirming button runs
 * the callback; cancelling just closes the sheet.
 */
#include "Components/DriveWithClips.h"

#include "Design/Sheet.h"

void askForDriveWithClips(const QString& drive, QWidget* window, const std::function<void()>& use) {
    Sheet* sheet = Sheet::alert(
        ui(u"„%1“ trotzdem als Ziel nehmen?"_s, u"Use “%1” as a destination anyway?"_s, drive),
        ui(u"Darauf liegen Clips, die nicht kopiert sind. Gehört die Platte zu einer Kamera, gehen beim Formatieren dort auch die Sicherungen verloren."_s,
           u"It holds clips that are not copied. If the drive belongs to a camera, formatting it there erases the backups too."_s),
        window);
    sheet->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [sheet] { sheet->reject(); });
    // The callback is captured by value, because the button may be pressed after this function has
    // returned. The sheet closes before it runs.
    sheet->addButton(ui(u"Als Ziel nehmen"_s, u"Use as destination"_s), Button::Kind::plain, [sheet, use] {
        sheet->accept();
        use();
    });
    sheet->open();
}
