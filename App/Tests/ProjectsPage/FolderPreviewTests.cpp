/*
 * Compares the folders that the project editor previews with those that the planner chooses for
 * real files. A test writes files like those of a camera into a temporary card, scans and plans
 * them, and expects the same path from the preview, which sees only the project. Both sides must
 * resolve the templates alike, or the editor would promise folders that no card lands in.
 */
#include "Projects/FolderPreview.h"

#include <gtest/gtest.h>

#include "Kit/CameraFiles.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Planning/CardPlanner.h"
#include "Projects/CamerasSection.h"
#include "Projects/EditorSection.h"
#include "Scan/FileScanner.h"

namespace {

// The production as its editor shows it, and the cards as they land on the drives.
struct Production {
    // Declared before the history, whose file lies in this folder.
    TemporaryFolder support;
    SystemClock clock;
    History history{support.path("history.json")};
    Project project{"Spot"};

    // Scans the card anew at each call and plans it for a fixed shooting day, so the result does
    // not depend on the date of the run.
    CardPlan plan(const TemporaryFolder& card) {
        return CardPlanner(clock).plan(card.path(), std::nullopt, FileScanner().scan(card.path()), project,
                                       history, {}, {.dayNumber = 3, .day = "2026-12-20"});
    }
    // The rows come in a fixed order that the tests rely on: video, sound, photo, reports.
    QStringList preview() const {
        QStringList paths;
        for (const PreviewRow& row : previewRows({.project = project})) paths << row.path.join('/');
        return paths;
    }
};

}  // namespace

TEST(FolderPreview, IsWhereCardsLand) {
    const TemporaryFolder video, sound, photo;
    CameraFiles::makeSonyClip(video.path(), "A001C001_261220AB");
    TestFiles::write(sound.path("a.wav"), CameraFiles::movie());
    TestFiles::write(photo.path("DCIM/a.jpg"), CameraFiles::movie());

    QList<FolderTemplates> layouts;
    for (const FolderStructure::Preset& preset : FolderStructure::presets())
        FolderStructure{preset.levels}.applyTo(layouts.emplace_back());
    // The camera as a part of an own name, which sound and photo cards have too.
    FolderStructure{{FolderStructure::Level::custom("{camname}-{model} {cam}")}}.applyTo(
        layouts.emplace_back());

    // Each layout gets a production with a history of its own, so no earlier plan can influence
    // the roll or the path.
    for (const FolderTemplates& layout : layouts) {
        Production production;
        Project& project = production.project;
        project.production = "Nordfilm";
        project.location = "München";
        project.settings.language = ReportLanguage::en;
        project.templates = layout;
        addCamera(project, "FX6");
        project.cameras[0].name = "Crane";
        const QStringList preview = production.preview();
        const CardPlan plan = production.plan(video);
        EXPECT_EQ(preview, QStringList({plan.rollPath(), production.plan(sound).rollPath(),
                                        production.plan(photo).rollPath(), plan.reportComponents.join('/')}));
        // The planner has recognised the camera that was entered. Had it taken the clip for that
        // of another one, a second camera could have appeared.
        EXPECT_EQ(project.cameras.size(), 1);
    }
}

// Whatever was left empty, or says more than it has to.
TEST(FolderPreview, IsWhereCardsOfAnUnfinishedProjectLand) {
    const TemporaryFolder card;
    CameraFiles::makeSonyClip(card.path(), "A001C001_261220AB");
    // Production, location and DIT are empty, so their levels vanish, and "{project}_{location}"
    // shrinks to "Spot" without the underscore. The cleared camera name falls back to "A-Cam".
    // With the roll at the end this gives "Spot/A-Cam/A001".
    const QString levels = "{production}/{location}/{dit}/{project}_{location}/{camname}/";
    for (const char* last : {"{roll}", "Karte"}) {
        Production production;
        addCamera(production.project, "FX6");
        production.project.cameras[0].name.clear();
        production.project.templates.video = levels + last;
        production.project.templates.reports = levels + "{roll}";
        const QStringList preview = production.preview();
        const CardPlan plan = production.plan(card);
        EXPECT_EQ(preview.value(0), plan.rollPath());
        EXPECT_EQ(preview.value(3), plan.reportComponents.join('/'));
        EXPECT_EQ(preview.value(3), "Spot/A-Cam/A001");
    }
}

// Whatever the card says about the camera that somebody has entered.
TEST(FolderPreview, IsWhereCardsOfEveryCameraLand) {
    struct Case {
        const char* model;
        const char* file;
    };
    // Pairs the name that somebody types with a file as that camera writes it. Without a file, a
    // Sony clip is made whose metadata says "ILCE-7M4", which has to be matched with "A7 IV".
    const Case cases[] = {{"A7 IV", nullptr},
                          {"ALEXA 35", "A001C001_261220_R1AB.mxf"},
                          {"Pocket 6K Pro", "A001_12201708_C001.braw"},
                          {"KOMODO 6K", "A001_C001_1220AB.RDM/A001_C001_1220AB.RDC/A001_C001_1220AB_001.R3D"},
                          {"HERO13 Black", "DCIM/100GOPRO/GX010001.MP4"},
                          {"Mavic 3 Pro", "DCIM/100MEDIA/DJI_0001.MP4"}};
    for (const Case& test : cases) {
        const TemporaryFolder card;
        if (test.file)
            TestFiles::write(card.path(test.file), CameraFiles::movie());
        else
            CameraFiles::makeSonyClip(card.path(), "C0001", {.model = "ILCE-7M4"});
        Production production;
        addCamera(production.project, test.model);
        production.project.cameras[0].name = "Crane";
        const QString preview = production.preview().value(0);
        EXPECT_EQ(production.plan(card).rollPath(), preview);
        // Planned a second time on purpose: the first plan must leave nothing behind in the
        // project or the history that moves the same card elsewhere.
        EXPECT_EQ(production.plan(card).rollPath(), preview);
        EXPECT_EQ(production.project.cameras.size(), 1) << test.model;
    }
}
