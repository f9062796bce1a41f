/*
 * Tests the merge that runs when a project editor is saved while the core has changed the same
 * project. Every case starts from one project and describes three changes to it: the user's, the
 * core's and the expected sum of both. carryEdits() compares the edited project with the one from
 * before and writes just the differences into the stored one. Cameras and drives are merged entry
 * by entry, and within an entry field by field.
 */
#include "Projects/ProjectEdits.h"

#include <gtest/gtest.h>

namespace {

using Change = std::function<void(Project&)>;

// What the user did in the editor, what the core stored meanwhile, and what is stored after saving.
struct Case {
    const char* name;
    Change user;
    Change core;
    Change expected;
};

const CameraEntry known{.letter = "A", .name = "A-Cam", .model = "FX6"};
const CameraEntry learned{.letter = "B", .name = "B-Cam", .model = "FX3", .serial = "5001"};
// Shares the letter B with the learned camera but is another device, so a letter alone must not
// make two entries one.
const CameraEntry added{.letter = "B", .name = "Drone"};

// The cases change the first camera and the first drive by index, so both lists need an entry
// here.
Project production() {
    Project project("Northern Light");
    project.cameras = {known};
    project.destinations = {{.volumeUUID = "ONE", .name = "SHOOT_A"},
                            {.volumeUUID = "TWO", .name = "SHOOT_B"}};
    return project;
}

// When both sides change one field, the user's value wins, even an empty location over "Köln". An
// edit to a drive that the core has since replaced is dropped and does not bring the drive back.
// Where nothing was edited, the stored order of the drives stays.
const Case cases[] = {
    {"OtherFields",
     [](Project& project) {
         project.name = "Südwind";
         project.settings.language = ReportLanguage::en;
         project.templates.video = "{roll}";
         project.reportRecipients = "office@example.org";
     },
     [](Project& project) {
         // The core changes lockCards while the user changes the language. Both sit in settings,
         // so taking settings over as a whole would lose one of them.
         project.dayNumbers["2026-12-31"] = 4;
         project.archived = true;
         project.settings.lockCards = true;
         project.setLocation("Köln", "2026-12-31");
     },
     [](Project& project) {
         project.name = "Südwind";
         project.settings.language = ReportLanguage::en;
         project.templates.video = "{roll}";
         project.reportRecipients = "office@example.org";
         project.dayNumbers["2026-12-31"] = 4;
         project.archived = true;
         project.settings.lockCards = true;
         project.setLocation("Köln", "2026-12-31");
     }},
    {"SameFieldTheEditCounts", [](Project& project) { project.location = ""; },
     [](Project& project) { project.location = "Köln"; }, [](Project& project) { project.location = ""; }},
    {"CameraLearnedWhileOneIsAdded", [](Project& project) { project.cameras << added; },
     [](Project& project) { project.cameras << learned; },
     [](Project& project) { project.cameras << added << learned; }},
    {"SerialLearnedWhileTheCameraIsNamed", [](Project& project) { project.cameras[0].name = "Crane"; },
     [](Project& project) { project.cameras[0].serial = "4711"; },
     [](Project& project) {
         // The entry is still recognised as the same camera, although one side renamed it and the
         // other gave it a serial.
         project.cameras[0].name = "Crane";
         project.cameras[0].serial = "4711";
     }},
    {"CameraRemoved", [](Project& project) { project.cameras.clear(); },
     [](Project& project) {
         // A new serial does not save a camera the user removed. The camera learned meanwhile was
         // unknown to the editor, so its absence there is no removal.
         project.cameras[0].serial = "4711";
         project.cameras << learned;
     },
     [](Project& project) { project.cameras = {learned}; }},
    {"DriveHadErrorsWhileItsPlaceWasTyped",
     [](Project& project) { project.destinations[0].location = "Hotel"; },
     [](Project& project) {
         // These marks were set after the editor opened. Saving the typed place must not reset
         // them to the older state the editor holds.
         project.destinations[0].untrusted = true;
         project.destinations[0].ioErrorCount = 3;
     },
     [](Project& project) {
         project.destinations[0].location = "Hotel";
         project.destinations[0].untrusted = true;
         project.destinations[0].ioErrorCount = 3;
     }},
    {"DrivesReplacedWhileOneOfThemWasEdited",
     [](Project& project) { project.destinations[0].location = "Hotel"; },
     [](Project& project) { project.destinations = {{.volumeUUID = "THREE", .name = "SHOOT_C"}}; },
     [](Project& project) { project.destinations = {{.volumeUUID = "THREE", .name = "SHOOT_C"}}; }},
    {"BothAddTheSameDrive",
     [](Project& project) {
         project.destinations << ProjectDestination{
             .volumeUUID = "THREE", .name = "SHOOT_C", .location = "Hotel"};
     },
     [](Project& project) {
         // Same volumeUUID as the user's new drive, so the result is one entry with the values of
         // both and not two entries.
         project.destinations << ProjectDestination{
             .volumeUUID = "THREE", .name = "SHOOT_C", .untrusted = true};
     },
     [](Project& project) {
         project.destinations << ProjectDestination{
             .volumeUUID = "THREE", .name = "SHOOT_C", .location = "Hotel", .untrusted = true};
     }},
    {"NothingEdited", [](Project&) {},
     [](Project& project) { std::reverse(project.destinations.begin(), project.destinations.end()); },
     [](Project& project) { std::reverse(project.destinations.begin(), project.destinations.end()); }},
};

}  // namespace

TEST(ProjectEdits, KeepWhatOthersStored) {
    const Project before = production();
    for (const Case& one : cases) {
        // Each change gets its own copy of the same start, so no case sees the result of another.
        Project edited = before, stored = before, expected = before;
        one.user(edited);
        one.core(stored);
        one.expected(expected);
        // The third argument is input and result at once: it goes in as the core left it and comes
        // out merged.
        carryEdits(before, edited, stored);
        EXPECT_EQ(stored, expected) << one.name;
    }
}
