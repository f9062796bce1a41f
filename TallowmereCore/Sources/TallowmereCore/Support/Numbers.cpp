/*
 * Reads numbers from text in the same way under any locale, and returns nothing when the text does
 * not fit. All the functions end in read, which accepts a text only if the whole of it is one
 * number.
 */
#include "Support/Numbers.h"

#include <QByteArray>
#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

template <class Number>
std::optional<Number> read(QStringView text) {
    // from_chars knows no leading plus, so it is taken off here; without the second check "+-5"
    // would pass as -5.
    if (text.startsWith(u'+')) {
        text = text.mid(1);
        if (text.startsWith(u'-')) return std::nullopt;
    }
    const QByteArray characters = text.toLatin1();  // what is no Latin text becomes "?"
    Number number{};
    const auto [end, error] = std::from_chars(characters.begin(), characters.end(), number);
    if (error != std::errc() || end != characters.end()) return std::nullopt;
    return number;
}

}  // namespace

std::optional<qint64> Numbers::whole(QStringView text) {
    return read<qint64>(text);
}

std::optional<double> Numbers::real(QStringView text) {
    const auto number = read<double>(text);
    // from_chars also accepts "inf" and "nan"; they are refused here.
    return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<double> Numbers::leadingReal(QStringView text) {
    // "23.98 fps" gives 23.98. A sign in front ends the search at once, and the empty text gives
    // nothing.
    const auto end =
        std::find_if_not(text.begin(), text.end(), [](QChar c) { return c.isNumber() || c == u'.'; });
    return real(text.first(end - text.begin()));
}

// "30000/1001" gives about 29.97; "25/" has only one part and gives nothing.
std::optional<double> Numbers::ratio(const QString& text) {
    const QStringList parts = text.split(u'/', Qt::SkipEmptyParts);
    if (parts.size() != 2) return std::nullopt;
    const auto dividend = real(parts[0].trimmed()), divisor = real(parts[1].trimmed());
    if (!dividend || !divisor || *divisor <= 0) return std::nullopt;
    const double ratio = *dividend / *divisor;
    return std::isfinite(ratio) ? std::optional(ratio) : std::nullopt;
}
