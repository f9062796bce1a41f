/*
 * A file still open for writing makes eject return a message, while a closed one lets the drive
 * go, and ejecting it again returns a message once more.
 */
#include <gtest/gtest.h>

#include <QFile>

#include "Kit/TestDrive.h"
#include "Reports/DayClose.h"

TEST(DayClose, EjectsADriveOrSaysWhyNot) {
    NEEDS_DISKS();
    TestDrive drive({.name = "FILM_A"});
    {
        QFile inUse(drive.path("open"));
        ASSERT_TRUE(inUse.open(QIODevice::WriteOnly));
        EXPECT_TRUE(DayClose::eject(drive.path()));
    }
    EXPECT_EQ(DayClose::eject(drive.path()), std::nullopt);
    EXPECT_TRUE(DayClose::eject(drive.path()));
}
