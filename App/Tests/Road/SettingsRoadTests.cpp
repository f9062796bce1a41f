// Somebody takes over the computer in the middle of the work, and speaks another language.
#include <gtest/gtest.h>

#include "DrivenApp.h"

// Changes the interface language while a project has unsaved input, then checks that the input
// stays, can be saved, and that the language outlasts a restart.
TEST(SettingsRoad, ANewLanguageLeavesWhatIsTyped) {
    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+2"));
    ASSERT_TRUE(app.createProject("Northern Light")) << app.texts().toStdString();
    CLICKS("Production");
    ASSERT_TRUE(app.type("Nordfilm"));
    SEES("Not saved");

    ASSERT_TRUE(app.press("Ctrl+,"));
    CLICKS("Interface language");
    // One entry up is German; further down, one entry down leads back to English.
    ASSERT_TRUE(app.press("Up"));
    ASSERT_TRUE(app.press("Return"));
    SEES("Sprache der Oberfläche");
    // Closes the settings, so that the project page behind them shows again, now in German.
    ASSERT_TRUE(app.closeWindow());
    SEES("Nicht gesichert");
    EXPECT_TRUE(app.texts().contains("Nordfilm"));
    ASSERT_TRUE(app.press("Ctrl+S"));
    CLICKS("Heute");
    SEES("Zwei Zielplatten anschließen");

    ASSERT_TRUE(app.press("Ctrl+Q"));
    // The first German text after this start shows that the language was stored.
    app.start();
    SEES("Zwei Zielplatten anschließen");
    CLICKS("Einstellungen");
    CLICKS("Sprache der Oberfläche");
    ASSERT_TRUE(app.press("Down"));
    ASSERT_TRUE(app.press("Return"));
    SEES("Interface language");
    ASSERT_TRUE(app.press("Ctrl+Q"));  // while the settings are in front
    EXPECT_TRUE(app.hasEnded());
}
