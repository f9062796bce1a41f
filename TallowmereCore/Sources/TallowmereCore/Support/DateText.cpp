/*
 * Writes moments for people: either by a pattern in this computer's time zone, or as a distance
 * from now, in the largest unit that suits it and in ICU's words for the language.
 */
#include "Support/DateText.h"

#include <unicode/ureldatefmt.h>

#include <QDateTime>
#include <cmath>

QString DateText::local(Date date, const QString& pattern) {
    // Dates come from cards and files: what no calendar holds stays within what can be converted.
    constexpr double farAway = 1e11;
    const double seconds = std::clamp(secondsSince1970(date), -farAway, farAway);
    // Rounds down before 1970 too: -0.5 becomes -1, where the cast alone would give 0.
    return QDateTime::fromSecsSinceEpoch(qint64(std::floor(seconds))).toString(pattern);
}

QString DateText::ago(Date date, Date now, ReportLanguage language) {
    constexpr struct {
        URelativeDateTimeUnit unit;
        double seconds, longest;
    } units[] = {{UDAT_REL_UNIT_SECOND, 60, 60},         {UDAT_REL_UNIT_MINUTE, 60, 3600},
                 {UDAT_REL_UNIT_HOUR, 3600, 86400},      {UDAT_REL_UNIT_DAY, 86400, 14 * 86400},
                 {UDAT_REL_UNIT_WEEK, 7 * 86400, 6e6},   {UDAT_REL_UNIT_MONTH, 30.44 * 86400, 6e7},
                 {UDAT_REL_UNIT_YEAR, 365.25 * 86400, 0}};
    // Clocks differ: nothing was seen in the future.
    const double passed = std::max(0.0, (now - date).count());
    // The 0 in the year's row means no end, so a unit is always found. 90 seconds are too many for
    // the first row but under 3600, so they count as minutes: 90 / 60, rounded down, is 1.
    const auto* unit = std::ranges::find_if(
        units, [&](const auto& unit) { return passed < unit.longest || unit.longest == 0; });

    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<URelativeDateTimeFormatter, decltype(&ureldatefmt_close)> format(
        ureldatefmt_open(rawValue(language).toLatin1(), nullptr, UDAT_STYLE_LONG,
                         UDISPCTX_CAPITALIZATION_NONE, &status),
        ureldatefmt_close);
    // ICU does nothing once `status` holds a failure, so the one check below covers opening too. A
    // text that does not fit in here also fails and gives an empty string.
    std::array<UChar, 100> text{};
    const int32_t length = ureldatefmt_format(format.get(), -std::floor(passed / unit->seconds), unit->unit,
                                              text.data(), int32_t(text.size()), &status);
    return U_SUCCESS(status) ? QString::fromUtf16(text.data(), length) : QString();
}
