/*
 * Feeds a ProgressMeter with byte counts at made-up times and checks the speeds it fills in, then
 * the fractions of a CopyProgress. The times are offsets from one start, so nothing waits.
 */
#include "Engine/ProgressMeter.h"

#include <gtest/gtest.h>

TEST(ProgressMeter, GivesTheSpeedOfTheLastSeconds) {
    const auto start = ProgressMeter::Clock::now();
    const auto at = [&](double seconds) {
        return start + std::chrono::duration_cast<ProgressMeter::Clock::duration>(
                           std::chrono::duration<double>(seconds));
    };
    ProgressMeter meter;
    meter.reset(start);
    CopyProgress progress;
    progress.cardBytesTotal = 1;

    struct Record {
        double time;
        quint64 bytes;
        double speed;
        double cardSpeed;
    };
    // Since the start at first, then over a window of 5 s whose oldest sample is old enough.
    for (const Record& record :
         {Record{1, 100, 100, 0}, {2.2, 220, 100, 100}, {4, 1000, 300, 300}, {9, 1000, 0, 0}}) {
        EXPECT_TRUE(meter.isDue(at(record.time)));
        progress.bytesDone = progress.cardBytesDone = record.bytes;
        progress.cardBytesPerSecond = 0;
        meter.complete(progress, at(record.time));
        EXPECT_NEAR(progress.bytesPerSecond, record.speed, 0.01) << record.time;
        EXPECT_NEAR(progress.cardBytesPerSecond, record.cardSpeed, 0.01) << record.time;
        EXPECT_FALSE(meter.isDue(at(record.time + 0.05)));
    }
}

// No work at all counts as done, but an empty card as not begun.
TEST(CopyProgress, FractionsOfNothing) {
    CopyProgress progress;
    EXPECT_EQ(progress.fraction(), 1);
    EXPECT_EQ(progress.cardFraction(), 0);
    progress.filesDone = 3;
    progress.filesTotal = 4;
    EXPECT_EQ(progress.fraction(), 0.75);
}
