#pragma once

#include "Support/ReportLanguage.h"

// One text in German and English, German first.
struct LText {
    QString de;
    QString en;

    QString text(ReportLanguage language) const { return language == ReportLanguage::en ? en : de; }
    QString current() const { return text(uiLanguage()); }

    JSON_FIELDS(LText, de, en)
    bool operator==(const LText&) const = default;
};

namespace LTextDetails {
inline const QString& inLanguage(const QString& value, ReportLanguage) {
    return value;
}
inline QString inLanguage(const char* value, ReportLanguage) {
    return QString::fromUtf8(value);
}
inline const QString& inLanguage(const LText& value, ReportLanguage language) {
    return language == ReportLanguage::en ? value.en : value.de;
}
template <class Number>
requires std::is_integral_v<Number> QString inLanguage(Number value, ReportLanguage) {
    return QString::number(value);
}
}  // namespace LTextDetails

// A message is one sentence in each language. "%1" and so on stand for the values: texts, whole numbers, or
// texts that are in both languages themselves.
//
//     text("„%1“ ist schreibgeschützt.", "“%1” is read-only.", volume.name)
template <class... Values>
LText text(const QString& de, const QString& en, const Values&... values) {
    using LTextDetails::inLanguage;
    if constexpr (sizeof...(Values) == 0)
        return {de, en};
    else
        return {de.arg(inLanguage(values, ReportLanguage::de)...),
                en.arg(inLanguage(values, ReportLanguage::en)...)};
}
