// Disks that are not what their numbers say.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/Cameras.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"

using namespace std::chrono_literals;

namespace {

constexpr qint64 ssdSize = 1'200'000'000'000;

// A card that was copied to two drives before the program starts.
void copyFirstCard(const QStringList& drives) {
    TestDrive card({.name = "A001"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestProduction film(TestFolder::path() + "/Support");
    const CardRecord record = film.offload(card.path(), drives).record;
    ASSERT_TRUE(record.safeToFormat()) << record.notSafeReason().value_or(LText()).en.toStdString();
}

}  // namespace

// A camera's SSD has the number of a backup drive that is away.
TEST(TwinRoad, ATwinOfABackupDriveIsNeitherWrittenToNorForgotten) {
    NEEDS_DISKS();
    constexpr quint32 number = 0x12345678;
    const TestDrive one({.name = "FILM_A", .size = 256 << 20});
    TestDrive two(
        {.name = "FILM_B", .fileSystem = "exfat", .size = ssdSize, .volumeID = number, .tableID = 1});
    copyFirstCard({one.path(), two.path()});
    two.eject();
    const TestDrive ssd(
        {.name = "SSD", .fileSystem = "exfat", .size = ssdSize, .volumeID = number, .tableID = 2});
    Camera(Camera::Model::blackmagic).shoot(ssd.path(), 2);
    const auto before = TestFiles::listing(ssd.path());
    const TestDrive card({.name = "A002"});
    TestProduction::shoot(card.path(), "A002C001_260301AB");

    DrivenApp app;
    CLICKS("Later");  // the day plan can wait
    SEES("Its clips are not copied");
    CLICKS("Start now");
    SEES("only 1 of 2 copies verified");
    EXPECT_TRUE(TestFiles::listing(ssd.path()) == before);
    EXPECT_EQ(app.texts().count("Safe to format"), 1) << app.texts().toStdString();  // the first card
    EXPECT_FALSE(app.texts().contains("Resume copy")) << "FILM_B is still away";
}

// It holds nothing but what editors got from us.
TEST(TwinRoad, TheEditorsDriveIsNoCard) {
    NEEDS_DISKS();
    const TestDrive one({.name = "FILM_A", .size = 256 << 20}), two({.name = "FILM_B", .size = 256 << 20});
    copyFirstCard({one.path(), two.path()});
    const TestDrive edit({.name = "EDIT", .fileSystem = "exfat", .size = ssdSize});
    TestFiles::make(edit.path(), {{"Film_DT01/Proxys/A001/A001C001_260301AB_proxy.mov", 5000}});
    TestFiles::write(edit.path("Film_DT01/LIESMICH.txt"), "Schnittübergabe Film, Drehtag 1 (2026-03-01)\n");

    DrivenApp app;
    SEES("Safe to format");
    std::this_thread::sleep_for(5s);
    const QString texts = app.texts();
    for (const char* word : {"Start now", "Copy clips", "Its clips are not copied"})
        EXPECT_FALSE(texts.contains(word)) << texts.toStdString();
}

// An empty drive has joined by itself while FILM_B is away, and goes into its camera.
TEST(TwinRoad, AStandInThatComesBackFromItsCameraTakesNoBackups) {
    NEEDS_DISKS();
    const TestDrive one({.name = "FILM_A", .size = 256 << 20});
    TestDrive two({.name = "FILM_B", .size = 256 << 20});
    copyFirstCard({one.path(), two.path()});
    two.eject();

    DrivenApp app;
    SEES("Not connected");
    std::this_thread::sleep_for(5s);
    TestDrive ssd({.name = "SSD", .size = 200'000'000'000});
    ASSERT_TRUE(eventually([&] {
        return app.texts().contains("Eject “SSD”") && !app.texts().contains("FILM_B");
    })) << app.texts().toStdString();
    ssd.inCamera([](const QString& path) { Camera(Camera::Model::blackmagic).shoot(path, 2); });
    ssd.connect();
    SEES("Not copied: A001_03011200_C001.braw");
    const auto before = TestFiles::listing(ssd.path());
    const TestDrive card({.name = "A002"});
    TestProduction::shoot(card.path(), "A002C001_260301AB");
    CLICKS("Later");  // the day plan can wait
    CLICKS("Start now");
    SEES("only 1 of 2 copies verified");
    EXPECT_TRUE(TestFiles::listing(ssd.path()) == before);
}
