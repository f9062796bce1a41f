/*
 * Shows the shell's window on a real model and checks what can be read in it after a change of
 * language, with an edit that is not saved, and with two messages in a row. The tests change the
 * model directly and wait until the labels have followed. The fixture points the profile at the
 * test's folder before a test makes its model, so the order of fixture, model and shell matters.
 */
#include "Shell/Shell.h"

#include <gtest/gtest.h>

#include <QLabel>

#include "Automation/TestProfile.h"
#include "Files/AppPaths.h"
#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"
#include "Platform/Preferences.h"

namespace {

// Looks once and handles no events. A text that arrives through the event loop therefore needs
// happens() around the call.
bool isShown(const QString& text) {
    for (const QWidget* widget : QApplication::allWidgets())
        if (const auto* label = qobject_cast<const QLabel*>(widget);
            label && label->isVisible() && label->text() == text)
            return true;
    return false;
}

class ShellTests : public testing::Test {
protected:
    ShellTests() { TestProfile::setDirectory(TestFolder::path()); }
    // These settings belong to the process and not to the fixture. Left in place, they would reach
    // the tests that run after this one.
    ~ShellTests() override {
        Preferences::remove(u"app.language"_s);
        TestProfile::setDirectory(std::nullopt);
        AppPaths::setOverride(std::nullopt);
    }
};

}  // namespace

TEST_F(ShellTests, ChangesTheLanguageOfTheOpenWindow) {
    AppModel model;
    Shell shell(model);
    shell.showWindow();
    EXPECT_TRUE(happens([] { return isShown(u"Create a project first."_s); }));
    model.settings.setLanguage(ReportLanguage::de);
    EXPECT_TRUE(happens([] { return isShown(u"Zuerst ein Projekt anlegen."_s); }));
    // Needs no wait: once the German label is there, the English one must be gone, or both would
    // stand in the window.
    EXPECT_FALSE(isShown(u"Create a project first."_s));
}

TEST_F(ShellTests, KeepsThePageAndUnsavedEditsWhenTheLanguageChanges) {
    AppModel model;
    model.context->projects->add(Project("Film"), true);
    Shell shell(model);
    shell.showWindow();
    model.select(SidebarItem::projects);
    ASSERT_TRUE(happens([] { return isShown(u"Report language"_s); }));
    // The change is in the draft alone. If the language change loaded the project again, the
    // production would be lost.
    model.projects.draft.edit([](Project& project) { project.production = "Nordfilm"; });
    ASSERT_TRUE(happens([] { return isShown(u"Not saved"_s); }));
    model.settings.setLanguage(ReportLanguage::de);
    ASSERT_TRUE(happens([] { return isShown(u"Sprache der Berichte"_s); }));
    EXPECT_TRUE(isShown(u"Nicht gesichert"_s));
    EXPECT_EQ(model.projects.draft.project()->production, "Nordfilm");
}

TEST_F(ShellTests, ShowsEachMessageUntilItIsRead) {
    AppModel model;
    Shell shell(model);
    shell.showWindow();
    const QString first = u"“A001” is being copied."_s, second = u"“A002” is being copied."_s;
    model.message.show(first);
    ASSERT_TRUE(happens([&] { return isShown(first); }));
    model.message.show(second);
    for (const QString& text : {first, second}) {
        ASSERT_TRUE(happens([&] { return isShown(text); }));
        // The open message is the active modal window. Rejecting it counts as having read it and
        // makes room for the next one.
        static_cast<QDialog*>(QApplication::activeModalWidget())->reject();
        EXPECT_TRUE(happens([&] { return !isShown(text); }));
    }
    EXPECT_EQ(model.message.text(), std::nullopt);
}
