/*
 * Checks the wording of past times in German and English against a fixed present, so the clock has
 * no influence.
 */
#include "Support/DateText.h"

#include <gtest/gtest.h>

TEST(DateText, SaysHowLongAgo) {
    const Date now = dateFromSeconds(1'798'725'900);
    // Amounts are cut, not rounded: 23.9 hours give 23, and 200 days give 6 months. A time still
    // to come reads as now.
    const struct {
        double hours;
        const char *de, *en;
    } cases[] = {{-5, "jetzt", "now"},
                 {0.05, "vor 3 Minuten", "3 minutes ago"},
                 {23.9, "vor 23 Stunden", "23 hours ago"},
                 {25, "gestern", "yesterday"},
                 {24 * 6, "vor 6 Tagen", "6 days ago"},
                 {24 * 21, "vor 3 Wochen", "3 weeks ago"},
                 {24 * 200, "vor 6 Monaten", "6 months ago"},
                 {24 * 365 * 3.1, "vor 3 Jahren", "3 years ago"}};
    for (const auto& [hours, de, en] : cases) {
        const Date date = now - std::chrono::duration<double, std::ratio<3600>>(hours);
        EXPECT_EQ(DateText::ago(date, now, ReportLanguage::de).toStdString(), de);
        EXPECT_EQ(DateText::ago(date, now, ReportLanguage::en).toStdString(), en);
    }
}
