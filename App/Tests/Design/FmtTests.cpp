/*
 * Checks how durations, speeds and dates are written, at the limits of rounding and in both
 * interface languages.
 */
#include "Design/Fmt.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Platform/Preferences.h"

TEST(Fmt, WritesDurations) {
    // Rounding comes before the split into units: 59.5 becomes 60 and so 1 min 0 s. Negative,
    // infinite and undefined values give a dash.
    const std::pair<double, QString> cases[] = {
        {0, u"0 s"_s},         {59.4, u"59 s"_s},          {59.5, u"1 min 0 s"_s},
        {187, u"3 min 7 s"_s}, {3600, u"1 h 0 min 0 s"_s}, {7205, u"2 h 0 min 5 s"_s},
        {-1, u"–"_s},          {INFINITY, u"–"_s},         {NAN, u"–"_s}};
    for (const auto& [seconds, text] : cases) EXPECT_EQ(Fmt::duration(seconds), text) << seconds;
}

TEST(Fmt, FollowsTheInterfaceLanguage) {
    Preferences::set(u"app.language"_s, u"de"_s);
    EXPECT_EQ(Fmt::speed(1.5e9), u"1,5 GB/s"_s);
    EXPECT_EQ(Fmt::day(u"2025-03-07"_s), u"07.03.2025"_s);
    Preferences::set(u"app.language"_s, u"en"_s);
    EXPECT_EQ(Fmt::speed(1.5e9), u"1.5 GB/s"_s);
    EXPECT_EQ(Fmt::speed(999.4e6), u"999 MB/s"_s);
    EXPECT_EQ(Fmt::day(u"2025-03-07"_s), u"2025-03-07"_s);
    // The setting would otherwise stay in force for the tests that run afterwards.
    Preferences::remove(u"app.language"_s);
}
