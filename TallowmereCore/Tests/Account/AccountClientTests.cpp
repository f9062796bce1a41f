/*
 * Drives AccountClient against a test server. A test sets up answers with answerNext, calls the
 * client, mostly through inBackground, and then reads what reached the server from calls, uploads,
 * mails or pushes. failure and reason turn a thrown AccountError into a value to compare. link
 * comes before requests that need a token, and a second client with the same address plays the
 * application after a restart. The last two tests need no server: they check link codes and
 * profile labels.
 */
#include "Account/AccountClient.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QUrlQuery>

#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

using Reason = AccountError::Reason;

// The client's operations are not for the main thread.
template <class Work>
auto inBackground(Work work) {
    return *callWithin(60s, work);
}

// Catches in the background, where the client throws, and hands the error over as a value; no
// value means that nothing was thrown. Other exceptions are not caught here, so they cannot pass
// for a refusal.
std::optional<AccountError> failure(const std::function<void()>& work) {
    return inBackground([&]() -> std::optional<AccountError> {
        try {
            work();
            return std::nullopt;
        } catch (const AccountError& error) {
            return error;
        }
    });
}

std::optional<Reason> reason(const std::function<void()>& work) {
    const auto error = failure(work);
    return error ? std::optional(error->reason()) : std::nullopt;
}

// beginLink gives the page, confirmLink plays the user who agrees in the browser, and the address
// it returns holds the code for finishLink. The name has a plus sign, a literal %25 and an umlaut,
// so a mistake in escaping shows when the server's query is compared.
void link(AccountClient& client, AccountServer& server) {
    inBackground([&] {
        const QUrl back = server.confirmLink(client.beginLink(u"Set A+B 100%25 ü"_s).value());
        client.finishLink(AccountClient::linkCode(back).value());
    });
}

class AccountClientTests : public testing::Test {
protected:
    AccountClientTests() { Preferences::set(u"app.language"_s, u"en"_s); }
    // The address is kept in the preferences, beyond the fixture. Left there, it would make the
    // next client look like one that lost its token.
    ~AccountClientTests() override { Preferences::remove(u"account.email"_s); }

    AccountServer server;
    AccountClient client{server.url()};
};

}  // namespace

TEST_F(AccountClientTests, LinksAndIsStillLinkedAfterARestart) {
    // Keeps tokens beyond the life of one client. Without it the restarted client would not be
    // linked, as the next test shows.
    Keyring keyring;
    EXPECT_EQ(reason([&] { client.profile(); }), Reason::notLinked);
    const QUrl page = client.beginLink(u"Set A"_s).value();
    const QString challenge = QUrlQuery(page).queryItemValue(u"challenge"_s);
    EXPECT_EQ(client.linkCheckCode(), AccountClient::checkCode(challenge));
    link(client, server);
    EXPECT_EQ(client.linkCheckCode(), std::nullopt);
    EXPECT_EQ(client.email(), u"crew@example.com"_s);
    EXPECT_EQ(server.calls(u"link"_s).last().query[u"name"_s], u"Set A+B 100%25 ü"_s);

    AccountClient restarted(server.url());
    EXPECT_EQ(restarted.deviceID(), client.deviceID());
    EXPECT_EQ(inBackground([&] { return restarted.profile().email; }), u"crew@example.com"_s);

    // A code serves once, and only whoever began.
    EXPECT_EQ(failure([&] { restarted.finishLink(u"K1"_s); })->description(),
              u"Server 400: Please start linking again in the app."_s);
    restarted.beginLink(u"Set A"_s);
    EXPECT_EQ(failure([&] { restarted.finishLink(u"K1"_s); })->description(),
              u"Server 400: The code is not valid."_s);

    // Token and address are gone at once, while the server hears of it a little later, so its call
    // has to be awaited.
    restarted.signOut();
    EXPECT_EQ(restarted.token(), std::nullopt);
    EXPECT_EQ(restarted.email(), std::nullopt);
    EXPECT_TRUE(eventually([&] { return server.calls(u"api/v1/devices/self"_s).size() == 1; }));
    EXPECT_EQ(reason([&] { client.profile(); }), Reason::notLinked)
        << "The server knows the device no longer";
    EXPECT_FALSE(inBackground([&] { return AccountClient(server.url()).isLinked(); }));
}

// No Keyring is made here, so the token lives only in the client that linked. The restarted one
// still finds the address in the preferences and asks for a new sign-in; once that is removed too,
// it does not.
TEST_F(AccountClientTests, AsksToSignInAgainWhenTheKeyringDidNotKeepTheToken) {
    link(client, server);
    EXPECT_TRUE(client.isLinked());
    EXPECT_FALSE(client.needsNewSignIn());

    AccountClient restarted(server.url());
    EXPECT_FALSE(inBackground([&] { return restarted.isLinked(); }));
    EXPECT_TRUE(restarted.needsNewSignIn());
    Preferences::remove(u"account.email"_s);
    EXPECT_FALSE(restarted.needsNewSignIn());
}

TEST_F(AccountClientTests, TheMainThreadNeverWaitsForTheKeyring) {
    Keyring keyring;
    link(client, server);
    AccountClient restarted(server.url());
    int calls = 0;
    restarted.setTokenObserver([&] { ++calls; });
    // token does not wait for the keyring: it has no value yet, and the observer tells when there
    // is one. The loop below processes events, as the test itself occupies the main thread.
    EXPECT_EQ(restarted.token(), std::nullopt);
    EXPECT_TRUE(eventually([&] {
        QCoreApplication::processEvents();
        return calls == 1;
    }));
    EXPECT_EQ(restarted.token(), client.token());

    // From here the keyring gives no answer. A client without its token and one that has it both
    // sign out, and everything together must take less than 1 s.
    keyring.hang();
    const auto start = std::chrono::steady_clock::now();
    AccountClient stuck(server.url());
    EXPECT_EQ(stuck.token(), std::nullopt);
    stuck.signOut();
    restarted.signOut();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
}

TEST_F(AccountClientTests, ForgetsOnlyTheTokenThatWasRevoked) {
    link(client, server);
    const auto old = client.token();
    // The answer to the old token comes when there is a new one already.
    server.answerNext(u"api/v1/me"_s, {.status = 401, .body = R"({"error":"device_revoked"})"});
    // Answers are used up in order: this one meets the profile call after the second link. A bare
    // 401 gives notLinked and leaves the token; device_revoked takes it away.
    server.answerNext(u"api/v1/me"_s, {.status = 401});
    EXPECT_EQ(reason([&] { client.profile(); }), Reason::revoked);
    EXPECT_FALSE(client.isLinked());
    link(client, server);
    EXPECT_NE(client.token(), old);
    EXPECT_EQ(reason([&] { client.profile(); }), Reason::notLinked);
    EXPECT_TRUE(client.isLinked());

    server.answerNext(u"api/v1/me"_s,
                      {.status = 401, .body = R"({"error":"device_revoked"})", .delay = 500ms});
    std::thread late([&] { EXPECT_EQ(reason([&] { client.profile(); }), Reason::revoked); });
    // Two profile calls came before, so the third is the late one. The new link may begin only
    // when the server has it, else the request might carry the new token.
    EXPECT_TRUE(eventually([&] { return server.calls(u"api/v1/me"_s).size() == 3; }));
    link(client, server);
    late.join();
    EXPECT_TRUE(client.isLinked());
}

TEST_F(AccountClientTests, SaysWhyTheServerRefused) {
    // The error word is matched exactly: ACCOUNT_BLOCKED in capitals and the unknown "new" fall
    // back to Reason::server, with status and message as text. Without a message the body serves,
    // here cut from 1000 to 300 characters. The two flags are independent: a pending account sets
    // both, a blocked one only waits for the account, a limit is only transient.
    const struct {
        int status;
        QByteArray body;
        Reason reason;
        bool isTransient, waitsForAccount;
        QString text;
    } cases[] = {
        {401, "", Reason::notLinked, false, true, u"Not signed in."_s},
        {401, "{", Reason::notLinked, false, true, u"Not signed in."_s},
        {403, R"({"error":"account_pending"})", Reason::accountPending, true, true,
         u"Your account is waiting for activation."_s},
        {403, R"({"error":"account_blocked"})", Reason::accountBlocked, false, true,
         u"Your account is blocked."_s},
        {403, R"({"error":"ACCOUNT_BLOCKED","message":"no"})", Reason::server, false, false,
         u"Server 403: no"_s},
        {409, R"({"error":"storage_local"})", Reason::storageLocal, false, false,
         u"iCloud Drive is selected, the Mac files the reports itself."_s},
        {409, R"({"error":"new","message":"x"})", Reason::server, false, false, u"Server 409: x"_s},
        {413, "", Reason::tooLarge, false, false, u"File too large to upload."_s},
        {429, "", Reason::limit, true, false,
         u"Daily limit of the account reached, it continues tomorrow."_s},
        {429, R"({"message":"Enough."})", Reason::limit, true, false, u"Enough."_s},
        {500, QByteArray(1000, 'x'), Reason::server, true, false, u"Server 500: "_s + QString(300, u'x')},
        {302, "", Reason::server, false, false, u"Server 302: "_s},
    };
    for (const auto& expected : cases) {
        const auto error = AccountError::answered(expected.status, expected.body);
        EXPECT_EQ(error.reason(), expected.reason) << expected.status << expected.body.toStdString();
        EXPECT_EQ(error.isTransient(), expected.isTransient) << expected.status;
        EXPECT_EQ(error.waitsForAccount(), expected.waitsForAccount) << expected.status;
        EXPECT_EQ(error.description(), expected.text);
    }

    AccountClient nowhere(std::nullopt);
    EXPECT_EQ(nowhere.beginLink(u"Set A"_s), std::nullopt);
    EXPECT_EQ(failure([&] { nowhere.phones(); })->description(), u"Kein Server eingestellt."_s);
    AccountClient foreign(QUrl(u"http://account.example.com"_s));
    link(client, server);
    foreign.beginLink(u"Set A"_s);
    EXPECT_EQ(failure([&] { foreign.finishLink(u"K"_s); })->description(),
              u"The connection would not be encrypted."_s);
}

TEST_F(AccountClientTests, UploadsReports) {
    const TemporaryFolder folder;
    link(client, server);
    const auto upload = [&](const QString& name, const QByteArray& content, const QString& path) {
        const QString file = folder.path(name);
        TestFiles::write(file, content);
        return inBackground([&] { return client.upload(file, path); });
    };
    // The length is given because the zero byte within would end the text: 13 bytes are spelled
    // out, the 14th is the literal's closing zero. Line breaks, dashes and a byte that is not
    // UTF-8 have to arrive unchanged.
    const QByteArray content("%PDF\r\n\0--tm-\xff", 14);
    // The line break in the path is dropped on the way to the storage; the quotation mark and line
    // break in the file's own name do not disturb the upload.
    EXPECT_EQ(upload(u"A\"001\n.PDF"_s, content, u"Projekt Ü/Tag 1/\r\nA001.pdf"_s),
              u"https://storage.example.com/Projekt Ü/Tag 1/A001.pdf"_s);
    EXPECT_EQ(server.uploads()[u"Projekt Ü/Tag 1/A001.pdf"_s], content);

    // An answer that cannot be read costs only the address: upload returns no value but does not
    // throw.
    server.answerNext(u"api/v1/upload"_s, {.body = "no JSON"});
    EXPECT_EQ(upload(u"a.txt"_s, "text", u"a.txt"_s), std::nullopt);

    const QString large = folder.path(u"large"_s);
    TestFiles::write(large, "");
    // The limit itself is allowed. One byte more is refused before anything is sent, so the number
    // of calls stays the same.
    EXPECT_TRUE(QFile::resize(large, AccountClient::uploadLimit));
    EXPECT_EQ(reason([&] { client.upload(large, u"large"_s); }), std::nullopt);
    const auto calls = server.calls(u"api/v1/upload"_s).size();
    EXPECT_TRUE(QFile::resize(large, AccountClient::uploadLimit + 1));
    EXPECT_EQ(reason([&] { client.upload(large, u"large"_s); }), Reason::tooLarge);
    EXPECT_EQ(server.calls(u"api/v1/upload"_s).size(), calls);

    // An upload that is led elsewhere did not arrive, and nobody else gets the token.
    server.publish(u"elsewhere"_s, "{}");
    server.answerNext(u"api/v1/upload"_s, {.status = 302, .headers = {{u"Location"_s, u"/elsewhere"_s}}});
    EXPECT_EQ(reason([&] { client.upload(folder.path(u"a.txt"_s), u"a.txt"_s); }), Reason::server);
    EXPECT_TRUE(server.calls(u"elsewhere"_s).isEmpty());
}

TEST_F(AccountClientTests, MailsAndTellsPhones) {
    link(client, server);
    inBackground([&] {
        client.mail(
            {.to = QList<QString>{u"a@example.com"_s},
             .subject = u"Tag 1"_s,
             .text = u"Grüße"_s,
             .attachments = QList<MailRequest::Attachment>{{u"a.pdf"_s, u"application/pdf"_s, "%PDF"}}});
    });
    const Json mail = server.mails().value(0);
    EXPECT_EQ(mail["attachments"][0]["base64"], "JVBERg==");
    EXPECT_FALSE(mail.contains("cc") || mail.contains("html") || mail.contains("links"));

    server.addPhone({{"id", "a b/1"}, {"name", "Kim"}, {"lastSeen", 1.5}});
    server.addPhone({{"id", "2"}});
    const auto notify = [&](const QString& title, const QString& body, const QString& tag) {
        return inBackground([&] {
            return client.notify(AccountClient::PushKind::cardSafe, title, body, tag, dateFromSeconds(1.9));
        });
    };
    // Both phones are told. The blank title is replaced, 301 letters become 299 and an ellipsis,
    // so 300 in all, the tag is cut to 80 without one, and 1.9 s becomes 1.
    EXPECT_EQ(notify(u"  \n"_s, QString(301, u'b'), QString(100, u't')), 2);
    const Json push = server.pushes().value(0);
    EXPECT_EQ(push, Json({{"kind", "card-safe"},
                          {"title", "Vasterline"},
                          {"body", std::string(299, 'b') + "…"},
                          {"tag", std::string(80, 't')},
                          {"at", 1}}));
    notify(QString(80, u'x'), {}, {});
    // Each family is one visible character made of several code points. Cutting counts the visible
    // ones: 81 become 79 and an ellipsis, with no family torn apart.
    notify(u"👩‍👩‍👧"_s.repeated(81), {}, {});
    EXPECT_EQ(server.pushes()[1]["title"], std::string(80, 'x'));
    EXPECT_EQ(server.pushes()[2]["title"], (u"👩‍👩‍👧"_s.repeated(79) + u"…"_s).toStdString());

    inBackground([&] {
        const auto first = client.pairCode(std::nullopt);
        EXPECT_TRUE(first.url.endsWith(first.code));
        EXPECT_NE(client.pairCode(first.code).code, first.code);
        client.cancelPairCode(first.code);

        EXPECT_EQ(client.phones().value(0), (AccountClient::Phone{u"a b/1"_s, u"Kim"_s, std::nullopt, 1.5}));
        client.removePhone(u"a b/1"_s);
        EXPECT_EQ(client.phones().size(), 1);
        server.answerNext(u"api/v1/devices/self/phones"_s, {.body = R"({"phones":[{"id":"3"}]})"});
        EXPECT_EQ(client.phones().value(0).id, u"3"_s);
        client.removePhone(std::nullopt);
        EXPECT_TRUE(client.phones().isEmpty());
    });
    // The address that comes with a code is checked: plain http, example.com and one without a
    // host each end in an error, although the answer is otherwise complete.
    for (const char* url : {"http://127.0.0.1/p", "https://example.com/p", "/p"}) {
        const Json code{{"code", "c"}, {"url", url}, {"expiresAt", 1}};
        server.answerNext(u"api/v1/devices/self/pair-code"_s, {.body = jsonText(code)});
        EXPECT_EQ(failure([&] { client.pairCode(std::nullopt); })->description(), u"pair url"_s);
    }
}

TEST_F(AccountClientTests, EndsAllRequestsWhenTheApplicationQuits) {
    link(client, server);
    server.answerNext(u"api/v1/me"_s, {.fault = AccountServer::Answer::hangs});
    // Stops only once the request is at the server, so that a running one is ended. The answer
    // never comes, so it is stop that has to end the call.
    std::thread quitting([&] {
        EXPECT_TRUE(eventually([&] { return server.calls(u"api/v1/me"_s).size() == 1; }));
        client.stop();
    });
    const auto start = std::chrono::steady_clock::now();
    inBackground([&] { EXPECT_THROW(client.profile(), TMError); });
    quitting.join();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}

TEST(AccountLinkTests, FindsTheCodeInTheBrowsersAddress) {
    // Both schemes are accepted, but only with "linked" as the host. The first code counts and is
    // decoded, so K%201 becomes "K 1"; an empty one is as good as none.
    const std::pair<QString, std::optional<QString>> cases[] = {
        {u"vasterline://linked?code=K1"_s, u"K1"_s},
        {u"tallowmere://linked?other=1&code=K%201&code=K2"_s, u"K 1"_s},
        {u"vasterline://linked?code="_s, std::nullopt},
        {u"vasterline://linked"_s, std::nullopt},
        {u"vasterline://other?code=K1"_s, std::nullopt},
        {u"https://linked?code=K1"_s, std::nullopt},
    };
    for (const auto& [url, code] : cases) EXPECT_EQ(AccountClient::linkCode(QUrl(url)), code);
    // At most eight characters are used, in capitals, with a dash after the fourth: i and j fall
    // away here. Five stay without a dash.
    EXPECT_EQ(AccountClient::checkCode(u"abcdefghij"_s), u"ABCD-EFGH"_s);
    EXPECT_EQ(AccountClient::checkCode(u"abcde"_s), u"ABCDE"_s);
}

TEST(AccountProfileTests, NamesWhatTheAccountOffers) {
    // Storage needs both a provider and a connection to get a name, and an unknown provider shows
    // as a dash. An unknown way of mailing counts as not connected. An active account, like one
    // without a status, gets no label.
    const struct {
        const char* profile;
        QString storage, mail;
        std::optional<QString> status;
    } cases[] = {
        {R"({"email":"a"})", u"not connected"_s, u"not connected"_s, std::nullopt},
        {R"({"email":"a","storage":{"provider":"gdrive","connected":false},"mail":{"via":"tallowmere"}})",
         u"not connected"_s, u"Vasterline"_s, std::nullopt},
        {R"({"email":"a","storage":{"provider":"gdrive","connected":true},"mail":{"via":"Gmail"},"status":"pending"})",
         u"Google Drive"_s, u"not connected"_s, u"is waiting for activation"_s},
        {R"({"email":"a","storage":{"provider":"new","connected":true},"mail":null,"status":"active"})",
         u"–"_s, u"not connected"_s, std::nullopt},
        {R"({"email":"a","storage":{"connected":true},"status":"blocked"})", u"not connected"_s,
         u"not connected"_s, u"blocked"_s},
    };
    Preferences::set(u"app.language"_s, u"en"_s);
    for (const auto& expected : cases) {
        const auto profile = fromJSON<AccountProfile>(parseJSON(expected.profile));
        EXPECT_EQ(profile.storageLabel(), expected.storage);
        EXPECT_EQ(profile.mailLabel(), expected.mail);
        EXPECT_EQ(profile.statusLabel(), expected.status);
    }
}
