#pragma once

#include <QString>

#include "Design/UiTexts.h"
#include "Support/Date.h"

// Values as people read them, in the interface language.
namespace Fmt {

QString duration(double seconds);                     // "3 min 7 s"
QString dateTime(Date date);                          // short date and time of day
QString speed(double bytesPerSecond);                 // "850 MB/s", "1.5 GB/s"
QString day(const QString& day);                      // a shooting day, "2026-12-31"
QString shootDay(qint64 number, const QString& day);  // "DT04 31.12.2026"
QString path(const QString& path, int longest);       // shortened at its beginning, which says the least

}  // namespace Fmt

// A text of the interface: ui(u"Heute"_s, u"Today"_s), with values in their places like text(). Used as it
// is, and not as a part of another text, it changes with the language wherever it is shown.
template <class... Values>
QString ui(const QString& de, const QString& en, const Values&... values) {
    return UiTexts::shown(text(de, en, values...));
}
inline QString ui(const LText& text) {
    return UiTexts::shown(text);
}
