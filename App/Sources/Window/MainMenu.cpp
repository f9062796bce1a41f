/*
 * Builds the menu bar and turns its entries into signals: commanded() with a MenuCommand, or
 * pageChosen() for a page. Only the links of the help menu act directly, by opening their address.
 * Since some shortcuts are plain keys, isTakenBy() tells when such a key belongs to the focused
 * widget instead.
 */
#include "Window/MainMenu.h"

#include <QAbstractScrollArea>
#include <QKeyEvent>

#include "Account/Distribution.h"
#include "Design/Fmt.h"
#include "Design/TextField.h"
#include "Platform/Desktop.h"
#include "Window/HelpLinks.h"

MainMenu::MainMenu(const QList<Page>& pages) {
    QMenu* file = addMenu(ui(u"&Datei"_s, u"&File"_s));
    add(file, ui(u"Karte oder Ordner hinzufügen …"_s, u"Add card or folder …"_s), MenuCommand::addCard,
        {Qt::CTRL | Qt::Key_O});
    file->addSeparator();
    add(file, ui(u"Einstellungen …"_s, u"Settings …"_s), MenuCommand::openSettings,
        {Qt::CTRL | Qt::Key_Comma});
    add(file, ui(u"Beenden"_s, u"Quit"_s), MenuCommand::quit, {Qt::CTRL | Qt::Key_Q})
        ->setShortcutContext(Qt::ApplicationShortcut);  // also from the settings

    QMenu* copy = addMenu(ui(u"&Kopieren"_s, u"&Copy"_s));
    // Gets its title from displayAutomation(), which needs this action to exist and so has to
    // follow.
    automation = add(copy, {}, MenuCommand::toggleAutomation, {Qt::CTRL | Qt::SHIFT | Qt::Key_A});
    displayAutomation(true);
    copy->addSeparator();
    add(copy, ui(u"Starten"_s, u"Start"_s), MenuCommand::start, {Qt::Key_Return, Qt::Key_Enter});
    add(copy, ui(u"Countdown stoppen"_s, u"Stop countdown"_s), MenuCommand::stopCountdowns, {Qt::Key_Escape});
    copy->addSeparator();
    add(copy, ui(u"Letzten Bericht öffnen"_s, u"Open last report"_s), MenuCommand::openLastReport,
        {Qt::CTRL | Qt::Key_R});
    add(copy, ui(u"Im Finder zeigen"_s, u"Show in Finder"_s), MenuCommand::showLastCopies,
        {Qt::CTRL | Qt::SHIFT | Qt::Key_R});
    add(copy, ui(u"Karte auswerfen"_s, u"Eject card"_s), MenuCommand::ejectCard, {Qt::CTRL | Qt::Key_E});

    QMenu* view = addMenu(ui(u"D&arstellung"_s, u"&View"_s));
    for (const Page& page : pages) {
        QAction* action = view->addAction(ui(page.title));
        // The digit follows from the page's item, not its place in the list: item 0 is Ctrl+1 and
        // item 2 is Ctrl+3. Beyond item 8 there is no digit left.
        action->setShortcut(Qt::CTRL | Qt::Key(Qt::Key_1 + int(page.item)));
        connect(action, &QAction::triggered, this, [this, item = page.item] { emit pageChosen(item); });
    }

    QMenu* help = addMenu(ui(u"&Hilfe"_s, u"&Help"_s));
    add(help, ui(u"Einführung zeigen"_s, u"Show introduction"_s), MenuCommand::showIntroduction);
    add(help, ui(u"Protokoll zeigen"_s, u"Show log"_s), MenuCommand::showLog);
    const auto links = HelpLinks::all();
    if (!links.isEmpty()) help->addSeparator();
    // Needs a server as well as a distribution that updates itself.
    if (!links.isEmpty() && ownUpdater(currentDistribution()))
        add(help, ui(u"Nach Updates suchen …"_s, u"Check for Updates …"_s), MenuCommand::checkForUpdates);
    // The address is put together at the click, from a copy of the link.
    for (const auto& link : links) help->addAction(link.title, this, [link] { Desktop::open(link.url()); });
}

QAction* MainMenu::add(QMenu* menu, const QString& title, MenuCommand command,
                       const QList<QKeySequence>& keys) {
    QAction* action = menu->addAction(title, this, [this, command] { emit commanded(command); });
    action->setShortcuts(keys);
    // Holding a key down triggers the command once, not repeatedly.
    action->setAutoRepeat(false);
    return action;
}

// The title names what a click will do, not the present state: while automation is on it reads
// "Automation off".
void MainMenu::displayAutomation(bool isOn) {
    automation->setText(isOn ? ui(u"Automatik aus"_s, u"Automation off"_s)
                             : ui(u"Automatik an"_s, u"Automation on"_s));
}

// The keypad modifier is ignored, so Enter there counts as plain. Return on a focused button
// belongs to the button; Ctrl+Return belongs to no widget here.
bool MainMenu::isTakenBy(const QWidget* focus, const QKeyEvent& key) {
    const bool isPlain = !(key.modifiers() & ~Qt::KeypadModifier);
    // Who wants to stop a countdown has no time to look where the focus is.
    if (key.key() == Qt::Key_Escape) return isPlain && isBeingEdited(focus);
    const bool isOurs = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    // A page that scrolls has the focus after a click beside everything.
    const bool isFree = !focus || focus->isWindow() || focus->inherits("QScrollArea");
    return isPlain && isOurs && !isFree;
}
