// The user signs in to the web account, and the browser finds the way back into the running program.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/AccountServer.h"
#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Platform/Preferences.h"

TEST(Road, LeadsThroughTheBrowserIntoTheAccount) {
    const Keyring keyring;
    AccountServer server;
    Preferences::set(u"account.server"_s, server.url().toString());
    Preferences::flush();
    DrivenApp app;
    SEES("Create a project first.");
    CLICKS("Settings");
    CLICKS("Account");
    CLICKS("Sign in with Google …");
    QString page;
    ASSERT_TRUE(eventually([&] { return !(page = app.openedFile()).isEmpty(); }));
    SEES("Sign-in opened in the browser");
    ASSERT_TRUE(app.closeWindow());  // the settings open again by themselves

    // The browser gives the address to the desktop, which starts the program with it. Without a display,
    // xdg-open would look for a browser in the terminal.
    const QUrl back = server.confirmLink(QUrl(page));
    runTool(u"env"_s, {u"DISPLAY=:0"_s, u"XDG_CURRENT_DESKTOP=X-Generic"_s, u"xdg-open"_s, back.toString()});
    SEES("Signed in as crew@example.com");

    ASSERT_TRUE(app.press("Ctrl+W"));
    ASSERT_TRUE(app.press("Ctrl+Q"));
    ASSERT_TRUE(app.hasEnded());
    app.start();
    SEES("Create a project first.");
    CLICKS("Settings");
    CLICKS("Account");
    SEES("Signed in as crew@example.com");
}
