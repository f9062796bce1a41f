/*
 * Checks which keys MainMenu leaves to the widget with the focus, and that HelpLinks follow the
 * preferences. Both are asked directly through static functions, without a real menu.
 */
#include "Window/MainMenu.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollArea>

#include "Design/Button.h"
#include "Platform/Preferences.h"
#include "Window/HelpLinks.h"

TEST(MainMenu, LeavesReturnToWhatHasTheFocus) {
    // Qt sends ShortcutOverride to the widget with the focus before a shortcut fires; a widget
    // that takes it keeps the key from the menu.
    const auto key = [](int key, Qt::KeyboardModifiers modifiers = {}) {
        return QKeyEvent(QEvent::ShortcutOverride, key, modifiers);
    };
    QWidget window;
    QLineEdit field(&window);
    Button button;
    button.setParent(&window);
    QScrollArea page(&window);
    for (const int plain : {Qt::Key_Return, Qt::Key_Enter}) {
        EXPECT_TRUE(MainMenu::isTakenBy(&field, key(plain)));
        EXPECT_TRUE(MainMenu::isTakenBy(&button, key(plain)));
        EXPECT_FALSE(MainMenu::isTakenBy(&page, key(plain)));
        EXPECT_FALSE(MainMenu::isTakenBy(&window, key(plain)));
        EXPECT_FALSE(MainMenu::isTakenBy(nullptr, key(plain)));
    }
    // With Control the key belongs to the menu, even in a text field.
    EXPECT_FALSE(MainMenu::isTakenBy(&field, key(Qt::Key_O, Qt::ControlModifier)));

    // Escape stops a countdown, wherever the focus is, except in a text that was not entered yet.
    EXPECT_FALSE(MainMenu::isTakenBy(&button, key(Qt::Key_Escape)));
    EXPECT_FALSE(MainMenu::isTakenBy(&field, key(Qt::Key_Escape)));
    // QLineEdit sets this itself when somebody types; here nobody does.
    field.setModified(true);
    EXPECT_TRUE(MainMenu::isTakenBy(&field, key(Qt::Key_Escape)));
}

TEST(HelpLinks, LeadToTheAccountServer) {
    // Without a server there is nowhere to lead to, so the list is empty.
    EXPECT_TRUE(HelpLinks::all().isEmpty());
    Preferences::set(u"account.server"_s, u"https://example.org/app"_s);
    Preferences::set(u"app.language"_s, u"en"_s);
    ASSERT_EQ(HelpLinks::all().size(), 4);
    const auto news = HelpLinks::all().first();
    EXPECT_EQ(news.url(), QUrl(u"https://example.org/app/neu?lang=en"_s));
    Preferences::set(u"app.language"_s, u"de"_s);  // the menus stay
    // The same link as before the change: url() reads the language when it is called, not when the
    // link is made.
    EXPECT_EQ(news.url(), QUrl(u"https://example.org/app/neu?lang=de"_s));
    Preferences::remove(u"account.server"_s);
    Preferences::remove(u"app.language"_s);
}
