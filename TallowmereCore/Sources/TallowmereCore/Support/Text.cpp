/*
 * Trims, compares and splits texts by what people see rather than by how they are stored.
 * Comparisons go through the composed form, with shortcuts for identical or plain ASCII texts.
 */
#include "Support/Text.h"

#include <QTextBoundaryFinder>

QString Text::trimmed(const QString& text) {
    const auto isBlank = [](QChar c) { return c == u'\t' || c.category() == QChar::Separator_Space; };
    const auto first = std::find_if_not(text.begin(), text.end(), isBlank);
    // The search from the end stops at `first`, so a text of blanks alone gives an empty one.
    const auto last = std::find_if_not(text.rbegin(), std::make_reverse_iterator(first), isBlank).base();
    return text.mid(first - text.begin(), last - first);
}

QString Text::composed(const QString& text) {
    return text.normalized(QString::NormalizationForm_C);
}

bool Text::equal(const QString& a, const QString& b) {
    return a == b || composed(a) == composed(b);
}

bool Text::precedes(const QString& a, const QString& b) {
    const auto isPlain = [](QChar c) { return c.unicode() < 0x80; };
    // UTF-16 has the order of code points except above the basic plane; for ASCII there is nothing to do.
    if (std::all_of(a.begin(), a.end(), isPlain) && std::all_of(b.begin(), b.end(), isPlain)) return a < b;
    // In UTF-16, U+1F600 begins with 0xD83D and would come before U+FF5E; as whole code points it
    // comes after.
    return composed(a).toUcs4() < composed(b).toUcs4();
}

QStringList Text::characters(const QString& text) {
    QStringList characters;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    // The finder gives -1 after the last boundary, which ends the loop.
    for (qsizetype start = 0, end; (end = finder.toNextBoundary()) > 0; start = end)
        characters.append(text.mid(start, end - start));
    return characters;
}
