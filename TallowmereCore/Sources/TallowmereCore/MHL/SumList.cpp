/*
 * Converts between the text of a checksum list and a map by path. Both directions use the same
 * table of escapes, so a path with line feeds or backslashes survives being written and read
 * again.
 */
#include "MHL/SumList.h"

namespace {

// A path with line feeds or backslashes is written with escapes, and its line begins with a backslash.
constexpr std::pair<char, char> escapes[] = {{'\\', '\\'}, {'\n', 'n'}};

QByteArray escaped(const QByteArray& path) {
    QByteArray text;
    for (const char c : path) {
        const auto escape = std::find_if(std::begin(escapes), std::end(escapes),
                                         [&](const auto& candidate) { return candidate.first == c; });
        if (escape == std::end(escapes)) {
            text += c;
        } else {
            text += '\\';
            text += escape->second;
        }
    }
    return text;
}

// A backslash at the very end stays as it is. One before a character that is not in the table is
// dropped together with that character.
QByteArray unescaped(const QByteArray& text) {
    QByteArray path;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            path += text[i];
            continue;
        }
        const char name = text[++i];
        for (const auto& [c, escape] : escapes)
            if (escape == name) path += c;
    }
    return path;
}

}  // namespace

SumList::Sums SumList::parse(const QByteArray& text) {
    Sums sums;
    for (const QByteArray& line : text.split('\n')) {
        const qsizetype blank = line.indexOf(' ');
        // The first blank ends the checksum and must be followed by a second one. Blanks in the
        // path do no harm.
        if (blank < 0 || line.mid(blank, 2) != "  ") continue;
        const QByteArray path = line.mid(blank + 2);
        // In "\abc  x" the blank is at 4, so the three characters after the backslash are the
        // checksum. When a path occurs twice, the last line counts.
        if (line.startsWith('\\'))
            sums.insert(unescaped(path), line.mid(1, blank - 1));
        else
            sums.insert(path, line.left(blank));
    }
    return sums;
}

QByteArray SumList::text(const Sums& sums) {
    QByteArray text;
    for (auto sum = sums.begin(); sum != sums.end(); ++sum) {
        const QByteArray path = escaped(sum.key());
        // Each escape makes the path longer, so a different size means that there was something to
        // escape.
        if (path.size() != sum.key().size()) text += '\\';
        text += *sum + "  " + path + '\n';
    }
    return text;
}
