/*
 * Hands hand-built requests straight to a RemoteRouter, with no socket between, and checks
 * statuses, JSON bodies and the long wait for a new revision. The fixture's request() makes a
 * paired phone's request, ask() passes it to the router, and body(), error() and state() decode
 * what comes back. A ShootingDay stands behind the router, and the tests change it directly to see
 * the change in the next answer. GoogleTest builds a new fixture for each test, so new options or
 * a new token don't carry over. The last two tests work with threads, because state() blocks while
 * nothing has changed.
 */
#include "TallowmereRemote/RemoteRouter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

class RemoteRouterTest : public testing::Test {
protected:
    // Messages are compared word for word and the state JSON ends with the language, so the
    // language is pinned here and removed again afterwards.
    RemoteRouterTest() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~RemoteRouterTest() override { Preferences::remove(u"app.language"_s); }

    HTTPRequest request(const QString& method, const QString& path, const QByteArray& body = {}) const {
        HTTPRequest request{method, path.section(u'?', 0, 0), {}, {}, body};
        // Takes one query pair: "/x?since=5" gives the path "/x" and query["since"] = "5". The
        // value is everything behind the first equals sign and is not percent-decoded, so a second
        // pair would end up inside it.
        if (path.contains(u'?'))
            request.query[path.section(u'?', 1).section(u'=', 0, 0)] = path.section(u'=', 1);
        // The cookie matches the token the fixture's router is built with. A POST also needs the
        // second header, so tests that want a refusal take one of the two away.
        request.headers = {{u"cookie"_s, u"tm_session=secret"_s}, {u"x-tallowmere"_s, u"1"_s}};
        return request;
    }
    HTTPResponse ask(const QString& method, const QString& path, const QByteArray& body = {}) {
        return router->handle(request(method, path, body));
    }
    // std::get throws if the response holds something other than bytes, so this suits answers that
    // are made in memory.
    static QByteArray body(const HTTPResponse& response) { return std::get<QByteArray>(response.body); }
    // Gives "none" when the answer has no error key, so that a request that unexpectedly succeeds
    // shows up as a readable mismatch.
    static QString error(const HTTPResponse& response) {
        return fromJSON<QString>(parseJSON(body(response)).value("error", Json(u"none"_s.toStdString())));
    }
    static RemoteState state(const HTTPResponse& response) {
        return fromJSON<RemoteState>(parseJSON(body(response)), DateForm::iso8601);
    }

    // Members are built from top to bottom and destroyed in reverse, so the folder has to stand
    // before the day that uses its path.
    const TemporaryFolder folder;
    const std::shared_ptr<ShootingDay> day = std::make_shared<ShootingDay>(folder.path(), folder.path());
    // Five seconds is well above the two seconds the last test allows, so there only the phone's
    // going can have ended the wait in time.
    const std::shared_ptr<RemoteRouter> router = std::make_shared<RemoteRouter>(
        day, RemoteAuth{u"secret"_s}, RemoteRouter::Options{.longPollTimeout = 5});
};

// One request without headers is reused with changing paths: the page, the manifest and the health
// check answer it, while the state needs a token.
TEST_F(RemoteRouterTest, servesThePageToAnybodyAndPairsWithTheToken) {
    HTTPRequest stranger = request(u"GET"_s, u"/"_s);
    stranger.headers.clear();
    EXPECT_TRUE(body(router->handle(stranger)).contains("Vasterline"));
    stranger.path = u"/manifest.webmanifest"_s;
    const QByteArray manifest = body(router->handle(stranger));
    EXPECT_EQ(manifest.size(), 141);
    EXPECT_EQ(parseJSON(manifest).size(), 6u);
    stranger.path = u"/health"_s;
    EXPECT_EQ(body(router->handle(stranger)), "ok");
    stranger.path = u"/api/state"_s;
    EXPECT_EQ(router->handle(stranger).status, 401);

    stranger.path = u"/pair"_s;
    EXPECT_EQ(router->handle(stranger).status, 401);
    stranger.query[u"k"_s] = u"secret"_s;
    const HTTPResponse paired = router->handle(stranger);
    EXPECT_EQ(paired.status, 302);
    // Max-Age is one year in seconds: 365 * 86400 = 31536000. Contains lets the response carry
    // other headers as well.
    EXPECT_THAT(
        paired.headers,
        testing::Contains(HTTPResponse::Header{
            u"Set-Cookie"_s, u"tm_session=secret; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict"_s}));
    // The query still holds the old token, so the 401 shows that a new token counts from the next
    // request on.
    router->setAuth({u"new"_s});
    EXPECT_EQ(router->handle(stranger).status, 401);
}

// Each request here breaks more than one rule where it can, and the answer tells which check comes
// first: session, then header, then route.
TEST_F(RemoteRouterTest, refusesInOrder) {
    const auto without = [&](const QString& header, HTTPRequest request) {
        request.headers.remove(header);
        return router->handle(request).status;
    };
    // GET on this path is open to strangers, but a POST without the cookie is refused before the
    // route is looked at.
    EXPECT_EQ(without(u"cookie"_s, request(u"POST"_s, u"/health"_s)), 401);
    EXPECT_EQ(without(u"x-tallowmere"_s, request(u"POST"_s, u"/nowhere"_s)), 403);
    EXPECT_EQ(error(ask(u"POST"_s, u"/health"_s)), u"Nicht gefunden."_s);
    EXPECT_EQ(ask(u"GET"_s, u"/api/jobs/J/start-now"_s).status, 404);

    EXPECT_EQ(error(ask(u"POST"_s, u"/api/jobs/J/pause"_s)), u"Unbekannte Aktion."_s);
    // The same request got the answer for an unknown action a moment ago. Now the switch answers,
    // so it is checked before the action's name.
    router->setOptions({.allowControl = false, .allowBrowse = false});
    EXPECT_EQ(error(ask(u"POST"_s, u"/api/jobs/J/pause"_s)),
              u"Control from the phone is turned off on the Mac."_s);
    // Without a body this gives 400 while control is allowed, as the next test shows. The 409
    // means the switch is asked before the body is parsed.
    EXPECT_EQ(ask(u"POST"_s, u"/api/automatik"_s).status, 409);
    EXPECT_EQ(error(ask(u"GET"_s, u"/api/roots"_s)), u"Browsing raw files is turned off on the Mac."_s);
    // Doubled and trailing slashes don't matter, and the state can still be read while control is
    // off.
    EXPECT_FALSE(state(ask(u"GET"_s, u"/api//state/"_s)).canControl);
}

TEST_F(RemoteRouterTest, steersTheQueueAndSaysWhyNot) {
    day->setAutomatik(false);
    const QString id = day->insert({.name = u"A001"_s, .camera = u"A"_s});
    const QString start = u"/api/cards/%1/start"_s.arg(id);
    // These pass through two rounds of escapes: "a\\\\b" is a\\b in the JSON and a\b as a name,
    // and "a\\tb" becomes a name with a tab. The last one has 41 characters. A newline at the end
    // is refused, although the spaces around " A " are accepted below.
    for (const char* name : {"", "  ", "a/b", "a:b", "a\\\\b", "a..b", ".a", "a\\tb", "a\\n",
                             "12345678901234567890123456789012345678901"})
        EXPECT_EQ(error(ask(u"POST"_s, start, "{\"cameraName\":\"" + QByteArray(name) + "\"}")),
                  u"Invalid camera name."_s)
            << name;
    // A list instead of an object, a text where a yes or no belongs, a mode that doesn't exist and
    // JSON that breaks off all get the same message.
    for (const char* broken : {"[]", "{\"eject\":\"yes\"}", "{\"mode\":\"later\"}", "{"})
        EXPECT_EQ(error(ask(u"POST"_s, start, broken)), u"Invalid data."_s) << broken;
    EXPECT_EQ(
        state(ask(u"POST"_s, start, R"({"cameraName":" A ","eject":true,"new":1})")).jobs.value(0).phase,
        RemotePhase::preflight);
    EXPECT_EQ(error(ask(u"POST"_s, start)), u"A copy is already running."_s);
    EXPECT_EQ(ask(u"POST"_s, u"/api/cards/X/start"_s).status, 404);
    EXPECT_EQ(ask(u"POST"_s, u"/api/jobs/%1/cancel"_s.arg(id)).status, 409);
    // There is no report while the copy runs; after advance(100) the same path delivers one that
    // names the card.
    EXPECT_EQ(ask(u"GET"_s, u"/api/jobs/%1/report"_s.arg(id)).status, 404);
    day->advance(100);
    EXPECT_TRUE(body(ask(u"GET"_s, u"/api/jobs/%1/report"_s.arg(id))).contains("A001"));

    EXPECT_EQ(ask(u"POST"_s, u"/api/automatik"_s).status, 400);
    EXPECT_TRUE(state(ask(u"POST"_s, u"/api/automatik"_s, R"({"enabled":true})")).automatik);
    const QString next = day->insert({.name = u"A002"_s, .camera = u"A"_s});
    EXPECT_EQ(state(ask(u"POST"_s, u"/api/jobs/%1/stop-countdown"_s.arg(next))).cards.size(), 1);
}

TEST_F(RemoteRouterTest, writesKeysInOrderAndDatesAsText) {
    // The revision is 1 because the day is fresh. The quote before 20 proves that the date is
    // written as text and not as a number.
    const QByteArray text = body(ask(u"GET"_s, u"/api/state"_s));
    EXPECT_TRUE(text.startsWith("{\"revision\":1,\"serverTime\":\"20")) << text.constData();
    EXPECT_TRUE(text.endsWith("\"messages\":[],\"language\":\"en\"}")) << text.constData();
}

// A backend that counts how often it is asked.
class Counting : public ShootingDay {
public:
    using ShootingDay::ShootingDay;
    // Counts before passing the call on. The counter is atomic because the waiting threads below
    // can get here at the same time.
    RemoteState snapshot() override {
        ++count;
        return ShootingDay::snapshot();
    }
    std::atomic<int> count = 0;
};

// This router hides the fixture's, so that its looks at the backend can be counted.
TEST_F(RemoteRouterTest, phonesThatWaitShareTheirLooks) {
    const auto counting = std::make_shared<Counting>(folder.path(), folder.path());
    RemoteRouter router(counting, {u"secret"_s}, {});
    const quint64 revision = router.state({}).revision;
    std::atomic<int> answered = 0;
    std::vector<std::jthread> phones;
    for (int i = 0; i < 10; ++i)
        phones.emplace_back([&] {
            if (router.state(revision).revision == revision + 1) ++answered;
        });
    std::this_thread::sleep_for(1s);
    EXPECT_EQ(answered, 0);
    // One look for the first revision, one for each of the ten phones as it arrives, and six more
    // for the second of waiting: 17 in all. Phones that each polled on their own would soon exceed
    // that.
    EXPECT_LE(counting->count, 1 + 10 + 6);
    const auto start = std::chrono::steady_clock::now();
    counting->setAutomatik(false);
    // Destroying a jthread joins it, so all ten have finished before answered is read, and the
    // time below includes the slowest.
    phones.clear();
    EXPECT_EQ(answered, 10);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 450ms);
}

TEST_F(RemoteRouterTest, aPhoneThatHasGoneOrTheTimeLimitEndsTheWait) {
    const quint64 revision = router->state({}).revision;
    std::atomic<bool> hasGone = false;
    const auto start = std::chrono::steady_clock::now();
    const std::jthread phone([&] {
        std::this_thread::sleep_for(100ms);
        hasGone = true;
    });
    // The unchanged revision is a regular answer: giving up the wait is no error.
    EXPECT_EQ(router->state(revision, [&] { return hasGone.load(); }).revision, revision);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
    router->setOptions({.longPollTimeout = 0.3, .longPollInterval = 0.05});
    // The clock is not restarted, so the three seconds cover both waits.
    EXPECT_EQ(router->state(revision).revision, revision);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
}

}  // namespace
