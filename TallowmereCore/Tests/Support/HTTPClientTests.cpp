/*
 * Sends requests to a local AccountServer, which answers as each test has arranged and records the
 * calls it gets. The tests cover what goes out, which answers come back as a status and which as a
 * TMError, and when a request is given up. A client made by the server reaches it under any host
 * name used here, so https addresses can be tried without a network.
 */
#include "Support/HTTPClient.h"

#include <gtest/gtest.h>

#include "Kit/AccountServer.h"

using namespace std::chrono_literals;

namespace {

// Puts each outcome into one text, so that a status, a cancellation and an error can be compared
// alike.
QString failure(const HTTPClient& client, const HTTPClient::Request& request) {
    try {
        return u"status %1"_s.arg(client.send(request).status);
    } catch (const TMError& error) {
        return error.isCancelled() ? u"cancelled"_s : error.text().en;
    }
}

}  // namespace

TEST(HTTPClientTests, GivesEveryAnswerOfTheServer) {
    AccountServer server;
    server.publish(u"notes.txt"_s, "hello");
    const HTTPClient client;
    const auto found = client.send({.url = HTTPClient::below(server.url(), u"notes.txt"_s)});
    EXPECT_EQ(found.status, 200);
    EXPECT_EQ(found.body, "hello");

    // Error statuses are answers too and must not throw. A 204 has no body by definition.
    for (const int status : {204, 400, 401, 404, 418, 429, 500, 503, 599}) {
        server.answerNext(u"x"_s, {.status = status, .body = status == 204 ? "" : "why"});
        const auto answer = client.send({.url = HTTPClient::below(server.url(), u"x"_s)});
        EXPECT_EQ(answer.status, status);
        EXPECT_EQ(answer.body, status == 204 ? "" : "why");
    }
}

TEST(HTTPClientTests, SendsWhatItIsGiven) {
    AccountServer server;
    server.answerNext(u"put"_s, {});
    // The length is given because the text would otherwise end at the zero byte.
    QByteArray body("\0\xff", 2);
    body += QByteArray(3'000'000, 'x');
    server.client().send({.method = "PUT",
                          .url = QUrl(u"https://account.example.com/put?a=b%2Bc"_s),
                          .headers = {{"X-Name", "one\r\nX-Other: two"}},
                          .body = body});
    const auto call = server.calls(u"put"_s).value(0);
    EXPECT_EQ(call.method, u"PUT"_s);
    EXPECT_EQ(call.query[u"a"_s], u"b+c"_s);
    EXPECT_EQ(call.headers[u"host"_s], u"account.example.com"_s);
    // The line break is taken out of the value. Left in, it would begin a second header of its
    // own.
    EXPECT_EQ(call.headers[u"x-name"_s], u"oneX-Other: two"_s);
    EXPECT_FALSE(call.headers.contains(u"x-other"_s));
    // Compared outside EXPECT_EQ, which would print megabytes on failure.
    EXPECT_TRUE(call.body == body);
}

TEST(HTTPClientTests, EndsInTimeWhateverTheServerDoes) {
    AccountServer server;
    using Answer = AccountServer::Answer;
    // Each request may wait 500 ms and take 1000 bytes. A body of exactly 1000 still passes.
    const auto after = [&](const Answer& answer) {
        server.answerNext(u"x"_s, answer);
        return failure(HTTPClient(),
                       {.url = HTTPClient::below(server.url(), u"x"_s), .patience = 500ms, .limit = 1000});
    };
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(after({.fault = Answer::hangs}), u"No answer."_s);
    // Bytes that merely trickle in must not extend the wait for ever.
    EXPECT_EQ(after({.fault = Answer::trickles}), u"No answer."_s);
    EXPECT_EQ(after({.body = QByteArray(5'000'000, ' ')}), u"The answer is too large."_s);
    EXPECT_EQ(after({.body = QByteArray(1000, ' ')}), u"status 200"_s);
    const QString brokenOff = after({.body = "half", .fault = Answer::breaksOff});
    // Half a body must not pass for a whole answer, even though its status has arrived.
    EXPECT_FALSE(brokenOff.startsWith(u"status")) << brokenOff.toStdString();
    EXPECT_EQ(failure(HTTPClient(), {.url = QUrl(u"http://127.0.0.1:1/"_s)}), u"Connection refused"_s);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);

    const auto cancel = std::make_shared<CancelToken>();
    server.answerNext(u"x"_s, {.fault = Answer::hangs});
    std::thread user([&] {
        std::this_thread::sleep_for(200ms);
        cancel->cancel();
    });
    // The cancel comes from another thread after 200 ms, while the request is waiting for an
    // answer.
    EXPECT_EQ(failure(HTTPClient(), {.url = HTTPClient::below(server.url(), u"x"_s), .cancel = cancel}),
              u"cancelled"_s);
    // A thread must be joined before it is destroyed, or the program is terminated.
    user.join();
}

TEST(HTTPClientTests, GoesNowhereElse) {
    AccountServer server;
    const HTTPClient client = server.client();
    const AccountServer::Answer elsewhere{.status = 302, .headers = {{u"Location"_s, u"/file"_s}}};
    server.publish(u"file"_s, "moved");
    // Arranged for two requests: one that stops at the redirect and one that follows it.
    server.answerNext(u"x"_s, elsewhere, 2);
    EXPECT_EQ(client.send({.url = QUrl(u"https://a.example.com/x"_s)}).status, 302);
    EXPECT_EQ(server.calls(u"file"_s).size(), 0);
    EXPECT_EQ(client.send({.url = QUrl(u"https://a.example.com/x"_s), .followRedirects = true}).body,
              "moved");

    server.answerNext(u"x"_s, {.status = 302, .headers = {{u"Location"_s, u"http://a.example.com/file"_s}}});
    // More redirects than the client will follow. It then hands back the last 302 instead of going
    // round for ever.
    server.answerNext(u"loop"_s, {.status = 302, .headers = {{u"Location"_s, u"/loop"_s}}}, 100);
    const QString insecure = u"The connection would not be encrypted."_s;
    EXPECT_EQ(failure(client, {.url = QUrl(u"https://a.example.com/x"_s), .followRedirects = true}),
              insecure);
    // Plain http is refused here, while the tests above use it for 127.0.0.1. A redirect is held
    // to the same rule as a first address.
    EXPECT_EQ(failure(client, {.url = QUrl(u"http://a.example.com/x"_s)}), insecure);
    EXPECT_EQ(failure(client, {.url = QUrl(u"file:///etc/passwd"_s)}), insecure);
    EXPECT_EQ(failure(client, {.url = QUrl(u"https://a.example.com/loop"_s), .followRedirects = true}),
              u"status 302"_s);
}

TEST(HTTPClientTests, HandsOverALargeFileInPieces) {
    AccountServer server;
    QByteArray file(40'000'000, Qt::Uninitialized);
    // The quotient shifts the pattern as it goes along, so pieces that are lost or swapped show
    // up.
    for (qsizetype i = 0; i < file.size(); ++i) file[i] = char(i * 7 + i / 251);
    server.publish(u"release"_s, file);
    // Shared with the callback, so the buffer lives as long as either of them needs it.
    const auto taken = std::make_shared<QByteArray>();
    const auto answer = HTTPClient().send({.url = HTTPClient::below(server.url(), u"release"_s),
                                           .limit = file.size(),
                                           .receive = [taken](const QByteArray& piece) { *taken += piece; }});
    // Whatever goes to the callback is not collected in the body as well. The limit equals the
    // file's size, which is just enough.
    EXPECT_TRUE(answer.body.isEmpty());
    EXPECT_TRUE(*taken == file);
}

TEST(HTTPClientTests, BuildsAddresses) {
    for (const char* server : {"https://a.example.com/account", "https://a.example.com/account/"}) {
        const QUrl base(QString::fromLatin1(server));
        // A slash at the end of the base makes no difference. The one inside the name is encoded,
        // so the name remains a single part of the path.
        EXPECT_EQ(HTTPClient::below(base, u"phones/"_s + HTTPClient::encoded(u"a b/ü."_s)).toEncoded(),
                  "https://a.example.com/account/phones/a%20b%2F%C3%BC.");
        // The percent sign is encoded again, so %25 in a value arrives as %25 and not as a bare
        // percent sign.
        EXPECT_EQ(HTTPClient::below(base, u"link"_s, {{u"name"_s, u"A+B & 100%25"_s}}).toEncoded(),
                  "https://a.example.com/account/link?name=A%2BB%20%26%20100%2525");
    }
}
