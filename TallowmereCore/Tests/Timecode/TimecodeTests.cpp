/*
 * Checks the arithmetic between timecode texts, their fields and frame counts, including drop
 * frame. Counting uses the rate rounded to a whole number, and with drop frame a fifteenth of it
 * in numbers is left out each minute except every tenth. A count is turned back into a time within
 * one day, while frames() itself does not wrap. Values beyond the range end at the limits of
 * qint64 instead of overflowing.
 */
#include "Timecode/Timecode.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr qint64 highest = std::numeric_limits<qint64>::max();

TEST(Timecode, ReadsAndWritesTexts) {
    struct Case {
        const char* text;
        const char* result;  // null: not readable
    };
    // Parts that are empty or not a number are skipped, and exactly four numbers must remain:
    // x:1:2:3:4 has them, while "TC 10" is lost as a whole and leaves three. One semicolon in any
    // place means drop frame. The size of the numbers is not checked.
    const Case cases[] = {
        {"10:00:00:00", "10:00:00:00"},
        {"10:00:00;00", "10:00:00;00"},
        {"10;00:00:00", "10:00:00;00"},
        {"10.00.00.00", "10:00:00:00"},
        {"1:2:3:4", "01:02:03:04"},
        {"::1:2::3:4:", "01:02:03:04"},
        {"x:1:2:3:4", "01:02:03:04"},
        {"100:-1:99:99", "100:-1:99:99"},
        {"01:00:00:00:00", nullptr},
        {"01:00:00", nullptr},
        {"TC 10:00:00:00", nullptr},
        {"10:00:00: 00", nullptr},
        {"1:2:3:99999999999999999999", nullptr},
        {"", nullptr},
    };
    for (const Case& test : cases) {
        const auto timecode = Timecode::parse(test.text);
        ASSERT_EQ(timecode.has_value(), test.result != nullptr) << test.text;
        if (timecode) {
            EXPECT_EQ(timecode->description(), test.result);
        }
    }
}

TEST(Timecode, CountsFrames) {
    struct Case {
        const char* text;
        double fps;
        qint64 frames;
        const char* back;
    };
    // At 29.97, 00:01:00;02 is 60 * 30 + 2 = 1802 less the 2 numbers left out, so 1800. At 25 one
    // number is left out, 25 / 15 rounded down, which makes 00:01:00;00 the same frame as
    // 00:00:59;24.
    const Case cases[] = {
        {"10:00:00:00", 25, 900000, "10:00:00:00"},
        {"01:00:00:00", 23.976, 86400, "01:00:00:00"},
        {"01:00:00:00", 24.5, 90000, "01:00:00:00"},  // halves round up
        {"00:00:59;29", 29.97, 1799, "00:00:59;29"},
        {"00:01:00;02", 29.97, 1800, "00:01:00;02"},
        {"00:10:00;00", 29.97, 17982, "00:10:00;00"},
        {"01:00:00;00", 29.97, 107892, "01:00:00;00"},
        {"23:59:59;29", 29.97, 2589407, "23:59:59;29"},
        {"01:00:00;00", 59.94, 215784, "01:00:00;00"},
        {"00:01:00;04", 59.94, 3600, "00:01:00;04"},
        {"00:01:00;00", 25, 1499, "00:00:59;24"},  // a number that is left out
        {"00:01:00;01", 25, 1500, "00:01:00;01"},
        {"25:00:00:00", 25, 2250000, "01:00:00:00"},
    };
    for (const Case& test : cases) {
        const auto timecode = Timecode::parse(test.text);
        ASSERT_TRUE(timecode) << test.text;
        EXPECT_EQ(timecode->frames(test.fps), test.frames) << test.text;
        EXPECT_EQ(Timecode::from(test.frames, test.fps, timecode->dropFrame).description(), test.back);
    }
    // Counts outside the day wrap round: -1 is its last frame, and 2589408, the length of a drop
    // frame day at 29.97, is its first.
    EXPECT_EQ(Timecode::from(-1, 25, false).description(), "23:59:59:24");
    EXPECT_EQ(Timecode::from(-1, 29.97, true).description(), "23:59:59;29");
    EXPECT_EQ(Timecode::from(2589408, 29.97, true).description(), "00:00:00;00");
}

TEST(Timecode, EveryFrameOfADayComesBack) {
    for (const double fps : {25.0, 29.97, 47.952, 59.94}) {
        for (const bool dropFrame : {false, true}) {
            const qint64 rate = std::llround(fps);
            // A day has 24 * 54 = 1296 minutes that leave numbers out. At 29.97 that makes 30 *
            // 86400 - 2 * 1296 = 2589408 frames.
            const qint64 day = rate * 86400 - (dropFrame ? rate / 15 * 1296 : 0);
            qint64 wrong = 0;
            for (qint64 n = 0; n < day; ++n) wrong += Timecode::from(n, fps, dropFrame).frames(fps) != n;
            EXPECT_EQ(wrong, 0) << fps << dropFrame;
        }
    }
}

TEST(Timecode, DamagedNumbersEndAtTheLimits) {
    EXPECT_EQ((Timecode{highest, 0, 0, 0, true}.frames(25)), highest);
    EXPECT_EQ((Timecode{-highest, -highest, -highest, -highest, true}.frames(59.94)), -highest - 1);
    // Without a usable rate the hours count for nothing and just the frame field is left.
    EXPECT_EQ((Timecode{1, 0, 0, 7, false}.frames(std::nan(""))), 7);
    // 0.4 rounds to 0, so it is no more a rate than 0 itself. The drop frame mark is kept.
    for (const double fps : {0.0, 0.4, -25.0, std::nan("")})
        EXPECT_EQ(Timecode::from(100, fps, true), (Timecode{0, 0, 0, 0, true})) << fps;
    for (const double fps : {1.0, 29.97, 1e300, double(INFINITY)}) {
        // The lowest qint64 has no positive counterpart, so a plain change of sign would overflow
        // here.
        for (const qint64 count : {highest, -highest - 1}) {
            const Timecode timecode = Timecode::from(count, fps, true);
            EXPECT_TRUE(timecode.hh >= 0 && timecode.hh < 24 && timecode.ff >= 0) << fps << " " << count;
        }
    }
}

}  // namespace
