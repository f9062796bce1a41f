/*
 * Runs LiveFormatDriveSheet against a whole AppModel. The first test puts a card on a folder that
 * plays the drive and expects a refusal at each stage, both from new sheets and from one that was
 * opened before the card was known. The second copies the descriptions of a real test drive into
 * FakeDisks, confirms the erasing and follows it until the sheet is gone. Since the sheets check
 * in the background, the tests wait for label texts instead of reading them once.
 */
#include "Format/LiveFormatDriveSheet.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QDir>
#include <QPointer>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/Profile.h"
#include "Kit/TestDrive.h"
#include "Platform/Preferences.h"

namespace {

class LiveFormatDriveSheetTests : public testing::Test {
protected:
    LiveFormatDriveSheetTests() { Preferences::set("app.language", QString("en")); }
    ~LiveFormatDriveSheetTests() override { Preferences::remove("app.language"); }

    // Waits up to ten seconds for a label with exactly this text. The labels are collected anew on
    // each try, as the sheet may replace them meanwhile. If the text doesn't come, the failure
    // lists what the labels say instead.
    static bool says(const QWidget& sheet, const QString& text) {
        const auto texts = [&] {
            QStringList texts;
            const auto labels = sheet.findChildren<QLabel*>();
            for (const QLabel* label : labels) texts << label->text();
            return texts;
        };
        const bool isThere = happens([&] { return texts().contains(text); }, std::chrono::seconds(10));
        if (!isThere) ADD_FAILURE() << texts().join('\n').toStdString();
        return isThere;
    }

    // As a member it exists before the constructor's body sets the language, and it outlives the
    // destructor's body that removes it.
    const Profile profile;
};

}  // namespace

// Somebody has added a folder by hand, which waits to be copied.
TEST_F(LiveFormatDriveSheetTests, KeepsADriveOnWhichACardWaits) {
    const VolumeInfo drive{.mountPath = TestFolder::path() + "/DRIVE", .name = "DRIVE"};
    QDir().mkpath(drive.mountPath + "/A001/DCIM");
    AppModel model;
    LiveFormatDriveSheet early(model, drive, nullptr);
    ASSERT_TRUE(says(early, "“DRIVE” is not an external drive."));
    // The card is added by way of a link, so its path begins with ".../shortcut" and not with the
    // drive's ".../DRIVE". Comparing the two paths as text would miss that the card lies on this
    // drive.
    QFile::link(drive.mountPath, TestFolder::path() + "/shortcut");
    model.controller.addManually(TestFolder::path() + "/shortcut/A001");
    ASSERT_TRUE(happens([&] { return !model.controller.items().isEmpty(); }));

    const QString refusal = "“DRIVE” holds a card that is not copied yet.";
    // The early sheet was opened before the card was added. Emitting its signal directly shows
    // that the check is made again on the request itself, and that no background work starts.
    emit early.eraseRequested({.volume = drive});
    EXPECT_TRUE(says(early, refusal));
    EXPECT_FALSE(model.backgroundWork.isRunning());
    // The temporary sheet lives until the end of the full expression, so it is there for as long
    // as says() waits.
    EXPECT_TRUE(says(LiveFormatDriveSheet(model, drive, nullptr), refusal));
    // Here the card's own folder, with DCIM in it, is given as the volume.
    EXPECT_TRUE(says(LiveFormatDriveSheet(model, {.mountPath = drive.mountPath + "/A001"}, nullptr),
                     "This is a card."));

    // One copy alone is not enough.
    const CardItemPtr card = model.controller.items().first();
    // The stage is set by hand only after the card has got this far by itself. The comparison
    // relies on the order of the values in PipelineStage.
    ASSERT_TRUE(happens([&] { return card->state().stage >= PipelineStage::waiting; }));
    // The card is now done and verified, but its copies are on a single physical drive, "1", so
    // the refusal has to stay.
    card->change([](CardState& state) {
        state.stage = PipelineStage::done;
        state.result =
            PipelineResult{.record = {.status = CardStatus::verified, .copies = {{.physicalIdentity = "1"}}}};
    });
    EXPECT_TRUE(says(LiveFormatDriveSheet(model, drive, nullptr), refusal));
    model.flush();
}

// The drive is real, only its erasing is not.
TEST_F(LiveFormatDriveSheetTests, ErasesADriveAndCloses) {
    NEEDS_DISKS();
    const TestDrive drive({.name = "OLD"});
    // Takes the last part of the path: "/dev/sdb" becomes "sdb", the name that describe() and on()
    // are asked for.
    const QString disk = drive.disk().section('/', -1);
    // Each is asked by itself: the list of all disks knows a new volume only a moment later.
    const auto system = Disks::current();
    // The real descriptions are read before FakeDisks is made and then handed to it: the sheet
    // finds the true drive, while the formatting is merely noted in actions(). Both describe()
    // calls are dereferenced unchecked, so the disk and its parts must be there.
    QList<DiskInfo> real{*system->describe(disk)};
    for (const DiskInfo& part : system->on(disk)) real << *system->describe(part.name);
    FakeDisks disks;
    for (const DiskInfo& info : std::as_const(real)) disks.add(info);

    AppModel model;
    // The QPointer turns null when the sheet deletes itself, which is how the test notices the
    // end.
    const QPointer sheet =
        new LiveFormatDriveSheet(model, *model.context->volumes->info(drive.path()), nullptr);
    sheet->open();
    auto* understood = sheet->findChild<QCheckBox*>();
    // The box exists from the start but is shown only after the checks, so its visibility tells
    // that the offer has come.
    ASSERT_TRUE(happens([&] { return understood->isVisible(); }));
    understood->click();
    const auto buttons = sheet->findChildren<Button*>();
    for (Button* button : buttons)
        if (button->accessibleName() == "Erase and format") button->click();
    // Checked without a wait: the work has to be running as soon as click() returns.
    EXPECT_TRUE(model.backgroundWork.isRunning());
    EXPECT_TRUE(happens([&] { return !sheet; }));
    EXPECT_FALSE(model.backgroundWork.isRunning());
    // Nobody typed a name, so KOPIE_A is the sheet's own suggestion; the old name is not kept.
    EXPECT_TRUE(disks.actions().contains("format " + disk + " exfat KOPIE_A"))
        << disks.actions().join('\n').toStdString();
    model.flush();
}
