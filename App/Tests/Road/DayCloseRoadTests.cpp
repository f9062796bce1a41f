// The end of a shooting day, as a tired crew takes it.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"
#include "Platform/Disks.h"

// One copy is damaged behind the application's back. The day close has to name that card and drive
// and call the day incomplete, and may call it backed up only after the file is whole again and a
// new check has run.
TEST(DayCloseRoad, ADayIsOnlyBackedUpWhenEveryCopyIsWhole) {
    NEEDS_DISKS();
    const TestDrive one({.name = "FILM_A", .size = 4LL << 30});
    const TestDrive two({.name = "FILM_B", .size = 4LL << 30});
    const QString clip = "A001C001_260301AB";
    QString copy;
    {
        // The card lives only in this block, so it is unplugged before the application starts and
        // only the two drives are left to check.
        const TestDrive card({.name = "A001", .fileSystem = "exfat"});
        TestProduction::shoot(card.path(), clip);
        TestProduction film(TestFolder::path() + "/Support");
        const CardRecord record = film.offload(card.path(), {one.path(), two.path()}).record;
        ASSERT_TRUE(record.safeToFormat());
        // The second copy is the one on FILM_B.
        copy = record.copies[1].rollPath + "/XDROOT/Clip/" + clip + ".MXF";
    }
    const QByteArray whole = TestFiles::read(copy);
    QByteArray damaged = whole;
    // Flips a single bit and keeps the size, so only reading the content can find it. That is why
    // it counts as mismatched and not as missing.
    damaged[damaged.size() / 2] ^= 1;
    TestFiles::write(copy, damaged);

    DrivenApp app;
    // A browser makes the report's pages, and UDisks2 can be busy with the drives of other tests.
    const auto comes = [&](const QString& text) { return app.shows(text, std::chrono::seconds(200)); };
    CLICKS("Day close");
    SEES("1 card from today on 2 drives.");
    ASSERT_TRUE(app.press("Return"));
    SEES("A001 on FILM_B: 1 mismatched, 0 missing");
    ASSERT_TRUE(app.press("Return"));
    ASSERT_TRUE(comes("Transport and store the drives separately."));
    CLICKS("Don't eject");
    SEES("Day not completely backed up: A001");

    TestFiles::write(copy, whole);
    CLICKS("Start over");
    CLICKS("Full check");
    SEES("All copies are unchanged and match each other.");
    ASSERT_TRUE(app.press("Return"));
    ASSERT_TRUE(comes("Transport and store the drives separately."));
    ASSERT_TRUE(app.press("Return"));
    ASSERT_TRUE(comes("Day backed up. Both drives can be unplugged.")) << app.texts().toStdString();
    // The screen's word is checked against the system: neither drive may still be mounted.
    for (const TestDrive* drive : {&one, &two})
        EXPECT_FALSE(Disks::current()->isMounted(drive->path(), std::nullopt));
}
