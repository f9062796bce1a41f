/*
 * Checks the rule that a shooting day runs from six in the morning to six the next morning, local
 * time. The rule is tried on a moment with a time zone, on the wall-clock text of a camera, and on
 * a whole card of clips. The card cases share one table, a fixed present moment and two zones: Los
 * Angeles for today, UTC for the file times.
 */
#include "Cards/ShootDay.h"

#include <gtest/gtest.h>

#include "Support/ISO8601.h"

namespace {

// The result is dereferenced unchecked, so the text must parse.
Date at(const char* text) {
    return *ISO8601::parse(text);
}

TEST(ShootDay, RunsFromSixToSix) {
    const QTimeZone berlin("Europe/Berlin");
    // A tenth of a second before six still belongs to the day before.
    EXPECT_EQ(ShootDay::day(at("2024-03-05T05:59:59.9+01:00"), berlin), "2024-03-04");
    EXPECT_EQ(ShootDay::day(at("2024-03-05T06:00:00+01:00"), berlin), "2024-03-05");
    EXPECT_EQ(ShootDay::day(at("2024-07-01T05:59:00+02:00"), berlin), "2024-06-30");
}

TEST(ShootDay, ReadsAndWritesDays) {
    EXPECT_EQ(ShootDay::date("2024-03-05"), at("2024-03-05T00:00:00Z"));
    EXPECT_EQ(ShootDay::dayString(at("2024-03-05T23:59:59Z")), "2024-03-05");
    // This is -0.5 seconds since 1970; cutting the fraction off towards zero would land on 1
    // January.
    EXPECT_EQ(ShootDay::dayString(at("1969-12-31T23:59:59.5Z")), "1969-12-31");
    // Another notation, a day that does not exist and an empty text all fall back to the present
    // moment.
    for (const char* other : {"05.03.2024", "2024.03.05", "2024-02-30", ""})
        EXPECT_LT(currentDate() - ShootDay::date(other), std::chrono::minutes(1)) << other;
    // Far more than a 64-bit count of milliseconds can hold; the test leaves the resulting day
    // open.
    EXPECT_NO_THROW(ShootDay::day(dateFromSeconds(1e300), QTimeZone::utc()));
}

TEST(ShootDay, ReadsCameraClocks) {
    // The offset is ignored: the clock said 05:59:59, so it is the day before, although it was
    // 13:59:59 in UTC.
    EXPECT_EQ(ShootDay::day("2024-03-05T05:59:59-08:00"), "2024-03-04");
    EXPECT_EQ(ShootDay::day("2024-03-05T06:00:00"), "2024-03-05");
    for (const char* other :
         {"", "2024-03-05", "2024-03-05 07:00:00", "2024-13-05T07:00:00", "2024-03-05T07:00"})
        EXPECT_EQ(ShootDay::day(other), std::nullopt) << other;
}

TEST(ShootDay, TakesTheFirstDayOfACard) {
    // This is noon in Los Angeles, so falling back to today gives 2024-03-06.
    const Date now = at("2024-03-06T20:00:00Z");
    const auto file = [](const char* modified) { return ClipRef{.modificationDate = at(modified)}; };
    const auto sony = [&](const char* wallClock, const char* created = "2024-03-06T12:00:00Z") {
        // The file time lies on 1 March, so a day taken from it by mistake would show.
        ClipRef clip = file("2024-03-01T12:00:00Z");
        clip.meta = SonyClipMeta{.creationDate = at(created), .creationWallClock = wallClock};
        return clip;
    };
    struct Case {
        const char* what;
        QList<ClipRef> clips;
        const char* day;
        QStringList codes = {};
        bool fromClips = true;
    };
    const Case cases[] = {
        {"nothing shot", {}, "2024-03-06", {}, false},
        // The camera wrote 07:00; read as UTC in Los Angeles, that would be the evening before.
        {"shot in the morning", {file("2024-03-05T07:00:00Z")}, "2024-03-05"},
        {"two days",
         {file("2024-03-05T12:00:00Z"), file("2024-03-05T05:00:00Z")},
         "2024-03-04",
         {"multi-day-card"}},
        {"camera's own time", {sony("2024-03-05T12:00:00")}, "2024-03-05"},
        {"no real time", {sony("yesterday")}, "2024-03-06", {"camera-clock"}, false},
        {"dead clock",
         {file("2015-01-01T00:00:00Z"), sony("2024-03-05T12:00:00", "2024-03-08T20:00:00Z")},
         "2024-03-06",
         {"camera-clock"},
         false},
    };
    for (const Case& test : cases) {
        const auto result = ShootDay::determine({.clips = test.clips}, now, QTimeZone("America/Los_Angeles"),
                                                QTimeZone::utc());
        QStringList codes;
        for (const Issue& issue : result.issues) codes << issue.code;
        EXPECT_EQ(result.day, test.day) << test.what;
        EXPECT_EQ(codes, test.codes) << test.what;
        EXPECT_EQ(result.fromClips, test.fromClips) << test.what;
    }
}

}  // namespace
