/*
 * Prepares records or settings in the Support folder, lets the application work on them, and
 * compares files before and after. The reference bytes are read before the application starts,
 * because it changes the same files. One test begins with a card that is already copied and
 * removed; the other only prepares the card, so that the application itself copies, locks and
 * unlocks it.
 */
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"
#include "Lock/CameraCard.h"
#include "Planning/GlobalSettingsStore.h"

// Somebody notes a take on Today. The report has it, and whoever looks for it finds the drives and can have
// their copies read again.
TEST(History, FindsTheClipThatWasNotedOnToday) {
    NEEDS_DISKS();
    const TestDrive one({.name = "FILM_A", .size = 256 << 20});
    const TestDrive two({.name = "FILM_B", .size = 256 << 20});
    QString onDrive, page;  // the report: as PDF, and where it can be read here
    {
        const TestDrive card({.name = "A001"});
        TestProduction::shoot(card.path(), "A001C001_260301AB");
        TestProduction film(TestFolder::path() + "/Support");
        const CardRecord record = film.offload(card.path(), {one.path(), two.path()}).record;
        ASSERT_TRUE(record.safeToFormat()) << record.notSafeReason().value_or(LText()).en.toStdString();
        for (const QString& file : record.reportFiles) {
            if (file.startsWith(one.path())) onDrive = file;
            if (file.endsWith(".html")) page = file;
        }
    }
    // Kept to show later that the report on the drive was written again, too.
    const QByteArray before = TestFiles::read(onDrive);

    DrivenApp app;
    SEES("Safe to format");
    CLICKS("Clip notes");
    SEES("Clip notes A001");
    ASSERT_TRUE(app.type("12"));
    // Two tabs lead from the field that has the focus to the one for remarks.
    for (int field = 0; field < 2; ++field) ASSERT_TRUE(app.press("Tab"));
    ASSERT_TRUE(app.type("Soft at the end"));
    ASSERT_TRUE(app.press("Return"));
    // The report is written again in the background. The wait is on the page, where the remark can
    // be found as plain text; the PDF is compared once, after that.
    EXPECT_TRUE(eventually([&] { return TestFiles::read(page).contains("Soft at the end"); }));
    EXPECT_NE(TestFiles::read(onDrive), before);

    ASSERT_TRUE(app.press("Ctrl+3"));
    CLICKS("A001");
    SEES("Open report");
    CLICKS("Check again");
    SEES("✓ All copies are unchanged.");
    CLICKS("Clips and drives");
    ASSERT_TRUE(app.press("Ctrl+F"));
    // Lower case on purpose: the remark begins with a capital and has to be found anyway.
    ASSERT_TRUE(app.type("soft"));
    SEES("A001C001_260301AB.MXF");
    SEES("FILM_A, FILM_B");
}

// The application locks a card itself, and gives it back.
TEST(History, UnlocksACard) {
    NEEDS_DISKS();
    const TestDrive card(camera());
    const TestDrive one({.name = "FILM_A"});
    const TestDrive two({.name = "FILM_B"});
    const QString support = TestFolder::path() + "/Support";
    // The first 17,408 bytes of the card's image. Locking has to change them, and unlocking has to
    // bring back each byte.
    constexpr qint64 table = 34 * 512;
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    const QByteArray before = TestFiles::read(card.image()).first(table);
    TestProduction(support).prepare(card.path(), {one.path(), two.path()});
    GlobalSettings settings;
    settings.lockCards = true;
    // Has to be stored before the application starts, so that the card is locked after its copy.
    GlobalSettingsStore(support + "/settings.json", std::nullopt).set(settings);

    DrivenApp app;
    CLICKS("Later");  // the day plan can wait
    CLICKS("Start now");
    SEES("Locked and safe");
    EXPECT_NE(TestFiles::read(card.image()).first(table), before);
    EXPECT_FALSE(app.texts().contains("Start now")) << "the card is there again, but no new one";

    ASSERT_TRUE(app.press("Ctrl+3"));
    CLICKS("A001");
    CLICKS("Unlock …");
    SEES("The card must be inserted.");
    CLICKS("Unlock");
    SEES("Unlocked. The card is back in its original state");
    EXPECT_EQ(TestFiles::read(card.image()).first(table), before);
    EXPECT_FALSE(app.texts().contains("Unlock …"));
    ASSERT_TRUE(app.press("Ctrl+1"));
    SEES("Nothing new on the card, nothing to copy.");
    EXPECT_TRUE(eventually([&] { return !app.texts().contains("Locked"); })) << app.texts().toStdString();
}
