/*
 * Checks one English and one German number written as words.
 */
#include "Support/NumberWords.h"

#include <gtest/gtest.h>

TEST(NumberWords, SpellsNumbersOut) {
    EXPECT_EQ(numberInWords(12, ReportLanguage::en), "twelve");
    EXPECT_EQ(numberInWords(123, ReportLanguage::de), "einhundertdreiundzwanzig");
}
