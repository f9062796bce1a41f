/*
 * Checks how MainWindow answers clicks, keys, drops and closing, judged by its signals and the
 * state of its widgets. A Page brings a function that makes its widget, so a test can count how
 * often it is called or give the widget a name to look for. Keys and drops are built by hand and
 * sent straight to the widget. The window only reports what the user wants; the test plays the
 * part of the program that decides.
 */
#include "Window/MainWindow.h"

#include <gtest/gtest.h>

#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>

#include "Design/Button.h"
#include "Design/Fmt.h"

namespace {

// As a user or a screen reader finds it.
Button* button(const QWidget& window, const QString& name) {
    // Takes the first match among the descendants at any depth. A missing name is reported here,
    // as the null pointer alone would not tell which one it was.
    for (auto* button : window.findChildren<Button*>())
        if (button->accessibleName() == name) return button;
    ADD_FAILURE() << "no button " << name.toStdString();
    return nullptr;
}

}  // namespace

TEST(MainWindow, OpensAPageOnceAndKeepsIt) {
    QMap<SidebarItem, int> made;
    const auto page = [&](SidebarItem item, const QString& title) {
        // The window keeps this function after the lambda has returned, so the item is copied. The
        // map is declared before the window and outlives it.
        return Page{item, {title, title}, Symbol::today, [&made, item] {
                        ++made[item];
                        return new QWidget;
                    }};
    };
    MainWindow window({page(SidebarItem::today, u"One"_s), page(SidebarItem::history, u"Two"_s)});
    // A page is made when it is first shown, not with the window.
    EXPECT_EQ(made.value(SidebarItem::history), 0);
    int changes = 0;
    QObject::connect(&window, &MainWindow::selectionChanged, [&] { ++changes; });
    button(window, u"Two"_s)->click();
    button(window, u"One"_s)->click();
    button(window, u"Two"_s)->click();
    window.select(SidebarItem::media);  // does not exist
    EXPECT_EQ(window.selected(), SidebarItem::history);
    // One change for each of the three clicks, none for the page that does not exist.
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(made, (QMap<SidebarItem, int>{{SidebarItem::today, 1}, {SidebarItem::history, 1}}));
}

// Return starts a card there, and must not press a button that only happens to come first.
TEST(MainWindow, GivesTheFocusToNothingOnTheNextPage) {
    // The page's only widget is called "One button" or the like, so that it can't be mistaken for
    // the button "One" in the sidebar.
    const auto page = [](SidebarItem item, const QString& title) {
        return Page{
            item, {title, title}, Symbol::today, [title] { return new Button(title + u" button"_s); }};
    };
    MainWindow window({page(SidebarItem::today, u"One"_s), page(SidebarItem::media, u"Two"_s)});
    window.show();
    window.select(SidebarItem::media);
    button(window, u"Two button"_s)->setFocus();
    EXPECT_EQ(window.focusWidget(), button(window, u"Two button"_s));
    window.select(SidebarItem::today);
    // The focused button is hidden with its page. Qt would then pass the focus on to another
    // widget, so the window has to take it itself.
    EXPECT_EQ(window.focusWidget(), &window);
    // This button stays visible when the page changes, and has to lose the focus all the same.
    button(window, u"One"_s)->setFocus();
    window.select(SidebarItem::media);  // by its shortcut
    EXPECT_EQ(window.focusWidget(), &window);
}

TEST(MainWindow, ReturnPressesTheButtonThatWasReached) {
    const auto page = [] {
        return Page{SidebarItem::today, {}, Symbol::today, [] { return new Button(u"Go"_s); }};
    };
    MainWindow window({page()});
    window.show();
    int clicks = 0;
    Button* go = button(window, u"Go"_s);
    QObject::connect(go, &Button::clicked, [&] { ++clicks; });
    go->setFocus();
    // The key goes down once and then repeats because it is held. Only the first may click, or a
    // held Return would press again and again.
    for (const bool isHeld : {false, true}) {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {}, u"\r"_s, isHeld);
        QApplication::sendEvent(go, &key);
    }
    EXPECT_EQ(clicks, 1);
}

TEST(MainWindow, ShowsAutomationAsItIs) {
    MainWindow window({});
    std::optional<bool> wanted;
    QObject::connect(&window, &MainWindow::automationToggled, [&](bool isOn) { wanted = isOn; });
    Button* automation = button(window, ui(u"Automatik"_s, u"Automation"_s));
    automation->click();
    // A click asks for the opposite of what is shown, and automation is shown as on until
    // display() says otherwise. The button itself changes only with display(), so it can't show a
    // state that the program did not take on.
    EXPECT_EQ(wanted, false);
    EXPECT_TRUE(automation->isChecked());  // nobody has switched it off yet
    window.display({.automationOn = false});
    EXPECT_FALSE(automation->isChecked());
    automation->click();
    EXPECT_EQ(wanted, true);
}

TEST(MainWindow, LeavesADroppedFolderWhereItIs) {
    MainWindow window({});
    QStringList dropped;
    QObject::connect(&window, &MainWindow::foldersDropped,
                     [&](const QStringList& folders) { dropped = folders; });
    QMimeData data;
    // Only the local folder may be reported; the web address has no path on this computer.
    data.setUrls({QUrl::fromLocalFile(u"/media/A001"_s), QUrl(u"https://example.com"_s)});
    const Qt::DropActions offered = Qt::MoveAction | Qt::CopyAction;
    QDragEnterEvent enter({}, offered, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&window, &enter);
    QDropEvent drop({}, offered, &data, Qt::LeftButton, Qt::NoModifier);
    drop.setDropAction(Qt::MoveAction);  // as the file manager proposes
    QApplication::sendEvent(&window, &drop);
    EXPECT_EQ(dropped, QStringList(u"/media/A001"_s));
    // After a move, the program that the folder was dragged from may delete it. The window has to
    // answer with a copy, though a move was proposed.
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

// Without a tray, nothing else would show that the program goes on.
TEST(MainWindow, StaysAmongTheOthersWhenItIsClosedWithoutATray) {
    MainWindow window({});
    window.show();
    // close() returns false when the window refuses to close.
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(window.isMinimized());
}
