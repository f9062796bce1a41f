/*
 * Runs the whole AppModel, with its settings and history in the Support folder of the test folder.
 * One test takes a card from its arrival to a safe record, and one kills a copying process midway
 * and lets a new model finish the work. The last starts with a broken history in a child process
 * and checks when the automation may run again. The models work in the background, so most results
 * are waited for.
 */
#include "Model/AppModel.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QProcess>

#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"

namespace {

class AppModelTests : public testing::Test {
protected:
    // A model reads this folder when it starts, so what the previous test left must be gone before
    // one is built.
    AppModelTests() { QDir(TestFolder::path() + "/Support").removeRecursively(); }

    // The newest card in the queue, once it can be copied.
    static CardItemPtr readyCard(const AppModel& model) {
        const bool isReady = happens([&] {
            return !model.controller.items().isEmpty() &&
                   model.controller.items().first()->state().readyToStart();
        });
        // Throws because ASSERT_TRUE cannot be used in a function that returns a value; GoogleTest
        // reports the exception as a failure.
        if (!isReady) throw std::runtime_error("No card becomes ready");
        return model.controller.items().first();
    }

    const Profile profile;
};

}  // namespace

TEST_F(AppModelTests, TakesACardFromTheReaderToSafe) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    // Ejected before the model starts, so that connect() further down is a real arrival.
    card.eject();

    AppModel model;
    model.start();
    // The project has to exist before its drives come: they then become its destinations by
    // themselves.
    const Project project = model.projects.newProject("Film");
    const TestDrive one({.name = "FILM_A"}), two({.name = "FILM_B"});
    EXPECT_TRUE(happens([&] { return model.projects.active()->destinations.size() == 2; }));
    card.connect();
    const CardItemPtr item = readyCard(model);
    EXPECT_FALSE(model.copiesBusy());
    model.controller.startNow(item);
    // Has to be true as soon as startNow() returns, so there is no wait here.
    EXPECT_TRUE(model.copiesBusy());
    ASSERT_TRUE(happens([&] { return item->state().isFinished(); }));
    ASSERT_TRUE(item->state().result);

    const QList<CardRecord> today = model.records.records(CardRecords::today());
    ASSERT_EQ(today.size(), 1);
    // Compares the reason instead of a flag, so a failure prints why the card is not safe.
    EXPECT_EQ(today.first().notSafeReason().value_or(LText()).en, QString());
    EXPECT_EQ(model.records.state(today.first()).kind, CardVisualState::safe);
    EXPECT_FALSE(today.first().reportFiles.isEmpty());
    EXPECT_TRUE(happens([&] { return model.account.uploadsWaiting() > 0; }));
    // Settings may still wait to be written; after flush() the file has to be there at once.
    model.flush();
    EXPECT_TRUE(QFile::exists(TestFolder::path() + "/Support/settings.json"));
}

TEST_F(AppModelTests, GoesOnWithACopyAfterACrash) {
    NEEDS_DISKS();
    // Large enough that the fault at byte 10'000'000 strikes halfway through the file.
    const TestFile notes{.path = "XDROOT/General/NOTES.BIN", .size = 20'000'000};
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {notes});
    TestDrive one({.name = "FILM_A", .faulty = true}), two({.name = "FILM_B"});
    // A write that hangs holds the copy in a known place, so the kill below cannot come too early
    // or too late.
    one.faults().strike(Fault::Hang, Transfer::Write, TestFiles::bytesAt(notes, 10'000'000), 1);
    {
        // The crash needs a process of its own: kill() ends it without any tidying up, and this
        // process goes on with what it left on the disks.
        QProcess app;
        app.start(TEST_BIN_DIR "/CopyingApp", {TestFolder::path()});
        ASSERT_TRUE(one.faults().waitUntilStruck());
        app.kill();
        // Healed before the wait, because even a killed process cannot end while its write hangs
        // in the system.
        one.faults().heal();
        ASSERT_TRUE(app.waitForFinished());
    }

    AppModel model;
    model.start();
    // By itself, since its card and its drives are there.
    ASSERT_TRUE(happens([&] { return !model.controller.items().isEmpty(); }));
    const CardItemPtr item = model.controller.items().first();
    ASSERT_TRUE(happens([&] { return item->state().isFinished(); }));
    // Shows that the copy went on from what was there and did not start afresh.
    EXPECT_TRUE(item->state().prepared->plan.resumed);
    const QList<CardRecord> today = model.records.records(CardRecords::today());
    ASSERT_EQ(today.size(), 1);
    EXPECT_EQ(today.first().notSafeReason().value_or(LText()).en, QString());
    EXPECT_TRUE(happens([&] { return model.unfinished.cards() == 0; }));
}

// In a process of its own, which remembers the loss until it ends.
TEST_F(AppModelTests, LostDataSwitchesTheAutomationOff) {
    // In this style the child starts the test program anew instead of going on from a bare fork,
    // which would be risky with threads running.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto start = [] {
        // A single brace is no complete JSON, so the history cannot be read and counts as lost.
        TestFiles::write(TestFolder::path() + "/Support/history.json", "{");
        AppModel model;
        // The user's setting remains on while the controller refuses: the two are separate
        // switches.
        const bool isOff = model.settings.automationOn() && !model.controller.automationOn();
        // Switching it on again is not enough before the loss is accepted, and accepting the loss
        // further down does not switch it on either. Only both, in that order, do.
        model.settings.setAutomationOn(true);
        const bool staysOff = !model.controller.automationOn();
        model.controller.acceptDataLoss();
        const bool waitsForTheUser = !model.controller.automationOn();
        model.settings.setAutomationOn(true);
        model.flush();
        const bool isWholeAgain = TestFiles::read(TestFolder::path() + "/Support/history.json").endsWith('}');
        // _exit() ends the child at once, without destructors that could still write files, and
        // folds all checks into the exit code.
        _exit(isOff && staysOff && waitsForTheUser && model.controller.automationOn() && isWholeAgain ? 0
                                                                                                      : 1);
    };
    EXPECT_EXIT(start(), testing::ExitedWithCode(0), "");
}
