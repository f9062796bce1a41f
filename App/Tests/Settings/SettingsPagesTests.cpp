// Every control of the settings window, with the real model behind it.
#include <gtest/gtest.h>

#include <QComboBox>

#include "Design/Switch.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Model/AppModel.h"
#include "Platform/Preferences.h"
#include "Shell/SettingsTabs.h"

namespace {

class SettingsPagesTests : public testing::Test {
protected:
    // The profile member exists before this body runs and outlives the destructor's body, so the
    // language is set and removed while the profile is in place.
    SettingsPagesTests() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~SettingsPagesTests() override { Preferences::remove(u"app.language"_s); }

    // Uses each control once: switches change, choices become the last one, steppers go up.
    static void useAll(AppModel& model) {
        for (const SettingsTab& tab : settingsTabs(model)) {
            if (tab.title.en == u"Phone"_s) continue;  // it would open the computer to the network
            // The page is deleted at the end of each round, so what a control has changed must
            // have reached the model by then.
            const std::unique_ptr<QWidget> page(tab.make());
            for (auto* control : page->findChildren<Switch*>())
                if (control->isEnabled()) control->click();
            for (auto* choice : page->findChildren<QComboBox*>()) {
                choice->setCurrentIndex(choice->count() - 1);
                // Qt emits activated() when a user chooses, not when code sets the index, so it
                // has to be emitted by hand for pages that listen to it.
                emit choice->activated(choice->currentIndex());
            }
            for (auto* button : page->findChildren<QAbstractButton*>())
                if (button->accessibleName() == u"More"_s) button->click();
        }
    }

    const Profile profile;
};

}  // namespace

TEST_F(SettingsPagesTests, TheAutomationSwitchTellsWhatTheQueueDoes) {
    AppModel model;
    const std::unique_ptr<QWidget> page(settingsTabs(model)[1].make());
    auto* automation = page->findChild<Switch*>();
    EXPECT_TRUE(automation->isChecked());
    // The change comes from the model and not from the switch, which has to follow. If it still
    // showed "on", the click below would switch off what is off already.
    model.controller.setAutomationOn(false);  // as after lost data
    EXPECT_TRUE(happens([&] { return !automation->isChecked(); }));
    automation->click();
    EXPECT_TRUE(model.controller.automationOn());
}

TEST_F(SettingsPagesTests, EveryControlCountsAtOnceAndAfterARestart) {
    {
        // The block ends the first model before the second one is made. What the second one knows
        // can then come from storage alone, which is why flush() stands at the end.
        AppModel model;
        model.projects.newProject(u"Film"_s);
        useAll(model);
        const AutomationController& queue = model.controller;
        // Checked while the first model still lives: the running queue has to take the new values
        // without a restart.
        EXPECT_EQ(queue.countdownSeconds(), 11);
        EXPECT_FALSE(queue.automationOn());
        EXPECT_EQ(queue.context()->global(), model.settings.global());
        model.flush();
    }
    const AppModel model;
    const AppSettings& settings = model.settings;
    const GlobalSettings global = settings.global();
    // The values follow from useAll(): a choice stands on its last entry, a stepper one step
    // higher, and a switch on the opposite of its default. A new control, another default or
    // another order of choices changes what is expected here.
    EXPECT_EQ(global.copyMode, CopyMode::sequential);
    EXPECT_EQ(global.parallelCards(), 2);
    EXPECT_TRUE(global.blake3() && global.lockCards);
    EXPECT_FALSE(global.ejectCards || global.autoDestinations);
    EXPECT_FALSE(settings.automationOn() || settings.readOnlyMount() || settings.idleCheckEnabled() ||
                 settings.soundOn());
    EXPECT_TRUE(settings.speechOn());
    EXPECT_EQ(settings.countdownSeconds(), 11);
    EXPECT_EQ(settings.appearance(), Appearance::system);
    EXPECT_EQ(model.projects.active()->settings.language, ReportLanguage::en);
}
