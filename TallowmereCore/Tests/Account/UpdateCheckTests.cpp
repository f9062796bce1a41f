/*
 * Asks a test server for update feeds and checks which of them UpdateCheck offers. The path runs
 * from fetch(), which tries the account server and then the older one, to newer(), which judges a
 * feed by build, version, system and download address, and on to the notes that are shown. Both
 * server addresses and the language come from Preferences, so the fixture sets the addresses
 * before each test and removes all three entries afterwards.
 */
#include "Account/UpdateCheck.h"

#include <gtest/gtest.h>

#include "Kit/AccountServer.h"
#include "Platform/Preferences.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;
using UpdateCheck::Info;

namespace {

class UpdateCheckTests : public testing::Test {
protected:
    UpdateCheckTests() {
        Preferences::set(u"account.server"_s, u"https://vasterline.example.com/account"_s);
        Preferences::set(u"updates.legacyServer"_s, u"https://old.example.com"_s);
    }
    ~UpdateCheckTests() override {
        Preferences::remove(u"account.server"_s);
        Preferences::remove(u"updates.legacyServer"_s);
        Preferences::remove(u"app.language"_s);
    }

    // "?" when nobody answers.
    std::optional<QString> fetch(const QString& current, const std::optional<QString>& build = std::nullopt) {
        return *callWithin(60s, [&]() -> std::optional<QString> {
            try {
                // An empty result means that a server answered but has nothing newer, which the
                // tests must tell apart from a failure.
                const auto info = UpdateCheck::fetch(current, build, server.client());
                return info ? std::optional(info->version) : std::nullopt;
            } catch (const TMError&) {
                return u"?"_s;
            }
        });
    }
    static QByteArray feed(const Json& more) {
        Json feed{{"version", "2.0"}, {"url", "https://vasterline.example.com/x.tar.gz"}};
        // Empty braces arrive as null and not as an object, and update() would throw on that.
        if (more.is_object()) feed.update(more);
        return jsonText(feed);
    }

    AccountServer server;
};

}  // namespace

TEST_F(UpdateCheckTests, AsksTheServerAndThenTheOldOne) {
    const QString latest = u"account/download/latest.json"_s, old = u"download/version.json"_s;
    server.publish(old, feed({{"version", "1.5"}}));
    EXPECT_EQ(fetch(u"1.0"_s), u"1.5"_s);
    // An answer that is too long, or one with status 203, counts as none, so the old server is
    // asked.
    server.answerNext(latest, {.body = feed({{"notes", std::string(70'000, 'x')}})});
    EXPECT_EQ(fetch(u"1.0"_s), u"1.5"_s);
    server.answerNext(latest, {.status = 203, .body = feed({})});
    EXPECT_EQ(fetch(u"1.0"_s), u"1.5"_s);

    server.publish(latest, feed({}));
    EXPECT_EQ(fetch(u"1.0"_s), u"2.0"_s);
    // Once the first server gives a usable answer the old one is left alone, even if there is
    // nothing newer.
    const auto asked = server.calls(old).size();
    EXPECT_EQ(fetch(u"2.0"_s), std::nullopt);
    EXPECT_EQ(server.calls(old).size(), asked);
    EXPECT_EQ(server.calls(latest).last().headers[u"user-agent"_s], u"Vasterline/2.0"_s);

    Preferences::remove(u"account.server"_s);
    Preferences::remove(u"updates.legacyServer"_s);
    EXPECT_EQ(fetch(u"1.0"_s), u"?"_s);
    EXPECT_EQ(server.calls(old).size(), asked);
}

TEST_F(UpdateCheckTests, OffersOnlyWhatIsNewerTrustedAndForThisSystem) {
    // The feed says 2.0 unless a case changes it, the installed version is 1.0 and the system
    // 13.6.1. Two numeric builds decide alone: 0.9 with build 250 beats build 249, while 9.0 with
    // build 249 does not. If either build is no number, as with 1a or true, the versions decide. A
    // minimum system that cannot be read, such as 13.x, holds nothing back.
    const struct {
        Json feed;
        std::optional<QString> build;
        bool isOffered;
    } cases[] = {
        {{{"version", "1.0"}}, std::nullopt, false},
        {{{"version", "0.9"}, {"build", 250}}, u"249"_s, true},
        {{{"version", "9.0"}, {"build", "249"}}, u"249"_s, false},
        {{{"version", "9.0"}, {"build", "249"}}, u"1a"_s, true},
        {{{"build", true}, {"notes", 5}, {"size", "big"}, {"sha256", nullptr}}, u"9"_s, true},
        {{{"minMacOS", "13.6.2"}}, std::nullopt, false},
        {{{"minMacOS", "13.6.1"}}, std::nullopt, true},
        {{{"minMacOS", "13.x"}}, std::nullopt, true},
        {{{"url", "http://vasterline.example.com/x"}}, std::nullopt, false},
        {{{"url", "http://127.0.0.1/x"}}, std::nullopt, false},
        {{{"url", "https://old.example.com/x"}}, std::nullopt, true},
        {{{"url", "https://vasterline.example.com@example.com/x"}}, std::nullopt, false},
        {{{"url", 5}}, std::nullopt, false},
    };
    for (const auto& expected : cases)
        EXPECT_EQ(UpdateCheck::newer(feed(expected.feed), u"1.0"_s, expected.build, {13, 6, 1}).has_value(),
                  expected.isOffered)
            << expected.feed;
    EXPECT_FALSE(UpdateCheck::newer(feed({{"minMacOS", "13"}}), u"1.0"_s, std::nullopt));
    EXPECT_TRUE(UpdateCheck::newer(feed({}), u"1.0"_s, std::nullopt));
    EXPECT_FALSE(UpdateCheck::newer("[]", u"1.0"_s, std::nullopt));

    // A server on this computer serves to try everything by hand.
    Preferences::set(u"account.server"_s, u"http://127.0.0.1:8788"_s);
    // Plain http passes here because the account server has this very address.
    EXPECT_TRUE(UpdateCheck::newer(feed({{"url", "http://127.0.0.1:8788/x"}}), u"1.0"_s, std::nullopt));
}

TEST_F(UpdateCheckTests, ComparesVersions) {
    // Parts are compared as numbers, so 1.10 beats 1.9, and missing parts count as zero. Digits of
    // a suffix do not count: 1.2.3-beta4 is not 1.2.34, and the 4 in 1.2.3-beta.4 is no fourth
    // part.
    const std::tuple<QString, QString, bool> cases[] = {
        {u"1.10"_s, u"1.9"_s, true},
        {u"2.0"_s, u"2.0.0"_s, false},
        {u"2.0.1"_s, u"2"_s, true},
        {u"1.2.3-beta4"_s, u"1.2.9"_s, false},
        {u"1.2.3-beta.4"_s, u"1.2.3"_s, false},
        {u"1.2.10b1"_s, u"1.2.9"_s, true},
        {u"v2.0"_s, u"1.9"_s, true},
        {u""_s, u"0"_s, false},
    };
    for (const auto& [version, than, isNewer] : cases)
        EXPECT_EQ(UpdateCheck::isNewer(version, than), isNewer);
}

TEST_F(UpdateCheckTests, ShowsTheNotesInTheUsersLanguage) {
    // A bullet goes only together with the space after it, so -drittens and the single dash stay
    // whole. Blank lines vanish.
    Info info{.notes = u"- erstens\n\n• zweitens\r\n  -drittens\n-"_s};
    Preferences::set(u"app.language"_s, u"en"_s);
    // English falls back to the general notes as long as there are no English ones.
    EXPECT_EQ(info.noteLines(), (QStringList{u"erstens"_s, u"zweitens"_s, u"-drittens"_s, u"-"_s}));
    info.notesEn = u"first"_s;
    EXPECT_EQ(info.noteLines(), QStringList{u"first"_s});
    Preferences::set(u"app.language"_s, u"de"_s);
    EXPECT_EQ(info.noteLines().size(), 4);
}
