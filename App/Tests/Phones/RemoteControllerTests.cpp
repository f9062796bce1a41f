/*
 * Lets phones reach a controller in both ways there are: directly over HTTP with a token, and
 * through the account's relay. The token passes from the preferences, a file or the keyring to the
 * server, which puts it into the link for the phone and turns away requests with another one. For
 * the relay, the client is first linked to a local account server, then the controller is told and
 * connects. Preferences and the token file are shared by all tests in the process, so the fixture
 * cleans up after each test, and token tests start by forgetting the old token.
 */
#include "Model/RemoteController.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QUrlQuery>

#include "Files/AppPaths.h"
#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Kit/Phone.h"
#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

using Kind = RemoteServer::Status::Kind;

class RemoteControllerTests : public testing::Test {
protected:
    // Preferences outlive the fixture. A switch left on would start the server in the next test as
    // soon as it calls apply().
    ~RemoteControllerTests() override {
        for (const char* name : {"enabled", "allowControl", "allowBrowse", "fromAnywhere", "push", "token"})
            Preferences::remove(QString("remote.") + name);
        Preferences::remove("account.distrusted.vasterline.phones");
    }

    // What an earlier test has left, once all of it is written.
    void forgetToken() {
        // Loading first lets writes that are still under way finish. If the file were removed
        // before that, a late write could bring the old token back.
        bool isDone = false;
        PhoneToken last("vasterline.phones");
        last.load([&](const QString&) { isDone = true; });
        happens([&] { return isDone; });
        QFile::remove(tokenFile);
        Preferences::remove("account.distrusted.vasterline.phones");
    }

    // Port 0 lets the system choose a free one, which status() then reports. The fixed address
    // keeps the links on this computer whatever network it is in.
    std::unique_ptr<RemoteController> start(quint16 port = 0) {
        auto remote = std::make_unique<RemoteController>(
            client, RemoteController::Network{.server = {.port = port, .serviceName = {}},
                                              .addresses = [] { return QStringList{"127.0.0.1"}; }});
        remote->setBackend(day);
        remote->apply();
        return remote;
    }
    // The temporary jthread joins at the end of the statement, so the client is linked when this
    // returns, though the calls themselves ran off the test's thread.
    void link() {
        std::jthread([&] {
            const QUrl back = account.confirmLink(client->beginLink("Set").value());
            client->finishLink(AccountClient::linkCode(back).value());
        });
    }
    static bool runs(const RemoteController& remote) {
        return happens([&] { return remote.status() && remote.status()->kind == Kind::running; });
    }
    // The token in the code that the phone scans.
    static QString tokenOf(const RemoteController& remote) {
        happens([&] { return !remote.urls().isEmpty(); });
        return QUrlQuery(remote.urls().value(0)).queryItemValue("k");
    }

    const QString tokenFile = AppPaths::support() + "/vasterline.phones.token";
    const TemporaryFolder folder;
    const std::shared_ptr<ShootingDay> day = std::make_shared<ShootingDay>(folder.path(), folder.path());
    AccountServer account;
    const std::shared_ptr<AccountClient> client = std::make_shared<AccountClient>(
        account.url(), account.client(), std::make_unique<TokenStore>("phones.test.account"));
};

}  // namespace

TEST_F(RemoteControllerTests, LetsPhonesInTheWiFiIn) {
    const auto remote = start();
    EXPECT_EQ(remote->status()->kind, Kind::stopped);
    remote->setEnabled(true);
    EXPECT_FALSE(remote->status());  // it waits for the keyring
    ASSERT_TRUE(runs(*remote));
    const quint16 port = remote->status()->port;
    const QString token = tokenOf(*remote);
    EXPECT_EQ(Phone(port, token).get("/api/state").status, 200);
    EXPECT_EQ(Phone(port, token).get("/api/roots").status, 200);
    // This takes effect on the running server: the token is still good, but browsing is refused
    // with 409 rather than 401.
    remote->setAllowBrowse(false);
    EXPECT_EQ(Phone(port, token).get("/api/roots").status, 409);

    // A second program on the same port says why it does not run, and tries again when it is asked to.
    const auto second = start(port);
    EXPECT_TRUE(happens([&] { return second->status() && second->status()->kind == Kind::failed; }));
    EXPECT_TRUE(second->status()->message.en.contains("already in use"));
    EXPECT_TRUE(second->urls().isEmpty());

    remote->newToken();
    // The old token is invalid as soon as newToken() returns, without a restart of the server.
    EXPECT_EQ(Phone(port, token).get("/api/state").status, 401);
    EXPECT_NE(tokenOf(*remote), token);
    remote->setEnabled(false);
    EXPECT_TRUE(remote->urls().isEmpty());
    EXPECT_THROW(Phone{port}, std::runtime_error);
    // Switching off the first controller has changed the shared preference. The second notices it
    // only in apply(), and goes from failed to stopped without trying the port, free though it is.
    second->apply();
    EXPECT_EQ(second->status()->kind, Kind::stopped);
}

TEST_F(RemoteControllerTests, PhonesStayPairedOverARestart) {
    forgetToken();
    // Each call makes a new PhoneToken, as a restart of the application does, so only what has
    // been stored can come back.
    const auto load = [] {
        std::optional<QString> token;
        PhoneToken("vasterline.phones").load([&](const QString& found) { token = found; });
        happens([&] { return token.has_value(); });
        return *token;
    };
    Keyring keyring;
    Preferences::set("remote.token", u"of an older version"_s);
    EXPECT_EQ(load(), "of an older version");
    // The first load moves the token out of the preferences. The second load below has to find it
    // in its new place.
    EXPECT_EQ(Preferences::string("remote.token"), std::nullopt);
    EXPECT_EQ(load(), "of an older version");

    keyring.lock();
    // A locked keyring yields a makeshift token, which must not replace the stored one: after
    // unlocking, the old one is back.
    EXPECT_EQ(load().size(), 43);  // for this run
    keyring.unlock();
    EXPECT_EQ(load(), "of an older version");

    // Signed out while the keyring could not forget it.
    keyring.lock();
    PhoneToken("vasterline.phones").replace("new");
    EXPECT_EQ(load().size(), 43);
    keyring.unlock();
    const QString next = load();
    // The length tells the three candidates apart: "new" has 3 characters and "of an older
    // version" has 19, so 43 means a fresh token. The one that was signed out must not return. The
    // next line shows that the fresh one is kept.
    EXPECT_EQ(next.size(), 43);
    EXPECT_EQ(load(), next);

    // Once the keyring opens, the phones of before are in again.
    keyring.lock();
    QStringList given;
    PhoneToken waiting("vasterline.phones", 100ms);
    // The callback can run more than once: first with the makeshift token, then with the stored
    // one when the keyring opens. What it captures has to live as long as the PhoneToken.
    waiting.load([&](const QString& found) { given << found; });
    EXPECT_TRUE(happens([&] { return given.size() == 1; }));
    EXPECT_NE(given[0], next);
    keyring.unlock();
    EXPECT_TRUE(happens([&] { return given.size() == 2; }));
    EXPECT_EQ(given.value(1), next);
}

TEST_F(RemoteControllerTests, PhonesStayPairedWithoutAKeyring) {
    forgetToken();
    // Hands back the PhoneToken too, because replace() is called on the first one later. Where
    // only the second value is used, the object is gone at the end of the statement.
    const auto start = [] {
        auto token = std::make_unique<PhoneToken>("vasterline.phones");
        std::optional<QString> given;
        token->load([&](const QString& found) { given = found; });
        happens([&] { return given.has_value(); });
        return std::pair(std::move(token), *given);
    };
    const auto [token, first] = start();
    EXPECT_EQ(first.size(), 43);
    // The token is given out before its file is written, so the file has to be waited for.
    ASSERT_TRUE(happens([&] { return QFile::exists(tokenFile); }));
    EXPECT_EQ(QFile::permissions(tokenFile) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    EXPECT_EQ(start().second, first);
    token->replace("new");
    EXPECT_TRUE(happens([&] { return QFile::exists(tokenFile); }));
    EXPECT_EQ(start().second, "new");
    // Where there is a keyring by now, it lies there.
    const Keyring keyring;
    // The first start with a keyring moves the token there and deletes the file. The one after it
    // can only have the token from the keyring.
    EXPECT_EQ(start().second, "new");
    EXPECT_FALSE(QFile::exists(tokenFile));
    EXPECT_EQ(start().second, "new");
}

TEST_F(RemoteControllerTests, LetsPhonesInFromAnywhere) {
    const auto remote = start();
    remote->setFromAnywhere(true);
    // The switch alone is not enough: without a linked account there is no relay and no status.
    EXPECT_FALSE(remote->relayStatus());
    link();
    // The client was linked behind the controller's back, so the controller has to be told before
    // it connects.
    remote->accountChanged();
    const auto says = [&](const QString& text) {
        return happens([&] { return remote->relayStatus() && remote->relayStatus()->en == text; });
    };
    EXPECT_TRUE(says("connected"));

    // The server has thrown this computer out. After linking anew it is there again.
    account.removeDevices();
    account.sendCommand({{"id", "1"}, {"method", "GET"}, {"path", "api/state"}});
    EXPECT_TRUE(says("Account: Mac not linked"));
    link();
    remote->accountChanged();
    EXPECT_TRUE(says("connected"));
    remote->setFromAnywhere(false);
    EXPECT_FALSE(remote->relayStatus());
    // The server is told as well, so that it does not go on taking this computer for reachable.
    // The message is sent after the switch returns.
    EXPECT_TRUE(happens([&] { return account.states().last() == Json{{"remoteEnabled", false}}; }));
}

TEST_F(RemoteControllerTests, PairsAPhoneByACodeThatWorksOnce) {
    account.addPhone({{"id", "old"}, {"name", "Ada"}});
    link();
    bool isOn = false;
    // The condition is asked at each start(). While it is false, start() does nothing.
    PhonePairing pairing(
        client, [&] { return isOn; }, 100ms);
    pairing.start();
    EXPECT_FALSE(pairing.isRunning());
    isOn = true;

    // The server answers late: the phone that was there before is no new one.
    account.answerNext("api/v1/devices/self/phones", {.status = 503});
    pairing.start();
    EXPECT_TRUE(happens([&] { return pairing.codeError().has_value(); }));
    EXPECT_TRUE(happens([&] { return pairing.code().has_value(); }));
    EXPECT_FALSE(pairing.newPhone());
    EXPECT_EQ(pairing.phones().size(), 1);

    account.addPhone({{"id", "new"}});
    // The new phone ends the pairing by itself. The code is dropped here and cancelled on the
    // server, exactly once.
    EXPECT_TRUE(happens([&] { return !pairing.isRunning(); }));
    EXPECT_EQ(pairing.newPhone()->id, "new");
    EXPECT_FALSE(pairing.code());
    const auto cancelled = [&] { return account.calls("api/v1/devices/self/pair-code/cancel").size(); };
    EXPECT_TRUE(happens([&] { return cancelled() == 1; }));

    pairing.signOut("new");
    EXPECT_TRUE(happens([&] { return pairing.phones().size() == 1; }));
    EXPECT_FALSE(pairing.newPhone());

    // Whoever stops before the code has come leaves none behind.
    account.answerNext("api/v1/devices/self/phones", {.status = 503, .delay = 300ms});
    pairing.start();
    pairing.stop();
    pairing.start();
    EXPECT_TRUE(happens([&] { return pairing.code().has_value(); }));
    pairing.stop();
    // Each code that was made must have been cancelled. The counts are compared with each other
    // because it depends on the timing whether the first start got as far as asking for a code.
    EXPECT_TRUE(
        happens([&] { return cancelled() == account.calls("api/v1/devices/self/pair-code").size(); }));
}
