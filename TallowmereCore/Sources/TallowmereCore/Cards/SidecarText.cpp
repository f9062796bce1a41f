/*
 * Searches text for names with values by plain character comparison, without building a tree, so
 * broken markup costs only the places where it is broken. The bytes are decoded once, then one
 * pass reports elements and a second one attributes. Both passes only move forward and look at a
 * limited piece for each value, which keeps the time in proportion to the text.
 */
#include "Cards/SidecarText.h"

#include <QStringDecoder>

namespace {

constexpr qsizetype longestValue = 200;

bool beginsName(QChar c) {
    return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c == u'_';
}

bool continuesName(QChar c) {
    return c.isLetterOrNumber() || c.isMark() || c == u'_' || c == u'.' || c == u':' || c == u'-';
}

// Content with any invalid UTF-8 is read as Latin-1 as a whole, where every byte is a character.
QString decoded(const QByteArray& content) {
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(content);
    return utf8.hasError() ? QString::fromLatin1(content) : text;
}

// The value from a position up to its end mark; empty when it is too long or has no end.
QStringView valueAt(QStringView text, qsizetype start, QChar endMark) {
    // One character more than the longest value, so that the end mark behind exactly 200
    // characters is still seen.
    const QStringView part = text.mid(start, longestValue + 1);
    return part.first(std::max<qsizetype>(part.indexOf(endMark), 0));
}

// <name …>value</name>. The closing name may also be the beginning of the opening one.
void scanElements(QStringView text, const SidecarText::Found& found) {
    qsizetype tagEnd = -1;  // the next ">"; looked up once for all "<" before it
    for (qsizetype at = text.indexOf(u'<'); at >= 0; at = text.indexOf(u'<', at)) {
        const qsizetype name = ++at;
        if (name >= text.size() || !beginsName(text[name])) continue;
        while (at < text.size() && continuesName(text[at])) ++at;
        // Searched again only when the scan has passed the last one; a search for every "<" could
        // take quadratic time.
        if (tagEnd < at) tagEnd = text.indexOf(u'>', at);
        if (tagEnd < 0) return;
        const QStringView value = valueAt(text, tagEnd + 1, u'<');
        const QStringView closing = text.mid(tagEnd + 1 + value.size());
        // An element with others inside fails here, and the scan goes on behind its name, so the
        // inner ones are still found.
        if (value.isEmpty() || !closing.startsWith(u"</")) continue;
        qsizetype same = 0;
        // With <Gamma.x>log</Gamma> five characters agree, and the name reported is "Gamma".
        while (name + same < at && same + 2 < closing.size() && closing[same + 2] == text[name + same])
            ++same;
        if (same == 0 || same + 2 >= closing.size() || closing[same + 2] != u'>') continue;
        found(text.mid(name, same).toString(), value.toString());
        // The 3 stands for "</" and ">".
        at = tagEnd + 1 + value.size() + same + 3;
    }
}

// name="value"
void scanAttributes(QStringView text, const SidecarText::Found& found) {
    qsizetype from = 0;  // names begin behind the last value
    for (qsizetype at = text.indexOf(u"=\""); at >= 0; at = text.indexOf(u"=\"", at)) {
        qsizetype name = at;
        while (name > from && continuesName(text[name - 1])) --name;
        while (name < at && !beginsName(text[name])) ++name;
        const QStringView value = valueAt(text, at + 2, u'"');
        const qsizetype nameEnd = at;
        at += 2;
        if (name == nameEnd || value.isEmpty()) continue;
        found(text.mid(name, nameEnd - name).toString(), value.toString());
        from = at = at + value.size() + 1;
    }
}

}  // namespace

void SidecarText::scan(const QByteArray& content, const Found& found) {
    const QString text = decoded(content);
    scanElements(text, found);
    scanAttributes(text, found);
}
