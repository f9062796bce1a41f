/*
 * Checks the texts and flags that a drive tile and a track bar derive from their state. Both are
 * computed by plain functions, so no widget is needed. The states are changed step by step and
 * keep earlier values, which shows what takes precedence.
 */
#include "Components/DriveTile.h"

#include <gtest/gtest.h>

#include "Components/TrackBar.h"
#include "Platform/Preferences.h"

using Eject = DriveTileContent::Eject;

TEST(DriveTile, ShowsOnlyWhatAConnectedDriveHas) {
    Preferences::set(u"app.language"_s, u"en"_s);
    // Cards left and a running ejection are set on purpose: without a volume neither may show.
    DriveTileState drive{.name = u"A"_s, .cardsLeft = 3, .ejecting = true, .canEject = true};
    EXPECT_EQ(driveTile(drive).space, u"Not connected"_s);
    EXPECT_EQ(driveTile(drive).eject, Eject::none);

    drive.volume = VolumeInfo();  // without a capacity
    // A capacity of 0 must give 0 and not a division by zero.
    EXPECT_EQ(driveTile(drive).used, 0);
    EXPECT_EQ(driveTile(drive).eject, Eject::running);
    drive.canEject = false;
    EXPECT_EQ(driveTile(drive).eject, Eject::none);

    drive.volume->capacity = 4'000'000'000;
    drive.volume->available = 1'000'000'000;
    // 4 GB minus 1 GB free leaves 3 of 4 GB used.
    EXPECT_EQ(driveTile(drive).used, 0.75);
    EXPECT_EQ(driveTile(drive).space, u"1 GB free · room for about 3 cards"_s);
    drive.cardsLeft.reset();
    EXPECT_EQ(driveTile(drive).space, u"1 GB free"_s);
    Preferences::remove(u"app.language"_s);
}

TEST(TrackBar, SaysTheWorstFirst) {
    Preferences::set(u"app.language"_s, u"en"_s);
    TrackBarState drive{.copy = 0.5, .verify = 0.759, .rate = 850e6};
    EXPECT_EQ(trackBar(drive).status, u"850 MB/s  75 %"_s);
    // Earlier flags stay set from here on, so each expectation shows the newer one winning: busy
    // replaces the rate, slow replaces busy, and offline replaces them all.
    drive.busy = true;
    EXPECT_EQ(trackBar(drive).status, u"Busy · 75 %"_s);
    drive.slow = 142e6;
    EXPECT_EQ(trackBar(drive).status, u"Slow · 142 MB/s"_s);
    drive.offline = true;
    EXPECT_EQ(trackBar(drive).status, u"Disconnected, will resume"_s);
    // While copies are checked, a copy that is complete says nothing.
    EXPECT_EQ(trackBar({.copy = 1, .verify = 0.1, .isVerifying = true}).status, u"0 MB/s  10 %"_s);
    Preferences::remove(u"app.language"_s);
}
