/*
 * Checks the rules a project keeps on its own: how it is read and written as JSON, how shooting
 * days get their numbers, which location holds for a day, and how a camera is found by serial.
 */
#include "Projects/Project.h"

#include <gtest/gtest.h>

#include <limits>

#include "Support/JSON.h"

namespace {

TEST(Project, OldFilesStillLoadAndIncompleteOnesDoNot) {
    const Json fresh = toJSON(Project("Film"));
    for (const char* key : {"reportRecipients", "proxyEnabled", "firstShootDay", "location", "dayLocations",
                            "destinationModeRaw", "driveFormat"})
        EXPECT_FALSE(fresh.contains(key)) << key;

    Project project = fromJSON<Project>(fresh);
    EXPECT_EQ(project.destinationMode(), DestinationMode::connected);
    EXPECT_EQ(project.format(), DriveFormat());
    // Asking for a default must not store it, so the output stays the same. Setting the same value
    // on purpose does write the key.
    EXPECT_EQ(toJSON(project), fresh);
    project.setDestinationMode(DestinationMode::connected);
    EXPECT_EQ(toJSON(project)["destinationModeRaw"], "connected");

    for (const char* key : {"lockTestedModels", "dayOverrides", "templates"}) {
        Json incomplete = fresh;
        incomplete.erase(key);
        EXPECT_THROW(fromJSON<Project>(incomplete), TMError) << key;
    }
    Json wrong = fresh;
    wrong["destinationModeRaw"] = "Fixed";
    // An unknown mode is an error and does not fall back to the default as a missing one does.
    EXPECT_THROW(fromJSON<Project>(wrong), TMError);
}

TEST(Project, CountsDaysInTheOrderInWhichTheyComeUp) {
    Project project("Film");
    EXPECT_EQ(project.peekDayNumber("2026-05-04"), 1);
    // peekDayNumber() tells the next number without using it up; dayNumber() stores it.
    EXPECT_TRUE(project.dayNumbers.isEmpty());
    EXPECT_EQ(project.dayNumber("2026-05-04"), 1);
    EXPECT_EQ(project.dayNumber("2026-05-03"), 2);
    EXPECT_EQ(project.dayNumber("2026-05-04"), 1);

    project.dayOverrides = {{"2026-05-04", 9}, {"2026-05-05", 10}};
    EXPECT_EQ(project.dayNumber("2026-05-04"), 9);
    EXPECT_EQ(project.dayNumber("2026-05-05"), 10);
    // The next number follows the highest counted one, 2, and not the overrides 9 and 10. The
    // overridden 5th is not stored as counted either.
    EXPECT_EQ(project.dayNumber("2026-05-06"), 3);
    EXPECT_EQ(project.dayNumbers,
              (QMap<QString, qint64>{{"2026-05-04", 1}, {"2026-05-03", 2}, {"2026-05-06", 3}}));

    // Adding one to the largest number would overflow, and the result must still be positive.
    project.dayNumbers["2026-05-07"] = std::numeric_limits<qint64>::max();
    EXPECT_GT(project.dayNumber("2026-05-08"), 0);
}

TEST(Project, KeepsLocationsByDay) {
    Project project("Film");
    EXPECT_EQ(project.locationFor("d1"), "");
    project.setLocation("  Halle 5\u00a0", "d1");
    // The day gets the trimmed text, including the no-break space, while the project keeps what
    // was typed. A day without its own entry shows that untrimmed text.
    EXPECT_EQ(project.locationFor("d1"), "Halle 5");
    EXPECT_EQ(project.location, "  Halle 5\u00a0");
    EXPECT_EQ(project.locationFor("d2"), "  Halle 5\u00a0");
    project.setLocation("", "d2");  // hides the production's location for this day
    EXPECT_EQ(project.locationFor("d2"), "");
    EXPECT_EQ(project.location, "  Halle 5\u00a0");
}

TEST(Project, FindsCamerasBySerial) {
    Project project("Film");
    project.cameras = {{.letter = "A", .name = "A-Cam", .model = "FX6"},
                       {.letter = "B", .name = "B-Cam", .model = "FX6", .serial = "12"},
                       {.letter = "C", .name = "C-Cam", .model = "FX6", .serial = "12"}};
    // Two cameras share the serial and the first one wins.
    EXPECT_EQ(project.camera("12"), project.cameras[1]);
    EXPECT_FALSE(project.camera("12 "));
    // A-Cam has no serial, but a card without one must not match it.
    EXPECT_FALSE(project.camera(std::nullopt));
}

}  // namespace
