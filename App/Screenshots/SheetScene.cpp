// A sheet and a menu, as they open over the window.
#include <QLineEdit>
#include <QMenu>

#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Scene.h"

namespace {

// The sheet has no parent, so whoever calls the scene's function owns it.
QWidget* sheet() {
    auto* sheet = new Sheet(ui(u"Neues Projekt"_s, u"New project"_s), nullptr);
    // With this attribute off, closing the sheet only hides it. The returned pointer stays valid
    // until its owner deletes it.
    sheet->setAttribute(Qt::WA_DeleteOnClose, false);
    // Each round adds a caption and then its field, so the order of the names is the order on the
    // sheet.
    for (const QString& name : {ui(u"Name"_s, u"Name"_s), ui(u"Produktion"_s, u"Production"_s)}) {
        sheet->content()->addWidget(new Label(name, DS::caption, DS::textSecondary));
        sheet->content()->addWidget(new QLineEdit);
    }
    // The handlers are empty because the buttons are here to be seen, not to create a project.
    sheet->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [] {});
    sheet->addButton(ui(u"Anlegen"_s, u"Create"_s), Button::Kind::prominent, [] {});
    return sheet;
}

QWidget* alert() {
    auto* sheet = Sheet::alert(
        ui(u"Vasterline beim Anmelden starten?"_s, u"Open Vasterline at login?"_s),
        ui(u"Dann erkennt Vasterline Karten auch, wenn du vergessen hast, die App zu öffnen. Du kannst das jederzeit in den Einstellungen ändern."_s,
           u"Then Vasterline recognises cards even if you forgot to open the app. You can change this any time in Settings."_s),
        nullptr);
    sheet->setAttribute(Qt::WA_DeleteOnClose, false);
    sheet->addButton(ui(u"Nein"_s, u"No"_s), Button::Kind::plain, [] {});
    sheet->addButton(ui(u"Ja, beim Anmelden starten"_s, u"Yes, open at login"_s), Button::Kind::prominent,
                     [] {});
    return sheet;
}

// Has one entry of each look: checked, plain, with icon and shortcut, disabled, and with a
// submenu.
QWidget* menu() {
    auto* menu = new QMenu;
    QAction* active = menu->addAction(u"Northern Light"_s);
    // A check mark is shown only on an action that is checkable.
    active->setCheckable(true);
    active->setChecked(true);
    menu->addAction(u"Südwind"_s);
    menu->addSeparator();
    menu->addAction(Symbol(Symbol::plus).icon(), ui(u"Neues Projekt …"_s, u"New project …"_s))
        ->setShortcut(Qt::CTRL | Qt::Key_N);
    menu->addAction(ui(u"Projekt bearbeiten …"_s, u"Edit project …"_s))->setEnabled(false);
    // addMenu() returns the submenu, so "2025" lands in it and not in the menu itself.
    menu->addMenu(ui(u"Früher"_s, u"Earlier"_s))->addAction(u"2025"_s);
    return menu;
}

const Scene scenes[] = {
    {u"kit-sheet"_s, sheet, {420}}, {u"kit-alert"_s, alert, {428}}, {u"kit-menu"_s, menu, {300}}};

}  // namespace
