/*
 * Lays out a sidebar, a toolbar and a stack of pages, and turns clicks, menu entries, keys and
 * drops into signals. Content comes in through display(), which keeps a copy that the automation
 * command and the project menu read later. The sidebar, the main menu and the project menu open
 * pages through select(): it makes the page on first use, takes the focus away where that is
 * needed, and reports a change. The automation button shows only what display() last said, so a
 * click on it changes nothing until new content arrives.
 */
#include "Window/MainWindow.h"

#include <QButtonGroup>
#include <QDragEnterEvent>
#include <QMenu>
#include <QMimeData>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>
#include <QSystemTrayIcon>

#include "Components/SectionLabel.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/Label.h"
#include "Design/WindowFront.h"
#include "Window/MainMenu.h"
#include "Window/StatusDot.h"

namespace {

// After a move, whoever gave the folder may delete it.
void acceptAsCopy(QDropEvent& event) {
    event.setDropAction(Qt::CopyAction);
    event.accept();
}

}  // namespace

MainWindow::MainWindow(const QList<Page>& pages)
    : table(pages), menu(new MainMenu(pages)), stack(new QStackedWidget) {
    setObjectName(u"main"_s);
    setWindowTitle(u"Vasterline"_s);
    setMinimumSize(980, 620);
    resize(usualSize(*screen()));
    setAcceptDrops(true);
    // Nothing has the focus at first, or after a click beside everything: Return starts a card then.
    setFocusPolicy(Qt::ClickFocus);
    setFocus();
    setMenuBar(menu);
    connect(menu, &MainMenu::pageChosen, this, &MainWindow::select);
    connect(menu, &MainMenu::commanded, this, [this](MenuCommand command) {
        if (command == MenuCommand::toggleAutomation) return emit automationToggled(!shown.automationOn);
        emit commanded(command);
    });

    auto* content = new QWidget;
    auto* columns = rowIn(content, 0);
    columns->addWidget(makeSidebar());
    columns->addWidget(new Hairline(Qt::Vertical));
    auto* detail = new QVBoxLayout;
    detail->setSpacing(0);
    detail->addWidget(makeToolbar());
    detail->addWidget(new Hairline(Qt::Horizontal));
    detail->addWidget(stack, 1);
    columns->addLayout(detail, 1);
    setCentralWidget(content);

    // Fills the labels and buttons that makeSidebar() and makeToolbar() have just made, so the
    // window is complete before the first real content.
    display({});
    // When the first page is SidebarItem::today, selection has that value already, and no
    // selectionChanged goes out.
    if (!table.isEmpty()) select(table.first().item);
}

QSize MainWindow::usualSize(const QScreen& screen) {
    const QSize title(0, 40);                                 // the desktop draws one above it
    const QSize bar(0, WindowFront::isOnWayland() ? 50 : 0);  // elsewhere, the screen leaves it out
    // boundedTo() takes the smaller width and the smaller height, each by itself. With 1366 x 768
    // available this gives 1360 x 728, and on Wayland 1360 x 678.
    return QSize(1360, 860).boundedTo(screen.availableSize() - title - bar);
}

QWidget* MainWindow::makeSidebar() {
    auto* sidebar = new QWidget;
    sidebar->setFixedWidth(210);
    auto* column = new QVBoxLayout(sidebar);
    column->setContentsMargins(12, 12, 12, 16);
    column->setSpacing(2);
    // A button group is exclusive by default: checking one entry unchecks the one before, so
    // select() only has to check the new one.
    auto* group = new QButtonGroup(this);
    for (const Page& page : table) {
        auto* entry = new Button(ui(page.title), Button::Kind::entry, page.symbol);
        entry->setCheckable(true);
        group->addButton(entry);
        connect(entry, &QPushButton::clicked, this, [this, item = page.item] { select(item); });
        column->addWidget(entry);
        entries[page.item] = entry;
    }
    column->addSpacing(20);
    auto* texts = new QVBoxLayout;
    texts->setContentsMargins(10, 0, 4, 0);
    texts->setSpacing(6);
    texts->addWidget(new SectionLabel(u"Status"_s));
    auto* line = new QHBoxLayout;
    line->setSpacing(8);
    line->addWidget(statusDot = new StatusDot(9));
    line->addWidget(status = new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped), 1);
    texts->addLayout(line);
    texts->addWidget(projectName = new Label(DS::caption, DS::textSecondary, Label::Fit::shortened));
    column->addLayout(texts);
    column->addStretch();
    column->addWidget(makeSettingsButton(
        Button::Kind::entry,
        ui(u"Einstellungen für die ganze App (Strg+,)"_s, u"Settings for the whole app (Ctrl+,)"_s)));
    return sidebar;
}

QWidget* MainWindow::makeSettingsButton(Button::Kind kind, const QString& help) {
    auto* button = new Button(ui(u"Einstellungen"_s, u"Settings"_s), kind, Symbol::settings, help);
    connect(button, &QPushButton::clicked, this, [this] { emit commanded(MenuCommand::openSettings); });
    return button;
}

QWidget* MainWindow::makeToolbar() {
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(16, 8, 24, 8);
    row->setSpacing(8);
    projectMenu = new Button(Button::Kind::quiet);
    projectMenu->setOpensMenu();
    connect(projectMenu, &QPushButton::clicked, this, &MainWindow::openProjectMenu);
    row->addWidget(projectMenu);
    row->addStretch();

    automation = new Button(Button::Kind::quiet);
    automation->setCheckable(true);
    connect(automation, &QPushButton::clicked, this, [this](bool isOn) {
        // Qt has flipped the button before it sends clicked, so this puts it back. setChecked()
        // sends no clicked, and nothing goes round in a circle. With the automation on, a click
        // sends false while the button stays on until display() brings false.
        automation->setChecked(shown.automationOn);  // until the queue has it
        emit automationToggled(isOn);
    });
    row->addWidget(automation);
    row->addWidget(
        makeSettingsButton(Button::Kind::quiet, ui(u"Einstellungen (Strg+,)"_s, u"Settings (Ctrl+,)"_s)));
    auto* add = new Button(
        ui(u"Karte hinzufügen"_s, u"Add card"_s), Button::Kind::quiet, Symbol::plus,
        ui(u"Karte oder Ordner von Hand hinzufügen (Strg+O)"_s, u"Add a card or folder manually (Ctrl+O)"_s));
    connect(add, &QPushButton::clicked, this, [this] { emit commanded(MenuCommand::addCard); });
    row->addWidget(add);
    return bar;
}

void MainWindow::display(const MainWindowContent& content) {
    shown = content;
    status->display(content.status.text);
    statusDot->display(content.status.color);
    // Without a project the line in the sidebar is empty, while the button in the toolbar says so
    // in words.
    projectName->display(content.project ? content.project->name : QString());
    projectMenu->display(content.project ? content.project->name : ui(u"Kein Projekt"_s, u"No project"_s),
                         Symbol::folder, ui(u"Aktives Projekt"_s, u"Active project"_s));
    automation->display(ui(u"Automatik"_s, u"Automation"_s),
                        content.automationOn ? Symbol::automation : Symbol::automationOff,
                        ui(u"Karten automatisch nach dem Countdown kopieren (Strg+Umschalt+A)"_s,
                           u"Copy cards automatically after the countdown (Ctrl+Shift+A)"_s));
    automation->setChecked(content.automationOn);
    menu->displayAutomation(content.automationOn);
}

void MainWindow::select(SidebarItem item) {
    const auto page =
        std::find_if(table.begin(), table.end(), [&](const Page& one) { return one.item == item; });
    // An item without a page in the table is ignored. This has to come before opened[item] and
    // entries[item], which would insert a null pointer for it.
    if (page == table.end()) return;
    // A reference into the map: the first time, a null pointer is inserted here and then replaced
    // by the new page. The stack owns the page from then on; the map only finds it again.
    QWidget*& widget = opened[item];
    if (!widget) stack->addWidget(widget = page->make());
    // Otherwise the first button of the next page would get the focus, and Return would press it.
    QWidget* const left = stack->currentWidget();
    // Choosing the current page again leaves the focus in it, as widget equals left. The very
    // first page is current as soon as the stack has it, so it falls under this too.
    const bool isOnPage = left && widget != left && left->isAncestorOf(focusWidget());
    // There it would lead back to another page.
    const auto isOther = [&](const QWidget* entry) {
        return entry == focusWidget() && entry != entries[item];
    };
    // Say the focus is on the entry of one page and a menu command opens another: the key would
    // then press the old entry. A click on the new entry keeps the focus there.
    const bool isOnEntry = std::ranges::any_of(entries.values(), isOther);
    if (isOnPage || isOnEntry) setFocus();
    stack->setCurrentWidget(widget);
    entries[item]->setChecked(true);
    // Comes last, so that whoever listens finds the new page current and selected() up to date.
    // Choosing the same item again sends nothing.
    if (std::exchange(selection, item) != item) emit selectionChanged(item);
}

void MainWindow::openProjectMenu() {
    auto* menu = new QMenu(this);
    for (const auto& project : shown.projects) {
        // Qt takes a single & in a menu title as the mark of a shortcut letter, so A&B has to be
        // given as A&&B.
        QAction* action = menu->addAction(QString(project.name).replace(u'&', u"&&"_s));
        action->setCheckable(true);
        action->setChecked(shown.project && shown.project->id == project.id);
        connect(action, &QAction::triggered, this, [this, id = project.id] { emit projectChosen(id); });
    }
    // Only offered when the table has that page, as select() would do nothing otherwise.
    if (entries.contains(SidebarItem::projects)) {
        menu->addSeparator();
        menu->addAction(ui(u"Projekte verwalten …"_s, u"Manage projects …"_s), this,
                        [this] { select(SidebarItem::projects); });
    }
    // With neither projects nor that page there is nothing to pop up. The menu would live on as a
    // child of the window if it were not deleted here.
    if (menu->isEmpty()) return menu->deleteLater();
    projectMenu->popUp(menu);
}

void MainWindow::keyPressEvent(QKeyEvent* event) {
    // TabOrder has the first say; a key that it takes goes no further.
    if (TabOrder::press(*this, *event)) return;
    // The page can be read to its end, wherever the focus is.
    auto* page = qobject_cast<QScrollArea*>(stack->currentWidget());
    const bool isDown = event->key() == Qt::Key_PageDown;
    // For a page that is no scroll area the cast gives null, and the key goes on to QMainWindow.
    if (page && (isDown || event->key() == Qt::Key_PageUp))
        return page->verticalScrollBar()->triggerAction(isDown ? QScrollBar::SliderPageStepAdd
                                                               : QScrollBar::SliderPageStepSub);
    QMainWindow::keyPressEvent(event);
}

bool MainWindow::event(QEvent* event) {
    // Accepted, the key goes to the widget and not to the menu.
    if (event->type() == QEvent::ShortcutOverride &&
        MainMenu::isTakenBy(focusWidget(), static_cast<const QKeyEvent&>(*event))) {
        event->accept();
        return true;
    }
    return QMainWindow::event(event);
}

// The program goes on without its window. Where no tray shows that, the window stays among the others.
void MainWindow::closeEvent(QCloseEvent* event) {
    if (QSystemTrayIcon::isSystemTrayAvailable()) return QMainWindow::closeEvent(event);
    event->ignore();
    showMinimized();
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event) {
    // Qt sends moves only after an accepted enter, so dragMoveEvent() can accept without looking
    // at the data again.
    if (event->mimeData()->hasUrls()) acceptAsCopy(*event);
}

void MainWindow::dragMoveEvent(QDragMoveEvent* event) {
    acceptAsCopy(*event);
}

void MainWindow::dropEvent(QDropEvent* event) {
    // Paths of single files get in as well as those of folders. Web addresses are left out, and
    // when nothing else was dropped, no signal goes out.
    QStringList folders;
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile()) folders += url.toLocalFile();
    acceptAsCopy(*event);
    if (!folders.isEmpty()) emit foldersDropped(folders);
}
