/*
 * Looks up headers, query items and cookies in a parsed request. Header names are stored in lower
 * case, so header() lowers the name it is given, while query names have to match exactly.
 */
#include "TallowmereRemote/HTTPRequest.h"

#include "Support/Text.h"

namespace {

std::optional<QString> found(const QMap<QString, QString>& values, const QString& name) {
    const auto value = values.constFind(name);
    return value != values.constEnd() ? std::optional(*value) : std::nullopt;
}

}  // namespace

std::optional<QString> HTTPRequest::header(const QString& name) const {
    return found(headers, name.toLower());
}

std::optional<QString> HTTPRequest::queryItem(const QString& name) const {
    return found(query, name);
}

QMap<QString, QString> HTTPRequest::cookies() const {
    QMap<QString, QString> cookies;
    const QStringList pieces = headers.value(u"cookie"_s).split(u';', Qt::SkipEmptyParts);
    for (const QString& piece : pieces) {
        const qsizetype equals = piece.indexOf(u'=');
        // Pieces without a name or a value are skipped. Only the first equals sign divides, so
        // "a=b=c" gives "b=c".
        if (equals < 1 || equals == piece.size() - 1) continue;
        cookies[Text::trimmed(piece.left(equals))] = Text::trimmed(piece.mid(equals + 1));
    }
    return cookies;
}

bool HTTPRequest::keepAlive() const {
    // Without the header the connection stays open, as HTTP/1.1 has it.
    return headers.value(u"connection"_s).toLower() != "close"_L1;
}
