// The road of a card, as a person on a film set takes it.
#include <gtest/gtest.h>

#include <QDir>

#include "DrivenApp.h"
#include "Kit/Cameras.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"

using namespace std::chrono_literals;

TEST(Road, LeadsFromNoProjectToSafeToFormat) {
    NEEDS_DISKS();
    const TestFile notes{.path = "XDROOT/General/NOTES.BIN", .size = 20'000'000};
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestProduction::shoot(card.path(), "A001C003_260301AB");  // one is missing, which somebody has to see
    TestFiles::make(card.path(), {notes});
    card.eject();

    DrivenApp app(DrivenApp::program(), DrivenApp::User::newcomer);
    SEES("Welcome to Vasterline");
    CLICKS("Next");
    SEES("1. One project per shoot");
    CLICKS("Back");
    CLICKS("Skip");
    SEES("Create a project first.");
    CLICKS("Create project");
    ASSERT_TRUE(app.createProject("Northern Light")) << app.texts().toStdString();
    ASSERT_TRUE(app.press("Ctrl+1"));
    SEES("Connect two destination drives");
    TestDrive one({.name = "FILM_A", .size = 4LL << 30, .faulty = true});
    TestDrive two({.name = "FILM_B", .size = 4LL << 30});
    SEES("Insert a card. Vasterline does the rest.");
    // Until then a card counts as forgotten in its reader, and waits for a click.
    std::this_thread::sleep_for(20s);
    card.connect();
    CLICKS("Later");  // the day plan can wait
    SEES("Starts in");
    ASSERT_TRUE(app.press("Escape"));
    SEES("Waiting");
    // The card goes where the project says when it starts, not when it came.
    ASSERT_TRUE(app.press("Ctrl+2"));
    CLICKS("Choose a layout");
    CLICKS("Shoot day › Camera › Card");
    CLICKS("Name");  // of the camera, which the card has brought
    ASSERT_TRUE(app.type(" Crane"));
    SEES("A-Cam Crane_FX6");
    SEES("Not saved");
    ASSERT_TRUE(app.press("Ctrl+S"));
    ASSERT_TRUE(app.press("Ctrl+1"));
    one.faults().strike(Fault::Hang, Transfer::Write, TestFiles::bytesAt(notes, 10'000'000), 1);
    // Until it is planned again the card does not start.
    ASSERT_TRUE(eventually([&] { return app.press("Return") && app.texts().contains("Copying"); }));
    ASSERT_TRUE(one.faults().waitUntilStruck());
    SEES("Copying");
    ASSERT_TRUE(app.press("Ctrl+Q"));
    SEES("A copy is still running.");
    CLICKS("Keep running");
    // Without its window the program goes on, and a second start only brings the window back.
    ASSERT_TRUE(app.closeWindow());
    EXPECT_EQ(app.texts(), QString());
    EXPECT_EQ(QProcess::execute(DrivenApp::program(), QStringList()), 0);
    SEES("Copying");

    app.kill();
    one.faults().heal();
    ASSERT_TRUE(app.hasEnded());
    two.eject();
    app.start();
    SEES("1 interrupted copy(ies)");
    SEES("The interrupted copy goes on as soon as these drives are connected: FILM_B.");
    two.connect();  // nobody has to click
    SEES("Backed up with notices");
    CLICKS("Show or hide details");
    CLICKS("Acknowledge");
    SEES("Safe to format");
    const QStringList days = QDir(two.path()).entryList({"DT01_*", "Northern Light"});
    ASSERT_EQ(days.size(), 1);
    EXPECT_FALSE(QFile::exists(two.path() + "/Northern Light"));
    EXPECT_TRUE(QFile::exists(two.path() + '/' + days[0] + "/A-Cam Crane_FX6/A001"));
    CLICKS("Open report");
    ASSERT_TRUE(eventually([&] { return !app.openedFile().isEmpty(); }));
    EXPECT_TRUE(QFile::exists(app.openedFile()));

    // What somebody has just clicked is stored a moment later, on a busy computer seconds later.
    ASSERT_TRUE(eventually([] {
        return TestFiles::read(TestFolder::path() + "/Support/history.json").contains("acknowledgedAt");
    }));
    app.kill();
    app.start();
    SEES("Safe to format");  // the cards of the day are still there
}

TEST(Road, EndsWithTheSession) {
    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.logOut());
    EXPECT_TRUE(app.hasEnded());
}

// The office checks a drive on which one byte has changed since the card was copied.
TEST(Road, ADriveCheckNamesTheDamagedFile) {
    NEEDS_DISKS();
    TestDrive one({.name = "FILM_A", .size = 256 << 20});
    TestDrive two({.name = "FILM_B", .size = 256 << 20});
    const TestFile notes{.path = "XDROOT/General/NOTES.BIN", .size = 1'000'000};
    QString copy;
    {
        TestDrive card({.name = "A001"});
        TestProduction::shoot(card.path(), "A001C001_260301AB");
        TestFiles::make(card.path(), {notes});
        TestProduction film(TestFolder::path() + "/Support");
        const CardRecord record = film.offload(card.path(), {one.path(), two.path()}).record;
        ASSERT_TRUE(record.safeToFormat()) << record.notSafeReason().value_or(LText()).en.toStdString();
        copy = record.copies.first().rollPath + '/' + notes.path;
    }
    QByteArray bytes = TestFiles::read(copy);
    bytes[500'000] = char(bytes[500'000] + 1);
    TestFiles::write(copy, bytes);
    TestFiles::setModified(copy, notes.modified);

    DrivenApp app;
    SEES("Safe to format");
    ASSERT_TRUE(app.press("Ctrl+4"));
    CLICKS("FILM_A");
    CLICKS("Check selected");
    SEES("Mismatches found");
    SEES("mismatch: " + copy);
    ASSERT_TRUE(app.press("Ctrl+1"));
    SEES("only 1 of 2 copies verified");
    EXPECT_FALSE(app.texts().contains("Safe to format")) << app.texts().toStdString();
}

// The camera has gone on with the card, and written its index again.
TEST(Road, ACardWithNewClipsEndsSafeInItsFolder) {
    NEEDS_DISKS();
    TestDrive one({.name = "FILM_A", .size = 256 << 20});
    TestDrive two({.name = "FILM_B", .size = 256 << 20});
    TestDrive card({.name = "A001"});
    Camera camera(Camera::Model::fx6, {.playable = true});
    camera.shoot(card.path(), 2);
    QString folder;
    {
        TestProduction film(TestFolder::path() + "/Support");
        folder = film.offload(card.path(), {one.path(), two.path()}).record.copies.first().rollPath;
    }
    camera.shoot(card.path());

    DrivenApp app;
    CLICKS("Later");  // the day plan can wait
    SEES("Start now");
    EXPECT_FALSE(app.texts().contains("Safe to format")) << app.texts().toStdString();
    CLICKS("Start now");
    SEES("Safe to format");
    EXPECT_FALSE(app.texts().contains("Acknowledge")) << app.texts().toStdString();
    EXPECT_EQ(TestFiles::listing(folder + "/XDROOT"), TestFiles::listing(card.path("XDROOT")));
}

// Some cameras record to an SSD that looks like a backup drive.
TEST(Road, ACamerasDriveIsLeftAloneUntilSomebodyClicks) {
    NEEDS_DISKS();
    TestDrive ssd({.name = "SSD", .fileSystem = "exfat", .size = 1'200'000'000'000});
    Camera(Camera::Model::blackmagic).shoot(ssd.path(), 2);
    const auto before = TestFiles::listing(ssd.path());
    const auto isUntouched = [&] { return TestFiles::listing(ssd.path()) == before; };
    TestDrive drive({.name = "FILM_A", .size = 256 << 20});
    TestDrive card({.name = "A001"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestProduction(TestFolder::path() + "/Support").prepare(card.path(), {drive.path()});

    DrivenApp app;
    CLICKS("Later");  // the day plan can wait
    SEES("Its clips are not copied");
    ssd.eject();
    ssd.connect();  // as something new, beside a project that lacks a drive
    SEES("Its clips are not copied");
    CLICKS("Start now");
    SEES("only 1 of 2 copies verified");
    EXPECT_TRUE(isUntouched());

    CLICKS("Use as destination");
    SEES("It holds clips that are not copied.");
    CLICKS("Cancel");
    CLICKS("Copy clips");
    CLICKS("Start now");
    EXPECT_TRUE(eventually([&] { return app.texts().count("Show or hide details") == 2; }));
    EXPECT_TRUE(isUntouched());
}

// The system keeps a process whose thread is stuck in a drive, with all that it has open.
TEST(Road, StartsAgainWhileADriveStillHangs) {
    NEEDS_DISKS();
    TestDrive one({.name = "FILM_A", .size = 4LL << 30, .faulty = true});
    TestDrive two({.name = "FILM_B", .size = 4LL << 30});
    TestDrive card({.name = "A001"});
    const TestFile notes{.path = "XDROOT/General/NOTES.BIN", .size = 20'000'000};
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {notes});
    TestProduction(TestFolder::path() + "/Support").prepare(card.path(), {one.path(), two.path()});
    one.faults().strike(Fault::Hang, Transfer::Write, TestFiles::bytesAt(notes, 10'000'000), 1);

    DrivenApp app;
    CLICKS("Later");  // the day plan can wait
    CLICKS("Start now");
    ASSERT_TRUE(one.faults().waitUntilStruck());
    ASSERT_TRUE(app.press("Ctrl+Q"));
    CLICKS("Quit anyway");
    DrivenApp next;
    EXPECT_TRUE(next.shows("1 interrupted copy(ies)"));
    one.faults().heal();
}
