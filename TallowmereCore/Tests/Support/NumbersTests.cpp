/*
 * Checks the readers for whole numbers, decimals, leading numbers and ratios, which give an empty
 * result for text they do not accept.
 */
#include "Support/Numbers.h"

#include <gtest/gtest.h>

#include <QString>

namespace {

TEST(Numbers, OnlyWholeTextsCount) {
    struct Case {
        const char16_t* text;
        std::optional<qint64> whole;
        std::optional<double> real;
    };
    // An empty column means the text is refused. One above the largest qint64 still reads as a
    // double, but 1e999 is beyond that too. Spaces and a decimal comma are refused, whatever the
    // locale.
    const Case cases[] = {
        {u"25", 25, 25},
        {u"+007", 7, 7},
        {u"-1", -1, -1},
        {u"29.97", {}, 29.97},
        {u".5", {}, 0.5},
        {u"5.", {}, 5},
        {u"1e3", {}, 1000},
        {u"9223372036854775807", 9223372036854775807, 9223372036854775807.0},
        {u"9223372036854775808", {}, 9223372036854775808.0},
        {u"1e999", {}, {}},
        {u"inf", {}, {}},
        {u"nan", {}, {}},
        {u"0x10", {}, {}},
        {u"+-1", {}, {}},
        {u" 1", {}, {}},
        {u"1 ", {}, {}},
        {u"1,5", {}, {}},
        {u"\u0661", {}, {}},  // a digit of another script
        {u"+", {}, {}},
        {u"", {}, {}},
    };
    for (const Case& test : cases) {
        const std::string name = QStringView(test.text).toString().toStdString();
        EXPECT_EQ(Numbers::whole(test.text), test.whole) << name;
        EXPECT_EQ(Numbers::real(test.text), test.real) << name;
    }
}

TEST(Numbers, ReadsTheBeginningOfAText) {
    EXPECT_EQ(Numbers::leadingReal(u"23.98p"), 23.98);
    EXPECT_EQ(Numbers::leadingReal(u"025.000-ND"), 25);
    EXPECT_EQ(Numbers::leadingReal(u"p25"), std::nullopt);
    // Not 1.2: a second point makes the whole beginning unclear.
    EXPECT_EQ(Numbers::leadingReal(u"1.2.3"), std::nullopt);
    EXPECT_EQ(Numbers::leadingReal(u""), std::nullopt);
}

TEST(Numbers, ReadsRatios) {
    EXPECT_EQ(Numbers::ratio("24000/1001"), 24000.0 / 1001);
    // Unlike the readers above, this one allows space around the numbers.
    EXPECT_EQ(Numbers::ratio(" 25 / 1\r\n"), 25);
    // Both parts are needed and the divisor must be positive. The last pair is valid by itself,
    // but its quotient overflows to infinity.
    for (const char* none : {"", "25", "1/0", "1/-1", "1/2/3", "a/1", "1e300/1e-300"})
        EXPECT_EQ(Numbers::ratio(none), std::nullopt) << none;
}

}  // namespace
