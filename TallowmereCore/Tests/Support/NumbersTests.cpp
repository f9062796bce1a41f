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
    const Case cases[] = {
        {u"25", 25, 25},
        {u"+007", 7, 7},
        {u"-1", -1, -1},
        {u"29.97", {}, 29.97},
        {u".5", {}, 0.5},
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

}  // namespace
