/*
 * Builds folder templates from a list of levels and reads such levels back from a video template.
 * The first test goes from levels to templates, the second feeds the video template into
 * fromVideo() and expects the same levels again.
 */
#include "Projects/FolderStructure.h"

#include <gtest/gtest.h>

namespace {

using Level = FolderStructure::Level;
using Kind = Level::Kind;

TEST(FolderStructure, PresetsMakeAllTemplates) {
    FolderTemplates made;
    // Set beforehand to show that applyTo() leaves the extra folders alone.
    made.extra = {"Extra"};
    FolderStructure{FolderStructure::presets()[0].levels}.applyTo(made);
    FolderTemplates expected;
    expected.extra = made.extra;
    EXPECT_EQ(made, expected);

    const FolderStructure daysOnly{FolderStructure::presets()[1].levels};
    EXPECT_EQ(daysOnly.audio(), "{project}/DT{day}_{date}/Ton/{roll}");
    const FolderStructure camerasFirst{FolderStructure::presets()[2].levels};
    EXPECT_EQ(camerasFirst.photo(), "{project}/Foto/DT{day}_{date}/{roll}");
    // Reports belong to no camera, so their path has no camera level and no day below it.
    EXPECT_EQ(camerasFirst.reports(), "{project}/Z_Kopierbericht");
    const FolderStructure placeFirst{FolderStructure::presets()[4].levels};
    EXPECT_EQ(placeFirst.reports(), "{location}/{date}/Z_Kopierbericht");
    // Two camera levels in a row become a single Ton folder.
    const FolderStructure twoCameras{{{Kind::project}, {Kind::camera}, {Kind::cameraName}}};
    EXPECT_EQ(twoCameras.audio(), "{project}/Ton/{roll}");
}

TEST(FolderStructure, ReadsTemplatesBack) {
    for (const auto& preset : FolderStructure::presets()) {
        // The seventh preset's own level comes back the same way.
        EXPECT_EQ(FolderStructure::fromVideo(FolderStructure{preset.levels}.video())->levels, preset.levels);
    }
    EXPECT_EQ(FolderStructure::fromVideo("/{Project}//Footage/{roll}")->levels,
              (QList<Level>{Level::custom("{Project}"), Level::custom("Footage")}));
    EXPECT_TRUE(FolderStructure::fromVideo("{roll}")->levels.isEmpty());
    // Without {roll} as the whole last folder there are no levels to read.
    for (const char* other : {"", "{project}", "{project}/{roll}/x", "{project}/x{roll}"})
        EXPECT_FALSE(FolderStructure::fromVideo(other)) << other;
}

}  // namespace
