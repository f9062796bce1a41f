/*
 * Pins down the exact texts and numbers that dates, languages and errors turn into. Dates are
 * checked in both directions against seconds since 1970. The language test works on the stored
 * app.language setting, which the whole process shares, so it has to remove it again at its end.
 */
#include <gtest/gtest.h>

#include "Platform/Preferences.h"
#include "Support/ISO8601.h"
#include "Support/TMError.h"

TEST(ISO8601, ReadsInternetDateTimesOnly) {
    struct Case {
        const char* text;
        std::optional<double> seconds;
    };
    // A zone is required, with or without a colon: 10:00 at -0330 is 13:30 UTC, 12600 seconds
    // after the first case. Days and hours that do not exist are refused, not carried over into
    // the next day.
    for (const Case& test : {Case{"2024-05-01T10:00:00Z", 1714557600},
                             {"2024-05-01T10:00:00.250+02:00", 1714550400.25},
                             {"2024-05-01T10:00:00-0330", 1714570200},
                             {"2024-05-01", {}},
                             {"2024-05-01T10:00:00", {}},
                             {"2024-02-30T10:00:00Z", {}},
                             {"2024-05-01T25:00:00Z", {}},
                             {" 2024-05-01T10:00:00Z", {}}}) {
        const auto date = ISO8601::parse(test.text);
        EXPECT_EQ(date.has_value(), test.seconds.has_value()) << test.text;
        if (date && test.seconds) EXPECT_DOUBLE_EQ(secondsSince1970(*date), *test.seconds) << test.text;
    }
}

TEST(ISO8601, WritesTheZoneOfTheDate) {
    const QTimeZone berlin("Europe/Berlin");
    EXPECT_EQ(ISO8601::string(dateFromSeconds(1714550400.123), berlin, true),
              "2024-05-01T10:00:00.123+02:00");
    // Without milliseconds the fraction is cut off, not rounded: .9996 must not turn 09:00:00 into
    // 09:00:01. In January the same zone is at +01:00.
    EXPECT_EQ(ISO8601::string(dateFromSeconds(1704096000.9996), berlin, false), "2024-01-01T09:00:00+01:00");
    EXPECT_EQ(ISO8601::string(dateFromSeconds(1714550400), QTimeZone::utc(), false), "2024-05-01T08:00:00Z");
    EXPECT_EQ(ISO8601::string(dateFromSeconds(0), QTimeZone(-12600), false), "1969-12-31T20:30:00-03:30");
}

TEST(ReportLanguage, FollowsTheSettingThenTheSystem) {
    EXPECT_EQ(languageFor({"de-AT", "en-US"}), ReportLanguage::de);
    // The language part decides, not the region.
    EXPECT_EQ(languageFor({"en-DE"}), ReportLanguage::en);
    EXPECT_EQ(languageFor({}), ReportLanguage::en);

    Preferences::set("app.language", QString("en"));
    EXPECT_EQ(TMError::cancelled().description(), "Cancelled");
    Preferences::set("app.language", QString("de"));
    EXPECT_EQ((LText{"Ja", "Yes"}.current()), "Ja");
    // A setting that is neither de nor en counts as none.
    Preferences::set("app.language", QString("fr"));
    EXPECT_EQ(uiLanguage(), currentReportLanguage());
    Preferences::remove("app.language");
}

TEST(TMError, SaysWhatFailedAndWhy) {
    EXPECT_EQ(TMError::io("read", 5).description(), "read: Input/output error (5)");
    EXPECT_STREQ(TMError::io("open /Volumes/A/x.mov", 2).what(),
                 "open /Volumes/A/x.mov: No such file or directory (2)");
    // The %3 belongs to the caller's text and must survive, even though such marks are
    // placeholders to QString::arg.
    EXPECT_EQ(TMError::io("read 100 %3", 5).text().de, "read 100 %3: Ein-/Ausgabefehler (5)");
}
