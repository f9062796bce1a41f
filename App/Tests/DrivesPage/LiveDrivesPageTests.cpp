/*
 * Drives the real page with a real AppModel and checks what it shows and starts. The drives are
 * put into the model as a demo, and the tests act through signals of the page's sections or clicks
 * on its buttons. Copies and the queue work in the background, so the tests wait with happens()
 * before they look at a result.
 */
#include "Drives/LiveDrivesPage.h"

#include <gtest/gtest.h>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Kit/TestFiles.h"

namespace {

class LiveDrivesPageTests : public testing::Test {
protected:
    // Belongs to the fixture, so it is there before the AppModel that each test makes and goes
    // only after it.
    const Profile profile;

    static bool shows(const QWidget& page, const QString& text) {
        const auto labels = page.findChildren<QLabel*>();
        return std::ranges::any_of(labels, [&](const QLabel* label) { return label->text() == text; });
    }
};

}  // namespace

TEST_F(LiveDrivesPageTests, BeginsAnewButKeepsWhatEndedWhileItWasClosed) {
    AppModel model;
    model.drives.showScreenshotDemo({{.mountPath = "/media/A", .name = "A", .uuid = "A"}});
    model.select(SidebarItem::drives);
    LiveDrivesPage page(model);
    page.show();
    emit model.changed();
    const auto* tick = page.findChild<DriveCheckRow*>()->findChild<QCheckBox*>();
    emit page.findChild<DriveCheckRow*>()->ticked(true);
    EXPECT_TRUE(tick->isChecked());
    model.thirdCopy.say("seen");
    ASSERT_TRUE(happens([&] { return shows(page, "seen"); }));

    page.hide();
    // The page is left before the work starts. "news" therefore ends unseen and must be there on
    // return, while "seen" was shown on the open page and is dropped, as is the tick.
    model.select(SidebarItem::today);
    model.thirdCopy.run([](const LongWork::Tell&, const auto&) { return QString("news"); });
    EXPECT_TRUE(model.backgroundWork.isRunning());
    ASSERT_TRUE(happens([&] { return !model.thirdCopy.isRunning(); }));
    model.select(SidebarItem::drives);
    page.show();
    EXPECT_FALSE(tick->isChecked());
    EXPECT_TRUE(shows(page, "news"));
    EXPECT_FALSE(shows(page, "seen"));
}

// Its reader says nothing of cards.
TEST_F(LiveDrivesPageTests, OffersNoCardThatWaitsAsATarget) {
    AppModel model;
    const QString card = TestFolder::path() + "/A001";
    TestFiles::write(card + "/DCIM/clip.mov", "film");
    model.drives.showScreenshotDemo({{.mountPath = card, .name = "A001", .uuid = "A001"},
                                     {.mountPath = "/media/A", .name = "ARCHIVE", .uuid = "A"}});
    model.controller.addManually(card);
    ASSERT_TRUE(happens([&] { return !model.controller.items().isEmpty(); }));
    const CardItemPtr item = model.controller.items().first();
    ASSERT_TRUE(happens([&] { return item->state().stage >= PipelineStage::waiting; }));
    // Set only once the queue has come this far by itself; earlier, its own progress could
    // overwrite the stage.
    item->change([](CardState& state) { state.stage = PipelineStage::waiting; });  // for its project
    LiveDrivesPage page(model);
    page.show();
    int visible = 0;  // for the third copy, and for the archive
    for (const Picker* picker : page.findChildren<Picker*>())
        if (picker->isVisible()) {
            ++visible;
            // Entry 0 comes before the drives, so a count of 2 leaves room for just one of the two
            // volumes, and that has to be the archive.
            ASSERT_EQ(picker->count(), 2);
            EXPECT_EQ(picker->itemText(1), "ARCHIVE");
        }
    EXPECT_EQ(visible, 2);
}

// As Today does.
TEST_F(LiveDrivesPageTests, AsksBeforeItCopiesToADriveWithClips) {
    AppModel model;
    const Project project("Film");
    model.context->projects->add(project, true);
    // A card of today with a copy, and the SSD noted below as read: this is the state in which the
    // page has to ask first.
    model.context->history->upsert(
        {.projectID = project.id, .roll = "A001", .day = CardRecords::today(), .copies = {VerifiedCopy()}});
    model.context->history->seen.see({.volumeUUID = "SSD", .isRead = true});
    const VolumeInfo drive{.mountPath = "/media/SSD", .name = "SSD", .uuid = "SSD"};
    model.drives.showScreenshotDemo({drive});
    LiveDrivesPage page(model);
    page.show();
    auto* third = page.findChild<ThirdCopySection*>();
    emit third->driveChosen(DriveChecks::idOf(drive));
    // Cancelling comes first and may neither start the copy nor settle the question, so that the
    // second request asks again.
    for (const QString answer : {"Cancel", "Use as destination"}) {
        emit third->copyRequested();
        EXPECT_FALSE(model.thirdCopy.isRunning());
        Button* button = nullptr;
        for (auto* shown : page.findChildren<Button*>())
            if (shown->isVisible() &&
                shown->text() == ui(answer == "Cancel" ? u"Abbrechen"_s : u"Als Ziel nehmen"_s, answer))
                button = shown;
        ASSERT_TRUE(button);
        button->click();
        EXPECT_EQ(model.thirdCopy.isRunning(), answer != "Cancel");
    }
    // The copy has to end while the model and the page still exist.
    ASSERT_TRUE(happens([&] { return !model.thirdCopy.isRunning(); }));
}
