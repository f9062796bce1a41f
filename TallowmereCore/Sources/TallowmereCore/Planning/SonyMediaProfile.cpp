/*
 * Looks for the camera that formatted a Sony card by trying the likely places of its profile one
 * after another. Each place goes through textOf and then parse, which takes two attributes from
 * the first System tag. A place that can't be read, is not valid UTF-8 or names no model only
 * passes the turn to the next, so a TMError from reading ends as an empty result.
 */
#include "Planning/SonyMediaProfile.h"

#include <QRegularExpression>
#include <QStringDecoder>

#include "Support/ReadFile.h"
#include "Support/TMError.h"
#include "Support/Text.h"

namespace {

constexpr qint64 sizeLimit = 999'999;

// A plain text search, not an XML parser: the value is what stands between name=" and the next
// quote. An empty or blank value counts as absent.
std::optional<QString> attribute(const QString& tag, const QString& name) {
    const QString opening = name + u"=\""_s;
    const qsizetype found = tag.indexOf(opening);
    if (found < 0) return std::nullopt;
    const qsizetype start = found + opening.size();
    const qsizetype end = tag.indexOf(u'"', start);
    if (end < 0) return std::nullopt;
    const QString value = Text::trimmed(tag.mid(start, end - start));
    return value.isEmpty() ? std::nullopt : std::optional(value);
}

std::optional<QString> textOf(const QString& path) {
    try {
        QStringDecoder utf8(QStringDecoder::Utf8);
        // The decoder works only when its result becomes a QString. With auto here, hasError would
        // be asked before anything was decoded.
        const QString text = utf8(readFile(path, sizeLimit));
        return utf8.hasError() ? std::nullopt : std::optional(text);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

}  // namespace

std::optional<SonyMediaProfile::Info> SonyMediaProfile::read(const QString& root,
                                                             const QList<QString>& candidates) {
    QList<QString> places;
    for (const QString& path : candidates)
        if (path.endsWith(u"ROOT/MEDIAPRO.XML"_s, Qt::CaseInsensitive)) places << path;
    // The usual places come after the candidates, so a path found on the card wins, and a call
    // without candidates still has somewhere to look.
    places << u"PRIVATE/M4ROOT/MEDIAPRO.XML"_s << u"M4ROOT/MEDIAPRO.XML"_s << u"XDROOT/MEDIAPRO.XML"_s;
    for (const QString& place : std::as_const(places)) {
        const auto text = textOf(root + u'/' + place);
        if (!text) continue;
        if (const auto info = parse(*text)) return info;
    }
    return std::nullopt;
}

std::optional<SonyMediaProfile::Info> SonyMediaProfile::parse(const QString& text) {
    static const QRegularExpression system(u"<System\\b[^>]*>"_s);
    // Without a match the tag is empty, attribute finds nothing in it and the text is refused
    // below.
    const QString tag = system.match(text).captured();
    auto model = attribute(tag, u"systemKind"_s);
    if (!model) return std::nullopt;
    // "ILME-FX6V ver.1.00"
    const qsizetype version = model->indexOf(u" ver"_s);
    if (version >= 0) model->truncate(version);
    return Info{*model, attribute(tag, u"systemId"_s)};
}
