/*
 * Drives a WebAccount through sign-in, uploads, mails and pushes against the fixture's own
 * AccountServer. signIn() lets the account open its page, which the URL handler stores in Browser,
 * and confirmLink() turns that page into the address that a test hands to openAddress(). Answers
 * come later, so tests wait for a state with happens() where it depends on the server. Preferences
 * and the URL handler belong to the whole process, so the fixture sets them before a test and
 * clears up after it.
 */
#include "Model/WebAccount.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QFile>

#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Kit/Profile.h"
#include "Kit/ShootingDay.h"
#include "Kit/TestFiles.h"
#include "Model/AppModel.h"
#include "Platform/Preferences.h"
#include "Reports/ReportWriter.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

// QDesktopServices calls open() by its name, so it has to stay a slot that takes a QUrl, and the
// class needs Q_OBJECT and the .moc file at the end.
class Browser : public QObject {
    Q_OBJECT
public:
    QUrl page;
public slots:
    void open(const QUrl& url) { page = url; }
};

class WebAccountTests : public testing::Test {
protected:
    // The members are built before this body runs, so the server already has its address here.
    WebAccountTests() {
        TestProfile::prepareStorage();
        Preferences::set(u"app.language"_s, u"en"_s);
        Preferences::set(u"account.server"_s, server.url().toString());
        QDesktopServices::setUrlHandler(u"http"_s, &browser, "open");
    }
    // This body runs before the members go, so the handler is gone before the browser it points
    // to. The remote keys are set by single tests and removed here, so that a test that stops
    // early leaves none to the next.
    ~WebAccountTests() override {
        QDesktopServices::unsetUrlHandler(u"http"_s);
        for (const char* key : {"account.server", "account.email", "remote.fromAnywhere", "remote.push"})
            Preferences::remove(QString::fromLatin1(key));
    }

    // What the browser comes back with when the user has signed in and confirmed the code.
    QUrl signIn(WebAccount& account) {
        // Without this, a second sign-in in the same test would find the page of the first and
        // confirm that one.
        browser.page.clear();
        account.signIn();
        EXPECT_TRUE(happens([&] { return !browser.page.isEmpty(); }));
        return server.confirmLink(browser.page);
    }
    static bool hasProfile(const WebAccount& account) {
        return happens([&] { return account.profile().has_value(); });
    }
    // No status becomes an empty text, so a comparison with QString() checks that there is nothing
    // to tell.
    static QString status(const WebAccount& account) { return account.status().value_or(LText()).en; }

    const Profile profile{TestFolder::unused(u"profile"_s)};
    AccountServer server;
    Browser browser;
};

}  // namespace

// The same address comes back four times. The first three may cause one token request and one
// linkChanged between them, and the fourth, in an account started anew, must leave no error in the
// status.
TEST_F(WebAccountTests, SignsInThroughTheBrowserAndStaysSignedIn) {
    const Keyring keyring;
    WebAccount account;
    account.start();
    int links = 0;
    QObject::connect(&account, &WebAccount::linkChanged, [&] { ++links; });
    const QUrl back = signIn(account);
    EXPECT_TRUE(status(account).contains(*account.client->linkCheckCode()));

    account.openAddress(back);
    account.openAddress(back);  // a second click
    ASSERT_TRUE(hasProfile(account));
    account.openAddress(back);  // a reload
    EXPECT_EQ(status(account), QString());
    EXPECT_EQ(server.calls(u"api/v1/devices/token"_s).size(), 1);
    EXPECT_EQ(links, 1);

    WebAccount restarted;
    restarted.start();
    // This account has not been given an address yet, so its profile can only rest on what the
    // first one stored.
    EXPECT_TRUE(hasProfile(restarted));
    restarted.openAddress(back);  // the browser has started again too
    EXPECT_EQ(status(restarted), QString());

    restarted.signOut();
    EXPECT_EQ(restarted.profile(), std::nullopt);
    EXPECT_FALSE(restarted.isLinked());
    // signOut() forgets the link before it returns, which is why the two lines above do not wait;
    // the request to the server is awaited.
    EXPECT_TRUE(eventually([&] { return server.calls(u"api/v1/devices/self"_s).size() == 1; }));
    // The first object was not told that the second signed out, and finds out when it asks the
    // server.
    account.refresh();
    EXPECT_TRUE(happens([&] { return status(account) == u"Not signed in."_s; }));
}

// A code counts as used only when the exchange worked. After the error 500 the same address has to
// start a new exchange, whereas a repeated click during or after a good one does nothing.
TEST_F(WebAccountTests, ACodeThatFailedMayComeAgain) {
    WebAccount account;
    account.start();
    const QUrl back = signIn(account);
    server.answerNext(u"api/v1/devices/token"_s, {.status = 500, .body = R"({"message":"Later."})"});
    account.openAddress(back);
    // Read without waiting, so openAddress() must set this text before it returns.
    EXPECT_EQ(status(account), u"Linking …"_s);
    EXPECT_TRUE(happens([&] { return status(account) == u"Server 500: Later."_s; }));
    account.openAddress(back);
    EXPECT_TRUE(hasProfile(account));
}

TEST_F(WebAccountTests, NoticesThatItWasRemovedWhileACodeIsExchanged) {
    WebAccount account;
    account.start();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    // Counted from here on, so that the signal of the first link is left out.
    int links = 0;
    QObject::connect(&account, &WebAccount::linkChanged, [&] { ++links; });
    const QUrl back = signIn(account);
    server.removeDevices();
    // The exchange stays open for 2 s, so refresh() learns of the removal in the meantime. It ends
    // in an error, so it can't link the account again.
    server.answerNext(u"api/v1/devices/token"_s, {.status = 500, .delay = 2s});
    account.openAddress(back);
    account.refresh();
    EXPECT_TRUE(happens([&] { return links == 1; }));
    EXPECT_FALSE(account.isLinked());
}

TEST_F(WebAccountTests, AnAnswerAboutAnEarlierAccountDoesNotCount) {
    WebAccount account;
    account.start();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    server.answerNext(u"api/v1/me"_s, {.body = R"({"email":"earlier@example.com"})", .delay = 500ms});
    account.refresh();
    // The first request came with linking, the second comes from refresh(). Waiting for it makes
    // sure that the delayed answer goes to the old account and not to the sign-in below.
    EXPECT_TRUE(happens([&] { return server.calls(u"api/v1/me"_s).size() == 2; }));
    account.signOut();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    // A condition that is never true makes this a plain wait of 1 s, long enough for the answer
    // held back for 500 ms to come in and do its harm, if it can.
    happens([] { return false; }, 1s);
    EXPECT_EQ(account.profile()->email, u"crew@example.com"_s);

    server.removeDevices();
    account.refresh();
    // Waits for the text as well, so that the next line does not read it too early.
    EXPECT_TRUE(happens([&] { return !account.isLinked() && !status(account).isEmpty(); }));
    EXPECT_EQ(status(account), u"This Mac was removed from the account. Please link it again."_s);
}

TEST_F(WebAccountTests, PhonesComeBackWhenTheServerKnowsThisComputerAgain) {
    Preferences::set(u"remote.fromAnywhere"_s, true);
    AppModel model;
    model.remote.setBackend(std::make_shared<ShootingDay>(TestFolder::path(), TestFolder::path()));
    model.start();
    const auto says = [&](const QString& text) {
        return happens([&] { return model.remote.relayStatus().value_or(LText()).en == text; });
    };
    // One request for commands is already waiting at the server. The command ends it, and the
    // request that follows gets the 401.
    const auto refuseNext = [this] {
        server.answerNext(u"api/v1/devices/self/commands"_s, {.status = 401});
        server.sendCommand({{"id", "1"}, {"method", "GET"}, {"path", "api/state"}});  // ends the poll
    };
    model.account.openAddress(signIn(model.account));
    ASSERT_TRUE(says(u"connected"_s));
    refuseNext();
    EXPECT_TRUE(says(u"Account: Mac not linked"_s));
    model.account.refresh();
    EXPECT_TRUE(says(u"connected"_s));

    // Nobody has to ask.
    refuseNext();
    EXPECT_TRUE(says(u"Account: Mac not linked"_s));
    // Finds the hourly timer by its interval and lets it fire after 10 ms. If the interval changes
    // in the program, it has to change here too, or no timer matches.
    for (QTimer* timer : model.findChildren<QTimer*>())
        if (timer->intervalAsDuration() == 1h) timer->start(10ms);
    EXPECT_TRUE(says(u"connected"_s));
}

// A 401 is not a removal: the account stays linked and only counts as rejected. The prepared
// answer is used up by the first refresh(), so the second one succeeds and clears both the status
// and the rejection.
TEST_F(WebAccountTests, TellsWhenTheServerDoesNotTakeTheSignIn) {
    WebAccount account;
    account.start();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    EXPECT_FALSE(account.client->isRejected());
    server.answerNext(u"api/v1/me"_s, {.status = 401});
    account.refresh();
    EXPECT_TRUE(happens([&] { return status(account) == u"Not signed in."_s; }));
    EXPECT_TRUE(account.isLinked());
    EXPECT_TRUE(account.client->isRejected());
    account.refresh();
    EXPECT_TRUE(happens([&] { return status(account).isEmpty(); }));
    EXPECT_FALSE(account.client->isRejected());
}

TEST_F(WebAccountTests, KnowsWhoseReportsWaitAlsoWhenLinkingDidNotTell) {
    // With an empty profile on the server, the address can only come from the answer prepared for
    // api/v1/me below.
    server.setProfile(Json::object());
    WebAccount account;
    account.start();
    const QUrl back = signIn(account);
    server.answerNext(u"api/v1/me"_s, {.body = R"({"email":"late@example.com"})"});
    account.openAddress(back);
    ASSERT_TRUE(hasProfile(account));
    EXPECT_EQ(account.client->account(), u"late@example.com"_s);
    account.signOut();
    EXPECT_EQ(account.client->account(), std::nullopt);
}

// Four files lie in the folder, but one may go up: the card's PDF. Its HTML, the PDF of card A002
// and the report of the day stay. The name on the server is made of project, day and file name.
TEST_F(WebAccountTests, UploadsTheReportsOfACardAsSoonAsThereIsAnAccount) {
    const QString folder = AppPaths::support() + u"/Berichte/Film/2026-03-01/"_s;
    const QString day = ReportWriter::baseName(ReportWriter::Kind::day, u"DT01"_s, ReportLanguage::en);
    for (const QString& name :
         {u"A001_2026-03-01.pdf"_s, u"A001_2026-03-01.html"_s, u"A002_2026-03-01.pdf"_s, day + u".pdf"_s})
        TestFiles::write(folder + name, name.toUtf8());
    const CardRecord card{
        .roll = u"A001"_s,
        .day = u"2026-03-01"_s,
        .reportFiles = {folder + u"A001_2026-03-01.html"_s, folder + u"A001_2026-03-01.pdf"_s}};
    Project project;
    project.name = u"Film"_s;
    {
        // This account never signs in and is gone after flush(). The next one counts the same
        // upload right after start(), so the queue must outlive the object.
        WebAccount account;
        account.uploadReports(card, project);
        EXPECT_TRUE(happens([&] { return account.uploadsWaiting() == 1; }));
        account.flush();
    }
    WebAccount account;
    account.start();
    EXPECT_EQ(account.uploadsWaiting(), 1);
    account.openAddress(signIn(account));
    EXPECT_TRUE(happens([&] { return account.uploadsWaiting() == 0; }));
    EXPECT_EQ(server.uploads().keys(), QStringList{u"Film/2026-03-01/A001_2026-03-01.pdf"_s});
}

TEST_F(WebAccountTests, MailsReportsOnlyToWhomTheAccountAllows) {
    WebAccount account;
    const QString pdf = TestFolder::unused(u"report"_s) + u".pdf"_s;
    // mail() gives a reason when it fails and nothing when it worked, so an empty text means sent.
    const auto mail = [&](const QStringList& to) {
        return callWithin(60s, [&] { return account.mail(to, u"Day 1"_s, u"Hi"_s, pdf); })
            ->value_or(LText())
            .en;
    };
    EXPECT_EQ(mail({}), u"Not signed in"_s);
    server.setProfile({{"email", "crew@example.com"}, {"reportRecipients", {" Edit@example.com"}}});
    account.start();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    EXPECT_EQ(mail({}), u"Report not readable"_s);
    TestFiles::write(pdf, "%PDF");
    // One address that is not allowed stops the whole mail, also for the one that is.
    EXPECT_EQ(mail({u"edit@example.com"_s, u"other@example.com"_s}),
              u"Address not in the account's report recipients"_s);
    EXPECT_TRUE(server.mails().isEmpty());
    EXPECT_EQ(mail({u"EDIT@example.com "_s, u"crew@example.com"_s}), QString());
    EXPECT_EQ(server.mails().last()["text"], "Hi");
    // The four bytes of "%PDF" in Base64.
    EXPECT_EQ(server.mails().last()["attachments"][0]["base64"], "JVBERg==");

    // A report of 25 MB does not make the mail fail. It goes without the attachment and says so in
    // its text; "to" is missing because the list is empty.
    QFile::resize(pdf, 25'000'000);
    EXPECT_EQ(mail({}), QString());
    const Json large = server.mails().last();
    EXPECT_FALSE(large.contains("attachments") || large.contains("to"));
    EXPECT_NE(std::string(large["text"]).find("too large"), std::string::npos);
    server.answerNext(u"api/v1/mail"_s, {.status = 403, .body = R"({"error":"account_blocked"})"});
    EXPECT_EQ(mail({}), u"Your account is blocked."_s);
}

// Of six pushes three arrive. The first two meet a switch that is off; the fourth repeats title
// and tag of the third. Another tag or another title alone is enough to be sent again.
TEST_F(WebAccountTests, TellsPhonesTheSameThingOnce) {
    WebAccount account;
    const auto push = [&](const QString& title, const QString& tag) {
        account.push(Notifier::Push::cardSafe, title, u"2 copies"_s, tag);
    };
    account.start();
    account.openAddress(signIn(account));
    ASSERT_TRUE(hasProfile(account));
    push(u"off"_s, u"a"_s);
    Preferences::set(u"remote.fromAnywhere"_s, true);
    Preferences::set(u"remote.push"_s, false);
    push(u"off"_s, u"a"_s);
    // A missing remote.push counts as on, a missing remote.fromAnywhere as off.
    Preferences::remove(u"remote.push"_s);
    push(u"A001 is safe"_s, u"a"_s);
    push(u"A001 is safe"_s, u"a"_s);
    push(u"A001 is safe"_s, u"b"_s);
    push(u"A002 is safe"_s, u"b"_s);
    ASSERT_TRUE(happens([&] { return server.pushes().size() == 3; }));
    EXPECT_EQ(server.pushes()[0]["title"], "A001 is safe");
    EXPECT_EQ(server.pushes()[1]["tag"], "b");
    EXPECT_EQ(server.pushes()[2]["title"], "A002 is safe");
}

#include "WebAccountTests.moc"
