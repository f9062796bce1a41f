/*
 * Feeds the HTTP parser and the byte range parser with texts and compares what they make of them.
 * The parser works on whatever has arrived so far and answers with a complete request, a refusal
 * with its status, or neither while more is needed; status() turns these into 200, the error or 0.
 */
#include "TallowmereRemote/HTTPParser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TallowmereRemote/ByteRange.h"

namespace {

using namespace HTTPParser;

int status(const QByteArray& text) {
    const auto result = parse(text);
    if (const auto* invalid = std::get_if<Invalid>(&result)) return invalid->status;
    return std::holds_alternative<Complete>(result) ? 200 : 0;
}

// Only for texts that hold a whole request; std::get throws for another result.
HTTPRequest request(const QByteArray& text) {
    return std::get<Complete>(parse(text)).request;
}

TEST(HTTPParser, takesTheFirstOfSeveralRequestsOnceItIsWhole) {
    const QByteArray first =
        "post /api/automatik HTTP/1.0\r\nContent-Length: 3\r\nhost:  a:b \r\nHost: c\r\n\r\nabc";
    // Each shorter beginning must count as unfinished, even the one that lacks only the last byte
    // of the body.
    for (qsizetype i = 0; i < first.size(); ++i) EXPECT_EQ(status(first.left(i)), 0) << i;
    const auto result = std::get<Complete>(parse(first + "GET / HTTP/1.1\r\n\r\n"));
    // consumed ends behind the body, so the second request stays for the next call. Of the two
    // Host headers the later one holds.
    EXPECT_EQ(result.consumed, first.size());
    EXPECT_EQ(result.request.method, u"POST"_s);
    EXPECT_EQ(result.request.header(u"HOST"_s), u"c"_s);
    EXPECT_EQ(result.request.body, "abc");
}

TEST(HTTPParser, refusesWhatItDoesNotSpeak) {
    const auto get = [](const QByteArray& target, const QByteArray& headers = {}) {
        return "GET " + target + " HTTP/1.1\r\n" + headers + "\r\n";
    };
    // 16384 bytes without the end of a head are still waited on, and one more gives 431. A body of
    // 65536 bytes is waited for, while 65537 is refused from the header alone. Plain newlines
    // don't end a head.
    const QByteArray noise(16384, 'x');
    const struct {
        QByteArray text;
        int expected;
    } cases[] = {
        {noise, 0},
        {noise + "x", 431},
        {get("/", "A: " + noise + "\r\n"), 400},
        {get("/", "Content-Length: 65536\r\n"), 0},
        {get("/", "Content-Length: 65537\r\n"), 413},
        {get("/", "Content-Length: -1\r\n"), 400},
        {get("/", "Content-Length: ten\r\n"), 400},
        {get("/", "Transfer-Encoding: identity\r\n"), 501},
        {get("/", "no colon\r\n"), 400},
        {get("/", " : no name\r\n"), 400},
        {get("/", "A: \xff\r\n"), 400},
        {get("*"), 400},
        {get("http://cart/"), 400},
        {get("/%zz"), 400},
        {get("/%ff"), 400},
        {"GET / http/1.1\r\n\r\n", 400},
        {"GET  /  HTTP/1.1\r\n\r\n", 200},
        {"GET / more HTTP/1.1\r\n\r\n", 400},
        {"GET / HTTP/1.1\n\n", 0},
        {"\r\n\r\n", 400},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(status(text), expected) << text.left(60).constData();
}

TEST(HTTPParser, decodesPathQueryAndCookies) {
    const HTTPRequest found = request(
        "GET /a+%20b?x=1+2&y&=z&x=3&&bad=%zz&u=%C3%A4 HTTP/1.1\r\ncookie: a=1; b=2=3;;c=; a=4;=x; e= \r\n"
        "connection: Close\r\n\r\n");
    EXPECT_EQ(found.path, u"/a+ b"_s);
    // The last x holds, and an empty name or value is kept. bad is left out because of its broken
    // escape, which in a path would refuse the request.
    const QMap<QString, QString> query{{u"x"_s, u"3"_s}, {u"y"_s, {}}, {{}, u"z"_s}, {u"u"_s, u"ä"_s}};
    EXPECT_EQ(found.query, query);
    // The value is cut at the first equals sign only, so b is 2=3. Cookies without a name or value
    // are dropped.
    const QMap<QString, QString> cookies{{u"a"_s, u"4"_s}, {u"b"_s, u"2=3"_s}};
    EXPECT_EQ(found.cookies(), cookies);
    EXPECT_FALSE(found.keepAlive());
    EXPECT_TRUE(request("GET / HTTP/1.1\r\nConnection: keep-alive, close\r\n\r\n").keepAlive());
}

TEST(ByteRange, takesOneRangeThatBeginsInTheFile) {
    // With 1000 bytes, -200 means the last 200: 1000 - 200 = 800 up to 999. An end beyond the file
    // is held to 999, and so is a length beyond it to the start at 0.
    const struct {
        const char* header;
        std::optional<ByteRange> expected;
    } cases[] = {
        {"bytes=0-499", ByteRange{0, 499}},
        {"bytes=500-", ByteRange{500, 999}},
        {"bytes=-200", ByteRange{800, 999}},
        {"bytes=-2000", ByteRange{0, 999}},
        {"bytes=900-5000", ByteRange{900, 999}},
        {"bytes=1000-", {}},
        {"bytes=5-4", {}},
        {"bytes=0-1,5-6", {}},
        {"bytes=-0", {}},
        {"bytes=-", {}},
        {"items=0-1", {}},
        {"bytes=5", {}},
    };
    for (const auto& [header, expected] : cases)
        EXPECT_EQ(ByteRange::parse(QString::fromLatin1(header), 1000), expected) << header;
    EXPECT_FALSE(ByteRange::parse(u"bytes=0-"_s, 0));
}

}  // namespace
