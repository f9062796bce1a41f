#pragma once

#include <QString>
#include <optional>

// Numbers in texts from outside, whatever the language of the system. The whole text must be the number: an
// optional sign and plain digits, no blanks. No value for anything else, nor for a number that does not fit.
namespace Numbers {

std::optional<qint64> whole(QStringView text);
std::optional<double> real(QStringView text);  // "25", "29.97", "1e3"; always finite

// The number that a text begins with: 23.98 for "23.98p".
std::optional<double> leadingReal(QStringView text);

// "24000/1001" as one number; none unless the divisor is above 0.
std::optional<double> ratio(const QString& text);

}  // namespace Numbers
