/*
 * Feeds deviceTest() with states written by hand and compares the texts, rows and flags that come
 * back; no device is read. The fixture fixes the language and device() builds the entries of a
 * state. Tests change one state step by step and ask deviceTest() anew each time, since a result
 * tells only of the state it was made from. The result can be empty, which means that the panel is
 * not shown at all.
 */
#include "DeviceTest/DeviceTestPanel.h"

#include <gtest/gtest.h>

#include "Platform/Preferences.h"

namespace {

using DeviceTest::Kind;
using DeviceTest::Outcome;

class DeviceTestPanelTests : public testing::Test {
protected:
    // The expected texts are English, so the language may not depend on the machine. The
    // destructor takes it away again for tests that run later in the same process.
    DeviceTestPanelTests() { Preferences::set("app.language", QString("en")); }
    ~DeviceTestPanelTests() override { Preferences::remove("app.language"); }

    // Without an outcome the device counts as not tested yet. That differs from Outcome(), a test
    // that has ended and has nothing to report.
    static TestedDevice device(const QString& name, const std::optional<Outcome>& outcome = {},
                               Kind kind = Kind::drive) {
        return {DeviceTest::Target({.mountPath = "/media/" + name, .name = name}, kind, true), outcome};
    }

    // This one reads at 180 MB/s and passes; the slow one below reads at 20 MB/s, which is enough
    // to need a look.
    const Outcome good{.readBytes = 1'800'000'000, .readSeconds = 10};
    const Outcome slow{.readBytes = 200'000'000, .readSeconds = 10};
    const Outcome silent{.stalled = true};
};

TEST_F(DeviceTestPanelTests, SaysInOneLineHowThingsStand) {
    const struct {
        const char* title;
        const char* subtitle;  // how it begins
        DeviceTestState state;
    } cases[] = {
        {"Test before copying?", "No card and no drive", {}},
        {"Test before copying?", "Checks speed", {.devices = {device("A")}}},
        {"Test before copying?", "Cards and drives are still", {.devices = {device("A")}, .isBlocked = true}},
        {"Test before copying?",
         "Not possible while copying",
         {.devices = {device("A")}, .isBlocked = true, .isCopying = true}},
        {"Testing …",
         "Checks speed",
         {.devices = {device("A", silent), device("B")}, .isRunning = true, .isBlocked = true}},
        {"One device needs a look", "After replugging", {.devices = {device("A", slow), device("B")}}},
        {"2 devices need a look",
         "After replugging",
         {.devices = {device("A", slow)}, .lost = {device("B", Outcome{.vanished = true})}}},
        {"1 device(s) not tested yet", "After replugging", {.devices = {device("A", good), device("B")}}},
        {"No problems found", "After replugging", {.devices = {device("A", good), device("B", Outcome())}}},
    };
    for (const auto& [title, subtitle, state] : cases) {
        const auto content = deviceTest(state);
        ASSERT_TRUE(content);
        EXPECT_EQ(content->title, title);
        EXPECT_TRUE(content->subtitle.startsWith(subtitle)) << content->subtitle.toStdString();
    }
}

TEST_F(DeviceTestPanelTests, ShowsOnTodayOnlyWhenItIsOfUse) {
    DeviceTestState state{.devices = {device("A")}, .onToday = true};
    // On Today an idle panel offers the test but lists no rows; they come once a test runs.
    EXPECT_TRUE(deviceTest(state)->devices.isEmpty());
    EXPECT_TRUE(deviceTest(state)->canTest);
    // Copying takes the idle panel off Today, but a running test brings it back.
    state.isCopying = state.isBlocked = true;
    EXPECT_FALSE(deviceTest(state));
    state.isRunning = true;
    EXPECT_EQ(deviceTest(state)->devices.size(), 1);
    EXPECT_FALSE(deviceTest({.onToday = true}));
    // A device that has gone still keeps the panel on Today if its test ended badly.
    EXPECT_TRUE(deviceTest({.lost = {device("A", silent)}, .onToday = true}));
    state.onToday = state.isRunning = false;
    EXPECT_EQ(deviceTest(state)->devices.size(), 1);
    EXPECT_FALSE(deviceTest(state)->canTest);
    EXPECT_FALSE(deviceTest({})->canTest);
}

TEST_F(DeviceTestPanelTests, NamesEachDeviceWithWhatToDo) {
    Outcome usb = good;
    usb.writeBytes = usb.readBytes;
    // 1.8 GB written in 12 s give the 150 MB/s expected below.
    usb.writeSeconds = 12;
    usb.link = DeviceTest::USBLink{5000, true};
    DeviceTestState state{.devices = {device("A", usb), device("B", silent), device("C"), device("D")},
                          .lost = {device("E", Outcome{.vanished = true})}};
    QList<DeviceTestRowContent> rows = deviceTest(state)->devices;
    EXPECT_EQ(rows[0].values, "Read 180 MB/s · Write 150 MB/s · USB 5 Gbit/s");
    EXPECT_TRUE(rows[0].advice.isEmpty());
    EXPECT_EQ(rows[0].test, "Again");
    EXPECT_EQ(rows[1].color, DS::error);
    EXPECT_TRUE(rows[1].advice.value(0).startsWith("Does not answer."));
    EXPECT_EQ(rows[2].state, "not tested");
    EXPECT_EQ(rows[2].test, "Test");
    // Lost devices follow the connected ones, so after A to D the lost E is row 4. Its button has
    // no text, as there is nothing left to test.
    EXPECT_EQ(rows[4].name, "E");
    EXPECT_EQ(rows[4].test, "");

    state.isRunning = state.isBlocked = true;
    state.devices[3].isWaiting = true;
    state.current = rows[2].id;
    // Progress may run past the whole; the row has to cut 1.2 to 1.
    state.progress = 1.2;
    rows = deviceTest(state)->devices;
    EXPECT_EQ(rows[2].progress, 1);
    EXPECT_EQ(rows[3].state, "waiting");
    EXPECT_EQ(rows[0].test, "");
}

}  // namespace
