/*
 * Reads one request from the start of the bytes received so far. It keeps no state: on Incomplete
 * the caller comes back with a longer buffer, and parsing starts from the beginning. Head, body
 * length and target are checked in that order, and the first problem decides the status of the
 * Invalid result.
 */
#include "TallowmereRemote/HTTPParser.h"

#include <QUtf8StringView>

#include "Support/Numbers.h"
#include "Support/Text.h"

namespace {

struct Target {
    QString path;
    QMap<QString, QString> query;
};

// No value for a broken escape or for bytes that are no text.
std::optional<QString> percentDecoded(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    for (qsizetype i = bytes.indexOf('%'); i >= 0; i = bytes.indexOf('%', i + 1))
        if (i + 2 >= bytes.size() || !isxdigit(uchar(bytes[i + 1])) || !isxdigit(uchar(bytes[i + 2])))
            return std::nullopt;
    const QByteArray decoded = QByteArray::fromPercentEncoding(bytes);
    return QUtf8StringView(decoded).isValidUtf8() ? std::optional(QString::fromUtf8(decoded)) : std::nullopt;
}

std::optional<Target> splitTarget(const QString& target) {
    if (!target.startsWith(u'/')) return std::nullopt;
    const qsizetype mark = target.indexOf(u'?');
    // Split before decoding, so that an escaped question mark stays part of the path. Without a
    // query, mark is -1 and left() returns the whole target.
    const auto path = percentDecoded(target.left(mark));
    if (!path) return std::nullopt;
    Target result{*path, {}};
    if (mark < 0) return result;
    // The plus signs become spaces before the escapes are decoded: "1+2" gives "1 2", while
    // "1%2B2" keeps its plus.
    const QStringList items = target.mid(mark + 1).replace(u'+', u' ').split(u'&', Qt::SkipEmptyParts);
    for (const QString& item : items) {
        const qsizetype equals = item.indexOf(u'=');
        const auto key = percentDecoded(item.left(equals));
        const auto value = percentDecoded(equals < 0 ? QString() : item.mid(equals + 1));
        // A broken escape drops only its own item, whereas one in the path fails the request. Of
        // several items with one key, the last wins.
        if (key && value) result.query[*key] = *value;
    }
    return result;
}

}  // namespace

HTTPParser::Result HTTPParser::parse(const QByteArray& buffer) {
    const QByteArray endOfHead = "\r\n\r\n";
    const qsizetype headSize = buffer.indexOf(endOfHead);
    // Without an end of the head, more bytes may still bring it, until the buffer is over the
    // limit.
    if (headSize < 0) return buffer.size() > maxHeaderBytes ? Result(Invalid{431}) : Incomplete();
    if (headSize > maxHeaderBytes) return Invalid{400};

    const QByteArray head = buffer.left(headSize);
    if (!QUtf8StringView(head).isValidUtf8()) return Invalid{400};
    QStringList lines = QString::fromUtf8(head).split(u"\r\n"_s);
    const QStringList requestLine = lines.takeFirst().split(u' ', Qt::SkipEmptyParts);
    if (requestLine.size() != 3 || !requestLine[2].startsWith("HTTP/1."_L1)) return Invalid{400};

    HTTPRequest request;
    request.method = requestLine[0].toUpper();
    for (const QString& line : lines) {
        if (line.isEmpty()) continue;
        const qsizetype colon = line.indexOf(u':');
        const QString name = Text::trimmed(line.left(colon)).toLower();
        if (colon < 0 || name.isEmpty()) return Invalid{400};
        request.headers[name] = Text::trimmed(line.mid(colon + 1));
    }
    if (request.headers.contains(u"transfer-encoding"_s)) return Invalid{501};

    qsizetype bodySize = 0;
    if (const auto length = request.header(u"content-length"_s)) {
        const auto number = Numbers::whole(*length);
        if (!number || *number < 0) return Invalid{400};
        // Checked before waiting for the body, so that one too large is refused without being
        // collected.
        if (*number > maxBodyBytes) return Invalid{413};
        bodySize = qsizetype(*number);
    }
    const qsizetype bodyStart = headSize + endOfHead.size();
    if (buffer.size() - bodyStart < bodySize) return Incomplete();
    request.body = buffer.mid(bodyStart, bodySize);

    auto target = splitTarget(requestLine[1]);
    if (!target) return Invalid{400};
    request.path = std::move(target->path);
    request.query = std::move(target->query);
    // With a head of 100 bytes and a body of 20, the body starts at 104 and 124 bytes are
    // consumed.
    return Complete{std::move(request), bodyStart + bodySize};
}
