/*
 * Cleans a camera's serial number and drops values that identify no camera, so that they don't
 * pass for a real one.
 */
#include "Metadata/SerialNumber.h"

#include <algorithm>

#include "Support/Text.h"

std::optional<QString> SerialNumber::normalize(const std::optional<QString>& serial) {
    static constexpr const char* placeholders[] = {"4294967295", "FFFFFFFF",   "ffffffff",
                                                   "-1",         "2147483647", "0xFFFFFFFF"};
    if (!serial) return std::nullopt;
    const QString trimmed = Text::trimmed(*serial);
    const bool onlyZeros =
        std::ranges::all_of(trimmed, [](QChar c) { return c == u'0'; });  // also when empty
    // Compared exactly after trimming, which is why FFFFFFFF is listed in both cases.
    const bool placeholder =
        std::ranges::any_of(placeholders, [&](const char* text) { return trimmed == QLatin1String(text); });
    if (onlyZeros || placeholder) return std::nullopt;
    return trimmed;
}
