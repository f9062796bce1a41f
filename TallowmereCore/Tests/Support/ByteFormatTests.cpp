/*
 * Checks how byte counts and speeds are written, including rounding at the borders between units
 * and values out of range.
 */
#include "Support/ByteFormat.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <limits>

TEST(ByteFormat, PicksTheUnitThatSuitsTheValue) {
    QLocale::setDefault(QLocale("en_US"));
    // The unit is picked after rounding: 999,500 would read 1000 KB, so it becomes 1 MB. The
    // largest quint64 is held to the signed maximum, hence 9.22 EB.
    const std::pair<quint64, const char*> cases[] = {
        {0, "0 KB"},
        {1000, "1 KB"},
        {1'499, "1 KB"},
        {999'499, "999 KB"},
        {999'500, "1 MB"},
        {1'250'000, "1.3 MB"},
        {30'000'000'000, "30 GB"},
        {1'234'567'890, "1.23 GB"},
        {999'994'999'999, "999.99 GB"},
        {999'995'000'000, "1 TB"},
        {std::numeric_limits<quint64>::max(), "9.22 EB"},
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(ByteFormat::string(bytes), text) << bytes;
    EXPECT_TRUE(ByteFormat::string(999).startsWith("999 "));

    // The default locale belongs to the whole process, so it is put back below.
    QLocale::setDefault(QLocale("de_DE"));
    EXPECT_EQ(ByteFormat::string(1'500'000), "1,5 MB");
    QLocale::setDefault(QLocale::system());
}

TEST(ByteFormat, SpeedsAreAmountsPerSecond) {
    EXPECT_EQ(ByteFormat::speed(240'000'000.9), "240 MB/s");
    EXPECT_EQ(ByteFormat::speed(-5), ByteFormat::string(0) + "/s");
    EXPECT_EQ(ByteFormat::speed(1e30), ByteFormat::string(std::numeric_limits<quint64>::max()) + "/s");
    EXPECT_EQ(ByteFormat::speed(std::nan("")), ByteFormat::string(0) + "/s");
}
