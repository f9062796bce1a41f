#pragma once

#include <QStringList>

// Texts as people see them.
namespace Text {

// Without blanks at both ends: tabs and every kind of space, but not line breaks.
QString trimmed(const QString& text);

// The composed form (NFC): names that may come from different file systems are compared in it.
QString composed(const QString& text);

// Whether two texts are canonically equivalent: "é" is the same in one piece and with a combining accent.
bool equal(const QString& a, const QString& b);

// The plain order of texts: by the code points of their composed forms, independent of any language.
bool precedes(const QString& a, const QString& b);

// The user-perceived characters of a text (grapheme clusters).
QStringList characters(const QString& text);

}  // namespace Text
