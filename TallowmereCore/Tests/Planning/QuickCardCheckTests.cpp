#include "Planning/QuickCardCheck.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

namespace {

using namespace std::chrono_literals;

TEST(QuickCardCheck, LooksForCameraFoldersThenForMedia) {
    const TemporaryFolder folder;
    EXPECT_EQ(quickCardCheck(folder.path("missing"), false), CardAnswer::none);
    TestFiles::make(folder.path(), {{"dcim/.hidden/a.mov"}, {".b.mov"}});
    EXPECT_EQ(quickCardCheck(folder.path(), false), CardAnswer::noCard);
    TestFiles::make(folder.path(), {{"dcim/a.MXF"}});
    EXPECT_EQ(quickCardCheck(folder.path(), false), CardAnswer::card);
    EXPECT_EQ(quickCardCheck(folder.path(), true), CardAnswer::noCard);
    TestFiles::make(folder.path(), {{"Clip/"}});
    EXPECT_EQ(quickCardCheck(folder.path(), true), CardAnswer::card);
}

TEST(QuickCardCheck, LooksAtFourHundredEntriesAtMost) {
    for (const int folders : {399, 400}) {
        const TemporaryFolder folder;
        TestFiles::write(folder.path(u"a/"_s.repeated(folders) + u"clip.mov"_s), "x");
        EXPECT_EQ(quickCardCheck(folder.path(), false),
                  folders < 400 ? CardAnswer::card : CardAnswer::noCard);
    }
}

TEST(QuickCardCheck, DoesNotWaitForASilentVolume) {
    NEEDS_DISKS();
    TestDrive card({.name = "SILENT", .faulty = true});
    TestFiles::make(card.path(), {{"DCIM/"}});
    card.eject();
    card.connect();
    card.faults().strike(Fault::Hang, Transfer::Read);
    EXPECT_EQ(quickCardCheckWithTimeout(card.path(), true, 200ms), CardAnswer::none);
    card.faults().heal();
}

}  // namespace
