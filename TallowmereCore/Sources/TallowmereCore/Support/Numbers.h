#pragma once

#include <QStringView>
#include <optional>

// Numbers in texts from outside, whatever the language of the system. The whole text must be the number: an
// optional sign and plain digits, no blanks. No value for anything else, nor for a number that does not fit.
namespace Numbers {

std::optional<qint64> whole(QStringView text);
std::optional<double> real(QStringView text);  // "25", "29.97", "1e3"; always finite

}  // namespace Numbers
