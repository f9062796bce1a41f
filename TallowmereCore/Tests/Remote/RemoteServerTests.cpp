/*
 * Runs a real RemoteServer and talks to it through Phone clients over network connections. Tests
 * that use the fixture's server call serve() first: it builds the day, the router and the server
 * on top of each other and starts it, after which port() tells where to connect. A Phone with the
 * token counts as paired, one without it as a stranger, and many tests turn on that difference
 * when places are short. Large files keep a download running long enough for something to happen
 * in the middle of it. The last tests cover restarting, ejecting a card and the announcement over
 * D-Bus.
 */
#include "TallowmereRemote/RemoteServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mount.h>

#include <QCoreApplication>
#include <QDBusObjectPath>
#include <QFile>

#include "Kit/Eventually.h"
#include "Kit/FakeService.h"
#include "Kit/Phone.h"
#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

class RemoteServerTest : public testing::Test {
protected:
    RemoteServerTest() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~RemoteServerTest() override { Preferences::remove(u"app.language"_s); }

    void serve(RemoteServer::Configuration configuration, const QString& card = {}) {
        // Without a card of its own, the temporary folder serves as both of the day's folders.
        day = std::make_shared<ShootingDay>(card.isEmpty() ? folder.path() : card, folder.path());
        router = std::make_shared<RemoteRouter>(day, RemoteAuth{token}, RemoteRouter::Options());
        // Port 0 lets the system pick a free one, so tests don't collide. The number in use is
        // known from the status once the server runs.
        configuration.port = 0;
        configuration.serviceName = serviceName;
        server = std::make_unique<RemoteServer>(router, configuration);
        server->start();
        ASSERT_EQ(server->status().kind, RemoteServer::Status::Kind::running);
    }
    quint16 port() const { return server->status().port; }

    // serve() copies this into the configuration, so a test that wants a name has to set it
    // before.
    QString serviceName;  // no test talks to the real network
    const QString token = RemoteAuth::generateToken();
    const TemporaryFolder folder;
    std::shared_ptr<ShootingDay> day;
    std::shared_ptr<RemoteRouter> router;
    // Declared last and so destroyed first, while the router, the day and the folder still exist.
    std::unique_ptr<RemoteServer> server;
};

TEST_F(RemoteServerTest, answersInOrderOnOneConnection) {
    serve({});
    Phone phone(port(), token);
    // All three requests are sent before the first answer is read, so the server has to queue them
    // and keep their order.
    phone.ask("GET", u"/api/roots"_s);
    phone.ask("HEAD", u"/health"_s);
    phone.ask("GET", u"/health"_s, "Connection: close\r\n");
    EXPECT_TRUE(phone.receive().body.startsWith("[{\"id\":\"card-1\""));
    // An answer to HEAD names the length of "ok" but brings no body. The argument tells receive()
    // not to wait for one.
    EXPECT_EQ(phone.receive(true).headers[u"content-length"_s], u"2"_s);
    const Phone::Answer last = phone.receive();
    EXPECT_EQ(last.body, "ok");
    EXPECT_EQ(last.headers[u"connection"_s], u"close"_s);
    EXPECT_TRUE(phone.isClosed());
}

TEST_F(RemoteServerTest, sendsFilesInPiecesAndParts) {
    serve({});
    // Three MiB and one byte: the odd byte makes sure that a last, incomplete piece is sent as
    // well.
    const TestFile clip{u"A b.mov"_s, 3 * (1 << 20) + 1};
    TestFiles::make(folder.path(), {clip});
    const QByteArray all = TestFiles::read(folder.path(clip.path));
    const QString path = u"/api/file?root=card-1&path=A%20b.mov"_s;
    Phone phone(port(), token);
    EXPECT_EQ(phone.get(path).body, all);
    const Phone::Answer part = phone.get(path, "Range: bytes=1000001-2100002\r\n");
    EXPECT_EQ(part.status, 206);
    // Both ends of a range are included: 2100002 - 1000001 + 1 = 1100002 bytes.
    EXPECT_EQ(part.body, all.mid(1000001, 1100002));
    phone.ask("HEAD", path);
    EXPECT_EQ(phone.receive(true).headers[u"content-length"_s], QString::number(clip.size));
    // Asked on the same connection, so a stray byte after the HEAD answer would garble this one.
    EXPECT_EQ(phone.get(u"/health"_s).body, "ok");
}

TEST_F(RemoteServerTest, aChangedFileEndsTheAnswer) {
    serve({});
    TestFiles::make(folder.path(), {{u"a.mov"_s, 80'000'000}});
    Phone phone(port(), token);
    phone.ask("GET", u"/api/file?root=card-1&path=a.mov"_s);
    // Reading a little first makes sure that the answer has begun before the file is replaced.
    phone.receiveBytes(1000);
    // The size stays the same while the date and the content change, so comparing sizes would not
    // notice it.
    TestFiles::make(folder.path(),
                    {{.path = u"a.mov"_s, .size = 80'000'000, .modified = currentDate(), .seed = 1}});
    // The length was promised in the header, so the server can only break off. 79'999'000 is about
    // what was left after the first 1000 bytes.
    EXPECT_LT(phone.receiveBytes(80'000'000).size(), 79'999'000);
}

TEST_F(RemoteServerTest, saysWhatIsWrongWithARequestEvenWhileItStillComes) {
    serve({});
    const struct {
        QByteArray request;
        int status;
    } cases[] = {
        {QByteArray(16385, 'x'), 431},
        {"POST / HTTP/1.1\r\nContent-Length: 5000000\r\n\r\n" + QByteArray(5'000'000, 'x'), 413},
        {"GET / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n", 501},
        {"nonsense\r\n\r\n", 400},
    };
    // These phones have no token and still don't get 401, so a malformed or oversized request is
    // turned down before anyone asks who sent it.
    for (const auto& [request, status] : cases) {
        Phone phone(port());
        phone.send(request);
        const Phone::Answer answer = phone.receive();
        EXPECT_EQ(answer.status, status);
        EXPECT_EQ(answer.body, "{\"error\":\"Invalid request.\"}");
    }
}

TEST_F(RemoteServerTest, answersAPhoneThatHasEndedItsSide) {
    serve({});
    const quint64 revision = day->snapshot().revision;
    Phone phone(port(), token);
    // The revision is the current one, so this request would normally be held until something
    // changes.
    phone.ask("GET", u"/api/state?since=%1"_s.arg(revision));
    phone.endSending();
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(phone.receive().body.contains("\"revision\":"));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);  // it may as well have gone
    EXPECT_TRUE(phone.isClosed());
}

TEST_F(RemoteServerTest, strangersKeepNoPhoneOut) {
    serve({});
    // The lists keep the phones alive; a Phone that went out of scope would give its place back
    // and prove nothing.
    QList<std::shared_ptr<Phone>> silent;
    for (int i = 0; i < 60; ++i) silent << std::make_shared<Phone>(port());
    QList<std::shared_ptr<Phone>> phones;
    // By the end 60 + 20 + 40 connections have been opened. Each paired phone must get in although
    // strangers came before it, and more of them follow after each.
    for (int i = 0; i < 20; ++i) {
        phones << std::make_shared<Phone>(port(), token);
        EXPECT_EQ(phones.last()->get(u"/api/state"_s).status, 200) << i;
        silent << std::make_shared<Phone>(port()) << std::make_shared<Phone>(port());
    }
    // Those that are paired keep their places.
    for (const auto& phone : phones) EXPECT_EQ(phone->get(u"/api/state"_s).status, 200);
}

TEST_F(RemoteServerTest, manyStrangersMakeRoomForAPhoneThatWasPaired) {
    serve({});
    EXPECT_EQ(Phone(port(), token).get(u"/api/state"_s).status, 200);
    // Connects but asks nothing yet, so its connection has shown no token while the strangers
    // crowd in. It must still be served afterwards, because a phone from the same device was
    // paired just before.
    Phone returned(port(), token);
    QList<std::shared_ptr<Phone>> silent;
    // The last argument sets the device, so these 38 strangers appear as different ones.
    for (int device = 2; device < 40; ++device) silent << std::make_shared<Phone>(port(), QString(), device);
    EXPECT_EQ(Phone(port(), token).get(u"/api/state"_s).status, 200);
    EXPECT_EQ(returned.get(u"/api/state"_s).status, 200);
    // A phone that is not paired yet gets in, too.
    EXPECT_EQ(Phone(port(), token, 50).get(u"/api/state"_s).status, 200);
}

TEST_F(RemoteServerTest, aPhoneThatNoLongerWaitsFreesItsPlace) {
    // With two places, waits left behind by earlier rounds would block the third round if they
    // were not given up.
    serve({.maxConnections = 2});
    const quint64 revision = day->snapshot().revision;
    for (int i = 0; i < 6; ++i) {
        ASSERT_TRUE(eventually(
            [&] {
                // Lives for one attempt: leaving the lambda closes the connection while its
                // request for the state is still waiting. Freeing the place can take a moment,
                // hence the repeated attempts.
                Phone phone(port(), token);
                if (phone.get(u"/api/roots"_s).status != 200) return false;
                phone.ask("GET", u"/api/state?since=%1"_s.arg(revision));  // and it goes
                return true;
            },
            2s))
            << i;
    }
}

TEST_F(RemoteServerTest, downloadsEndWhenLookingAtClipsIsSwitchedOff) {
    serve({});
    TestFiles::make(folder.path(), {{u"a.mov"_s, 80'000'000}});
    Phone phone(port(), token);
    phone.ask("GET", u"/api/file?root=card-1&path=a.mov"_s);
    EXPECT_EQ(phone.receiveBytes(1'000'000).size(), 1'000'000);
    router->setOptions({.allowBrowse = false});
    // 79 million bytes are still to come. The limit of 70 million leaves room for what was already
    // on its way when the switch was turned.
    EXPECT_LT(phone.receiveBytes(80'000'000).size(), 70'000'000);
}

TEST_F(RemoteServerTest, unfinishedRequestsAndPhonesThatTakeNothingLoseTheirPlace) {
    // The three places go to a phone that says nothing, one that sends a byte at a time and one
    // that doesn't read its download.
    serve({.maxConnections = 3, .patience = 0.5});
    TestFiles::make(folder.path(), {{u"a.mov"_s, 80'000'000}});
    Phone silent(port());
    Phone slow(port());
    Phone gone(port(), token);
    gone.ask("GET", u"/api/file?root=card-1&path=a.mov"_s);
    EXPECT_TRUE(Phone(port()).isClosed());  // no place is left, and it is told nothing
    const auto start = std::chrono::steady_clock::now();
    // All 40 bytes would take two seconds, but send() has to fail within 1.5. Patience therefore
    // can't start anew with each byte that arrives.
    for (int i = 0; i < 40 && slow.send("x"); ++i) std::this_thread::sleep_for(50ms);  // never whole
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1500ms);
    EXPECT_TRUE(silent.isClosed());
    // All three are open at the same time, so this succeeds only when each of the three places is
    // free again, the download's included.
    EXPECT_TRUE(eventually([&] {
        Phone a(port()), b(port()), c(port());
        return a.get(u"/health"_s).status == 200 && b.get(u"/health"_s).status == 200 &&
               c.get(u"/health"_s).status == 200;
    }));
    EXPECT_LT(gone.receiveBytes(80'000'000).size(), 80'000'000);
}

TEST_F(RemoteServerTest, aNewTokenThrowsEveryPhoneOut) {
    serve({});
    Phone phone(port(), token);
    EXPECT_EQ(phone.get(u"/api/state"_s).status, 200);
    // Kept to compare the number of links: a new token changes what they carry, not the addresses
    // they lead to.
    const auto old = server->pairingURLs();
    server->rotateToken(u"new"_s);
    EXPECT_TRUE(phone.isClosed());
    EXPECT_EQ(Phone(port(), token).get(u"/api/state"_s).status, 401);
    EXPECT_EQ(Phone(port(), u"new"_s).get(u"/api/state"_s).status, 200);
    for (const QUrl& link : server->pairingURLs()) EXPECT_TRUE(link.toString().endsWith("/pair?k=new"_L1));
    EXPECT_EQ(server->pairingURLs().size(), old.size());
}

TEST_F(RemoteServerTest, phonesThatWerePairedMeanwhileGetTheLastingToken) {
    serve({});
    // Both tokens are valid now. A phone that comes with the interim one is handed the cookie for
    // the lasting one, and a phone that has the lasting one gets no cookie.
    router->setAuth({token, u"interim"_s});
    const auto cookieFor = [&](const QString& own) {
        const Phone::Answer answer = Phone(port(), own).get(u"/api/state"_s);
        EXPECT_EQ(answer.status, 200);
        return answer.headers.value(u"set-cookie"_s);
    };
    EXPECT_EQ(cookieFor(u"interim"_s), router->auth().sessionCookie());
    EXPECT_EQ(cookieFor(token), QString());
}

// Whose answers wait for the main thread, which is just about to stop the server.
class Stuck : public ShootingDay {
public:
    using ShootingDay::ShootingDay;
    RemoteState snapshot() override {
        // Set before blocking, so the test can tell that the request has reached the backend.
        isAsked = true;
        std::unique_lock guard(lock);
        // The predicate keeps the thread here through spurious wakeups and lets calls that come
        // after release() pass at once.
        released.wait(guard, [&] { return isReleased; });
        return ShootingDay::snapshot();
    }
    void release() {
        // Changing the flag under the lock keeps a thread that is just about to wait from missing
        // the notification.
        const std::lock_guard guard(lock);
        isReleased = true;
        released.notify_all();
    }
    std::atomic<bool> isAsked = false;

private:
    std::mutex lock;
    std::condition_variable released;
    bool isReleased = false;
};

TEST_F(RemoteServerTest, stoppingWaitsForNobodyAndItStartsAgain) {
    // This test doesn't call serve(): it needs a backend that blocks and two servers that share
    // one router.
    const auto stuck = std::make_shared<Stuck>(folder.path(), folder.path());
    const auto router = std::make_shared<RemoteRouter>(stuck, RemoteAuth{token}, RemoteRouter::Options());
    RemoteServer first(router, {.port = 0, .serviceName = {}});
    first.start();
    const quint16 port = first.status().port;
    Phone phone(port, token);
    phone.ask("GET", u"/api/state"_s);
    // From here on one answer is stuck in snapshot(), and stop() must not wait for it.
    EXPECT_TRUE(eventually([&] { return stuck->isAsked.load(); }));

    RemoteServer second(router, {.port = port, .serviceName = {}});
    // The first server still holds the port. Failing is reported through the status, and the same
    // object can be started again later.
    second.start();
    EXPECT_EQ(second.status().message.en,
              u"Port %1 is already in use. Is Vasterline running twice?"_s.arg(port));
    const auto start = std::chrono::steady_clock::now();
    first.stop();
    EXPECT_EQ(first.status().kind, RemoteServer::Status::Kind::stopped);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 500ms);
    EXPECT_TRUE(phone.isClosed());
    // With nobody listening, the Phone can't connect and its constructor throws.
    EXPECT_THROW(Phone{port}, std::runtime_error);
    second.start();
    EXPECT_EQ(second.status().kind, RemoteServer::Status::Kind::running);
    // The health check needs no snapshot, so it answers although the backend is still blocked.
    EXPECT_EQ(Phone(port).get(u"/health"_s).body, "ok");
    // Without this the blocked thread would wait forever.
    stuck->release();
}

TEST_F(RemoteServerTest, aCardCanBeEjectedWhileItPlays) {
    NEEDS_DISKS();
    // 256 MiB, enough for the clip of 200 million bytes.
    TestDrive card({.name = u"A001"_s, .size = 256 << 20});
    TestFiles::make(card.path(), {{u"a.mov"_s, 200'000'000}});
    serve({}, card.path());
    Phone phone(port(), token);
    phone.ask("GET", u"/api/file?root=card-1&path=a.mov"_s);
    EXPECT_EQ(phone.receiveBytes(1'000'000).size(), 1'000'000);
    // Reading a piece takes a moment, and whoever ejects a card tries again.
    EXPECT_TRUE(eventually([&] { return umount(card.path().toLocal8Bit().constData()) == 0; }, 2s));
    // A busy file system can't be unmounted, so the server must let go of the file between pieces.
    // The download then ends short of the 199 million bytes that were left.
    EXPECT_LT(phone.receiveBytes(200'000'000).size(), 199'000'000);
    Phone other(port(), token);
    EXPECT_EQ(other.get(u"/api/file?root=card-1&path=a.mov"_s).status, 404);
}

TEST_F(RemoteServerTest, tellsTheNetworkOfItself) {
    std::mutex lock;
    QStringList calls;
    int entries = 0;
    // Stands in for Avahi on D-Bus and records the calls. The lock guards calls and entries, which
    // the handler and the test both use.
    const FakeService avahi(u"org.freedesktop.Avahi"_s, [&](const QDBusMessage& call) {
        const std::lock_guard guard(lock);
        calls << call.member();
        if (call.member() == "GetHostNameFqdn"_L1) return call.createReply(u"studio.local"_s);
        if (call.member() == "EntryGroupNew"_L1)
            return call.createReply(QVariant::fromValue(QDBusObjectPath(u"/entry"_s)));
        if (call.member() == "AddService"_L1) {
            // Argument 3 is the service name, behind interface, protocol and flags, as the
            // signature shows.
            calls << call.signature() << call.arguments()[3].toString();
            ++entries;
        }
        // After the first AddService the state is 3, a collision, so the server has to ask for
        // another name and add itself again. With two entries it is 2, established.
        if (call.member() == "GetState"_L1)
            return call.createReply(entries == 1 ? 3 : 2);  // the name is taken
        if (call.member() == "GetAlternativeServiceName"_L1)
            return call.createReply(call.arguments()[0].toString() + u" #2"_s);
        return call.createReply();
    });
    serviceName = u"Vasterline"_s;
    serve({});
    EXPECT_TRUE(eventually([&] {
        // The test's own thread has to run the event loop, or Qt events meant for it would not be
        // delivered while it waits.
        QCoreApplication::processEvents();
        const std::lock_guard guard(lock);
        return entries == 2 && calls.last() == "GetState"_L1;
    }));
    EXPECT_EQ(server->pairingURLs().last(),
              QUrl(u"http://studio.local:%1/pair?k=%2"_s.arg(port()).arg(token)));
    const std::lock_guard guard(lock);
    EXPECT_THAT(calls, testing::IsSupersetOf({u"iiussssqaay"_s, u"Vasterline"_s, u"Vasterline #2"_s}));
}

}  // namespace
