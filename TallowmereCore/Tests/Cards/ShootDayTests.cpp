#include "Cards/ShootDay.h"

#include <gtest/gtest.h>

#include "Support/ISO8601.h"

namespace {

Date at(const char* text) {
    return *ISO8601::parse(text);
}

TEST(ShootDay, RunsFromSixToSix) {
    const QTimeZone berlin("Europe/Berlin");
    EXPECT_EQ(ShootDay::day(at("2024-03-05T05:59:59.9+01:00"), berlin), "2024-03-04");
    EXPECT_EQ(ShootDay::day(at("2024-03-05T06:00:00+01:00"), berlin), "2024-03-05");
    EXPECT_EQ(ShootDay::day(at("2024-07-01T05:59:00+02:00"), berlin), "2024-06-30");
}

TEST(ShootDay, ReadsAndWritesDays) {
    EXPECT_EQ(ShootDay::date("2024-03-05"), at("2024-03-05T00:00:00Z"));
    EXPECT_EQ(ShootDay::dayString(at("2024-03-05T23:59:59Z")), "2024-03-05");
    EXPECT_EQ(ShootDay::dayString(at("1969-12-31T23:59:59.5Z")), "1969-12-31");
    for (const char* other : {"05.03.2024", "2024.03.05", "2024-02-30", ""})
        EXPECT_LT(currentDate() - ShootDay::date(other), std::chrono::minutes(1)) << other;
    EXPECT_NO_THROW(ShootDay::day(dateFromSeconds(1e300), QTimeZone::utc()));
}

}  // namespace
