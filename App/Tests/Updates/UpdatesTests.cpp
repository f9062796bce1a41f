/*
 * Checks how a new version is found, announced, downloaded and confirmed after a restart, with a
 * test server that publishes the version as JSON. The fixture's check() runs one request to its
 * end, after which the tests compare the known version, the message and whether a sheet is wanted.
 * What was last checked, announced or dismissed is kept in Preferences, so a test can move the
 * time of the last check by writing there. The last test puts the sheet over a window to see how
 * it deals with focus and keys.
 */
#include "Model/Updates.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLineEdit>

#include "Automation/TestProfile.h"
#include "Files/AppPaths.h"
#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"
#include "Kit/TestQueue.h"
#include "Model/AppModel.h"
#include "Platform/Preferences.h"
#include "Updates/LiveUpdates.h"

using namespace std::chrono_literals;

namespace {

using Occasion = Updates::Occasion;

class UpdatesTests : public testing::Test {
protected:
    UpdatesTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        // Members are built before this body runs, so the server already has its address; it is
        // stored before the first check.
        Preferences::set(u"account.server"_s, server.url().toString());
    }
    ~UpdatesTests() override {
        // These values would otherwise carry over and decide in the next test whether a check is
        // due or a version is new.
        for (const char* key : {"account.server", "update.lastCheck", "update.announced", "update.dismissed"})
            Preferences::remove(QString::fromLatin1(key));
    }

    void publish(const std::string& version) {
        const std::string url = server.url().toString().toStdString() + "/download/release";
        server.publish(u"download/latest.json"_s,
                       jsonText(Json{{"version", version}, {"url", url}, {"sha256", std::string(64, '0')}}));
    }
    qsizetype checks() const { return server.calls(u"download/latest.json"_s).size(); }
    void check(Occasion occasion) {
        // The connection is made before the check begins so that no early signal is missed. It is
        // cut afterwards because the lambda refers to a local variable.
        bool isDone = false;
        const auto connection = QObject::connect(&updates, &Updates::changed, [&] { isDone = true; });
        updates.check(occasion);
        EXPECT_TRUE(happens([&] { return isDone; }));
        QObject::disconnect(connection);
    }
    // Empty as long as no newer version is known.
    QString version() const { return updates.update() ? updates.update()->version : QString(); }

    // The order matters: members are built from top to bottom and later ones use earlier ones. The
    // settings need the queue, the notifier needs the settings, and updates needs the message and
    // the notifier.
    AccountServer server;
    TestQueue queue;
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    AppMessage message;
    Updates updates{message, notifier, [] { return false; }};
};

}  // namespace

TEST_F(UpdatesTests, AnnouncesEachVersionOnceUnlessTheUserAsks) {
    publish("1.0");
    // The published version is the one that runs. A check at the start keeps quiet about that,
    // while a user who asks gets an answer.
    check(Occasion::start);
    EXPECT_EQ(version(), QString());
    EXPECT_EQ(message.text(), std::nullopt);
    check(Occasion::user);
    EXPECT_TRUE(message.text().value_or(QString()).startsWith(u"Vasterline 1.0 is up to date"_s));

    publish("1.1");
    // This goes past the helper, which would wait for a signal: so soon after the last check the
    // timer sends no request. The three requests counted below are the two for 1.0 and the next
    // one at the start.
    updates.check(Occasion::timer);  // once a day
    check(Occasion::start);
    EXPECT_EQ(checks(), 3);
    EXPECT_TRUE(updates.wantsSheet());
    EXPECT_FALSE(updates.isSheetAskedFor());
    updates.dismiss();
    EXPECT_TRUE(updates.isDismissed());
    // After the dismissal a start no longer brings up 1.1, but asking for it does and also takes
    // the dismissal back.
    check(Occasion::start);
    EXPECT_FALSE(updates.wantsSheet());
    check(Occasion::user);
    EXPECT_TRUE(updates.wantsSheet());
    EXPECT_FALSE(updates.isDismissed());

    updates.dismiss();
    publish("1.2");
    // A day has 86,400 seconds, so the timer's check is due again. The dismissal was for 1.1 and
    // does not hold back 1.2.
    Preferences::set(u"update.lastCheck"_s, qint64(secondsSince1970(currentDate())) - 86'400);
    check(Occasion::timer);
    EXPECT_TRUE(updates.wantsSheet());
    EXPECT_FALSE(updates.isDismissed());
}

TEST_F(UpdatesTests, AsksAgainSoonWhenNoServerAnswered) {
    Preferences::remove(u"update.lastCheck"_s);
    check(Occasion::start);  // nothing is published: the program may have started before the Wi-Fi
    publish("1.1");
    // A check without an answer does not count as the one for the day, so the timer may ask again
    // at once.
    check(Occasion::timer);
    EXPECT_EQ(version(), u"1.1"_s);
    server.answerNext(u"download/latest.json"_s, {.status = 503});
    check(Occasion::user);
    EXPECT_EQ(version(), u"1.1"_s) << "What is known stays";
    EXPECT_EQ(message.text(), std::nullopt);
}

TEST_F(UpdatesTests, StaysWithTheVersionThatIsBeingLoaded) {
    publish("1.1");
    check(Occasion::start);
    updates.closeSheet();
    // The delay keeps the download running while 1.2 is published and checked. The file then fails
    // the comparison with the checksum, which ends the download.
    server.answerNext(u"download/release"_s, {.body = "another file", .delay = 2s});
    updates.download();
    EXPECT_EQ(updates.stage().kind, Updates::Stage::downloading);
    publish("1.2");
    check(Occasion::user);
    EXPECT_EQ(version(), u"1.1"_s);
    EXPECT_TRUE(updates.wantsSheet());

    ASSERT_TRUE(happens([&] { return updates.stage().kind == Updates::Stage::failed; }));
    EXPECT_EQ(updates.stage().failure.en, u"The download does not match its checksum and was discarded."_s);
    // With the download over, the next check may take up 1.2, and the failed stage goes back to
    // idle.
    check(Occasion::start);
    EXPECT_EQ(version(), u"1.2"_s);
    EXPECT_EQ(updates.stage().kind, Updates::Stage::idle);
}

TEST_F(UpdatesTests, TellsAfterTheRestartWhetherTheNewVersionRuns) {
    // The flag says whether a start with this expected build stays silent: "1" does, while "2" and
    // "b2", which is not even a number, bring the message.
    const std::pair<QString, bool> builds[] = {
        {u""_s, true}, {u"1"_s, true}, {u"2"_s, false}, {u"b2"_s, false}};
    for (const auto& [build, isInstalled] : builds) {
        message.dismiss();
        Preferences::set(u"update.expectedBuild"_s, build);
        Preferences::set(u"update.expectedVersion"_s, u"1.1"_s);
        Updates restarted(message, notifier, [] { return false; });
        restarted.start();
        EXPECT_EQ(!message.text(), isInstalled) << build.toStdString();
        if (!isInstalled) EXPECT_TRUE(message.text()->startsWith(u"The update to 1.1 was not installed"_s));
        message.dismiss();
        // A further object stands for the next start. It stays silent because the first one has
        // used up the expectation.
        Updates(message, notifier, [] { return false; }).start();
        EXPECT_EQ(message.text(), std::nullopt) << "It is said once";
    }
}

TEST_F(UpdatesTests, TheSheetWaitsUntilNobodyTypesAndNoKeyPressesItsButtons) {
    TestProfile::setDirectory(TestFolder::unused(u"profile"_s));
    AppModel model;
    TestProfile::setDirectory(std::nullopt);
    QWidget window;
    auto* field = new QLineEdit(&window);
    window.show();
    window.activateWindow();
    field->setFocus();
    new LiveUpdateSheet(model, &window);
    // Looked up anew each time, because the sheet comes and goes during the test.
    const auto sheet = [&] { return window.findChild<UpdateSheet*>(); };

    publish("1.1");
    model.updates.check(Occasion::start);
    EXPECT_TRUE(happens([&] { return model.updates.wantsSheet(); }));
    // The predicate is never true, so this just lets a second pass in which a sheet that ignored
    // the typing would have appeared.
    happens([] { return false; }, 1s);
    EXPECT_FALSE(sheet());
    field->clearFocus();
    ASSERT_TRUE(happens([&] { return sheet() && sheet()->isActiveWindow(); }));
    // If a button had the focus, a Return or Space meant for the text field could press it.
    EXPECT_FALSE(qobject_cast<QAbstractButton*>(QApplication::focusWidget()));
    // Buttons react to Space on its release, so both events are sent. The focus is asked for each
    // time, as the first event may move it.
    const auto press = [&](Qt::Key key) {
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, Qt::NoModifier);
            if (QWidget* focus = QApplication::focusWidget()) QApplication::sendEvent(focus, &event);
        }
    };
    press(Qt::Key_Return);
    press(Qt::Key_Space);
    EXPECT_TRUE(sheet()->isVisible());
    EXPECT_EQ(model.updates.stage().kind, Updates::Stage::idle);
    press(Qt::Key_Escape);
    EXPECT_TRUE(happens([&] { return !model.updates.wantsSheet() && !sheet(); }));
    // Escape closes the sheet but does not dismiss the version.
    EXPECT_FALSE(model.updates.isDismissed());
    AppPaths::setOverride(std::nullopt);
}
