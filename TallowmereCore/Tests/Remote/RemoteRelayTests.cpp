/*
 * Tests the relay that carries commands from an account server to the router and brings back
 * answers and states. The first test checks directly which commands are turned into requests; the
 * others run the relay against an AccountServer and wait until the expected status, state or
 * result appears. They follow a connection through normal work, switching off and on, a passing
 * server error and the removal of the device.
 */
#include "TallowmereRemote/RemoteRelay.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QCoreApplication>

#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

double now() {
    return secondsSince1970(currentDate());
}

TEST(RemoteRelay, letsOnlySomeCommandsIn) {
    // Builds a command with a fixed query. The lifetime is counted in seconds from now, so -1 has
    // already expired.
    const auto request = [](const QString& method, const QString& path, std::optional<double> lifetime = {},
                            const QString& body = {}) {
        return RemoteRelay::request({.id = u"1"_s,
                                     .method = method,
                                     .path = path,
                                     .query = QMap<QString, QString>{{u"since"_s, u"7"_s}, {u"a"_s, u"b"_s}},
                                     .body = body,
                                     .expiresAt = lifetime ? std::optional(now() + *lifetime) : std::nullopt},
                                    {u"secret"_s});
    };
    // The method may be in small letters and the path may have doubled slashes. since is taken out
    // of the query, while a stays.
    const auto state = request(u"get"_s, u"/api//state"_s);
    ASSERT_TRUE(state);
    EXPECT_EQ(state->path, u"/api/state"_s);
    EXPECT_EQ(state->query, (QMap<QString, QString>{{u"a"_s, u"b"_s}}));
    EXPECT_TRUE(request(u"POST"_s, u"api/jobs/abc/cancel"_s, 119));
    for (const QString& path :
         {u"api/jobs/abc/cancel/x"_s, u"api/%2e/state"_s, u"api\\automatik"_s, u"pair"_s})
        EXPECT_FALSE(request(u"POST"_s, path, 60)) << path.toStdString();
    // A file download is not allowed this way, nor is a path with .. in it, even where it would
    // lead to an allowed one.
    for (const QString& path : {u"api/file"_s, u"api/../api/state"_s, u"health"_s, u""_s})
        EXPECT_FALSE(request(u"GET"_s, path)) << path.toStdString();
    // A command that changes something needs an expiry in the near future: 119 s passes above,
    // while 121 s, a past time and none at all are refused. NAN is false in every ordered
    // comparison, so the limits must be tested in a way that refuses it.
    for (const std::optional<double> lifetime : {std::optional<double>(), {-1}, {121}, {NAN}})
        EXPECT_FALSE(request(u"POST"_s, u"api/automatik"_s, lifetime));
    const auto body = [&](const QString& text) {
        return request(u"POST"_s, u"api/automatik"_s, 60, text)->body;
    };
    // The first text is the base64 form of the second. Both must arrive as the same body.
    EXPECT_EQ(body(u"eyJhIjoxfQ=="_s), R"({"a":1})");
    EXPECT_EQ(body(u"{\"a\":1}"_s), R"({"a":1})");
    // One character more than 65536.
    EXPECT_FALSE(request(u"POST"_s, u"api/automatik"_s, 60, QString(65537, u'{')));
}

class RemoteRelayTest : public testing::Test {
protected:
    RemoteRelayTest() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~RemoteRelayTest() override { Preferences::remove(u"app.language"_s); }

    // The relay needs the event loop of this thread, so events are processed before each look at
    // the condition.
    static bool soon(const std::function<bool()>& holds) {
        return eventually([&] {
            QCoreApplication::processEvents();
            return holds();
        });
    }
    QString status() const { return relay.status().value_or(LText()).en; }
    // Answers travel as base64 inside JSON; this gives back the bytes of one of them.
    QByteArray answer(const QString& id) {
        return QByteArray::fromBase64(
            QByteArray::fromStdString(account.results()[id]["bodyBase64"].get<std::string>()));
    }

    AccountServer account;
    const QString device = account.linkDevice();
    const TemporaryFolder folder;
    const std::shared_ptr<ShootingDay> day = std::make_shared<ShootingDay>(folder.path(), folder.path());
    const std::shared_ptr<RemoteRouter> router =
        std::make_shared<RemoteRouter>(day, RemoteAuth{u"secret"_s}, RemoteRouter::Options());
    // Declared last and so destroyed first. Its callback reads device through this, and it uses
    // the router and the account, which therefore have to outlive it.
    RemoteRelay relay{router, account.url(), [this] { return std::optional(device); }, account.client()};
};

TEST_F(RemoteRelayTest, followsAndSteersFromAnywhere) {
    relay.start();
    EXPECT_TRUE(soon([&] { return status() == "connected"_L1; })) << status().toStdString();
    EXPECT_TRUE(account.states().value(0)["state"]["serverTime"].is_number());
    day->setAutomatik(false);
    const QString id = day->insert({.name = u"A001"_s, .camera = u"A"_s});
    EXPECT_TRUE(soon([&] { return account.states().last()["state"]["cards"].size() == 1; }));

    // 716'800 bytes are 700 * 1024 and still pass, while one more is answered with 413. Neither
    // file is a real picture, so they come back unchanged and their size decides.
    TestFiles::write(folder.path(u"big.png"_s), QByteArray(716'801, 'x'));
    TestFiles::write(folder.path(u"fits.png"_s), QByteArray(716'800, 'x'));
    // The slash in the identifier must survive the way back, or the result could not be found
    // under a/1.
    account.sendCommand({{"id", "a/1"},
                         {"method", "POST"},
                         {"path", "/api/cards/" + id.toStdString() + "/start"},
                         {"expiresAt", now() + 60}});
    account.sendCommand({{"id", "2"}, {"method", "GET"}, {"path", "/api/file"}});
    for (const char* name : {"big", "fits"})
        account.sendCommand({{"id", name},
                             {"method", "GET"},
                             {"path", "api/still"},
                             {"query", {{"root", "card-1"}, {"path", std::string(name) + ".png"}}}});
    // Results are looked up by identifier, so the order in which the four commands are answered
    // doesn't matter.
    ASSERT_TRUE(soon([&] { return account.results().size() == 4; }));
    EXPECT_EQ(day->snapshot().jobs.value(0).phase, RemotePhase::preflight);
    EXPECT_TRUE(answer(u"a/1"_s).contains("preflight"));
    EXPECT_EQ(account.results()[u"2"_s]["status"], 403);
    EXPECT_EQ(answer(u"2"_s), "Not allowed from anywhere.");
    EXPECT_EQ(account.results()[u"big"_s]["status"], 413);
    EXPECT_EQ(answer(u"fits"_s).size(), 716'800);
}

TEST_F(RemoteRelayTest, switchedOffIsOff) {
    relay.stop(true);
    relay.start();
    EXPECT_TRUE(soon([&] { return status() == "connected"_L1; }));
    relay.stop(true);
    // The relay counts as stopped at once, before the account has heard of it.
    EXPECT_FALSE(relay.isRunning());
    account.sendCommand({{"id", "1"}, {"method", "GET"}, {"path", "api/state"}});
    // The last state says only that remote control is off, and carries no cards or jobs.
    EXPECT_TRUE(soon([&] { return account.states().last() == Json{{"remoteEnabled", false}}; }));
    // There is no event to wait for, so this gives a late answer or state the time to arrive and
    // be noticed.
    std::this_thread::sleep_for(500ms);
    EXPECT_TRUE(account.results().isEmpty());
    EXPECT_EQ(account.states().last(), (Json{{"remoteEnabled", false}}));
    relay.start();
    EXPECT_TRUE(soon([&] { return account.states().last()["remoteEnabled"] == true; }));
}

TEST_F(RemoteRelayTest, saysThatTheAccountIsGone) {
    relay.start();
    EXPECT_TRUE(soon([&] { return status() == "connected"_L1; }));
    // Only the next state is answered with 503. The change of automatik gives the relay something
    // to send, and after the error it must connect again by itself.
    account.answerNext(u"api/v1/devices/self/state"_s, {.status = 503});
    day->setAutomatik(false);
    EXPECT_TRUE(soon([&] { return status() == "Account server answers 503, retrying"_L1; }));
    EXPECT_TRUE(soon([&] { return status() == "connected"_L1; }));
    account.removeDevices();
    account.sendCommand({{"id", "1"}, {"method", "GET"}, {"path", "api/state"}});  // ends the poll
    EXPECT_TRUE(soon([&] { return status() == "Account: Mac not linked"_L1; }));
    // Unlike the 503, a missing device is final: the relay stops and does not try again.
    EXPECT_FALSE(relay.isRunning());
}

}  // namespace
