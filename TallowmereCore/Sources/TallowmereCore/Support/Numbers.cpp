#include "Support/Numbers.h"

#include <QByteArray>
#include <charconv>
#include <cmath>

namespace {

template <class Number>
std::optional<Number> read(QStringView text) {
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
    return number && std::isfinite(*number) ? number : std::nullopt;
}
