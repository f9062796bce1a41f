/*
 * Runs the page on an AppModel with an unused test profile and checks what a user would see and
 * could click. The fixture's helpers put a folder in place of a card, press buttons by their
 * accessible names and poll for labels or modal sheets. Most card states are set by hand, so a
 * test can begin at a failed, waiting or finished card without a copy having run. Where a test
 * changes the history or a card behind the page's back, it emits the model's changed signal so
 * that the page takes notice.
 */
#include "Today/LiveTodayPage.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSpinBox>

#include "Design/Fmt.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Projects/NewProject.h"
#include "Projects/NewProjectSheet.h"
#include "Today/DayPlanEditor.h"

namespace {

class LiveTodayPageTests : public testing::Test {
protected:
    // As a member of the fixture it exists before a test body builds its AppModel and outlives
    // that model.
    const Profile profile{TestFolder::unused("profile")};

    // A folder in place of a card. Without a project nothing happens to it.
    static CardItemPtr insertCard(AppModel& model) {
        const QString folder = TestFolder::path() + "/A001/DCIM";
        QDir().mkpath(folder);
        model.controller.addManually(TestFolder::path() + "/A001");
        // The item arrives some time after the call. If it never does, value(0) gives a null
        // pointer, and the next wait tests for that before it reads the state.
        happens([&] { return !model.controller.items().isEmpty(); });
        const CardItemPtr card = model.controller.items().value(0);
        // The comparison relies on the order of the stages. Tests overwrite the state right after
        // this, so the controller's first steps should be over by then.
        happens([&] { return card && card->state().stage >= PipelineStage::waiting; });
        return card;
    }

    static void makeFilm(AppModel& model) {  // with two drives
        const Project project = model.projects.newProject("Film", std::nullopt);
        // The two destinations have identifiers and names but no drive behind them. That is enough
        // for the page to stop asking for drives and to invite a card.
        model.projects.edit(project.id, [](Project& project) {
            project.destinations = {{.volumeUUID = "A", .name = "A"}, {.volumeUUID = "B", .name = "B"}};
        });
    }

    // Presses the first visible button with this accessible name. Hidden ones are passed over, and
    // a missing one is recorded as a failure without ending the test.
    static void click(const QWidget& window, const QString& name) {
        for (auto* button : window.findChildren<QPushButton*>())
            if (button->accessibleName() == name && button->isVisible()) return button->click();
        ADD_FAILURE() << "no button " << name.toStdString();
    }
    template <class Sheet>
    static Sheet* openSheet() {
        Sheet* sheet = nullptr;
        // The assignment in the predicate is meant: it keeps the last cast, which is null while no
        // sheet or one of another type is open. After a timeout the caller gets null, so it has to
        // assert before use.
        happens([&] { return (sheet = qobject_cast<Sheet*>(QApplication::activeModalWidget())); });
        return sheet;
    }
    // Lets queued signals run, along with the work they queue in turn. Tests use it before they
    // check that nothing has appeared, because polling for an absence could end too early.
    static void settle() {
        for (int turn = 0; turn < 20; ++turn) QCoreApplication::processEvents();
    }
    // Compares the whole text of visible labels. The labels are collected anew in each round, as
    // the page may replace them while it updates.
    static bool shows(const QWidget& page, const QString& text) {
        return happens(
            [&] {
                const auto labels = page.findChildren<QLabel*>();
                return std::ranges::any_of(
                    labels, [&](const QLabel* label) { return label->text() == text && label->isVisible(); });
            },
            std::chrono::seconds(3));
    }
};

}  // namespace

TEST_F(LiveTodayPageTests, LeadsFromNothingToTheFirstCard) {
    AppModel model;
    LiveTodayPage page(model);
    page.show();
    ASSERT_TRUE(shows(page, ui("Zuerst ein Projekt anlegen.", "Create a project first.")));
    click(page, ui("Projekt anlegen", "Create project"));
    EXPECT_EQ(model.selection(), SidebarItem::projects);
    // The click above is only checked for the page it selects; the sheet itself is asked for here.
    askForNewProject(model, &page);
    auto* sheet = openSheet<NewProjectSheet>();
    ASSERT_TRUE(sheet);
    auto* name = sheet->findChild<QLineEdit*>();
    const QString create = ui("Anlegen", "Create");
    click(*sheet, create);  // a project needs a name
    // The click without a name must have left the sheet open, since the same field is used again.
    // The blanks are trimmed on the way: the active project is called "Film" below.
    name->setText(" Film ");
    click(*sheet, create);
    ASSERT_TRUE(shows(page, ui("Zwei Zielplatten anschließen", "Connect two destination drives")));
    EXPECT_EQ(model.projects.active()->name, "Film");

    // The first card asks for the day plan, once, and takes no keys from who is typing.
    auto* place = page.findChild<QLineEdit*>();
    ASSERT_TRUE(place);
    // The page has to be the active window for the field to hold the focus, and that focus is what
    // keeps the day plan sheet back.
    QApplication::setActiveWindow(&page);
    place->setFocus();
    insertCard(model)->change([](CardState& state) { state.stage = PipelineStage::waiting; });
    emit model.changed();
    settle();
    EXPECT_FALSE(QApplication::activeModalWidget());
    // No further change is signalled here: giving up the focus is enough for the waiting sheet to
    // open.
    place->clearFocus();
    auto* editor = openSheet<DayPlanEditor>();
    ASSERT_TRUE(editor);
    click(*editor, ui("Später", "Later"));
    // The sheet was put off, so another change must not bring it back. From here it opens only by
    // the button on the page.
    emit model.changed();
    settle();
    EXPECT_FALSE(QApplication::activeModalWidget());

    click(page, ui("Tagesplan anlegen: Was wurde heute gedreht?", "Create day plan: what was shot today?"));
    // "10" removes no camera while it is typed.
    editor = openSheet<DayPlanEditor>();
    ASSERT_TRUE(editor);
    auto* count = editor->findChild<QSpinBox*>();
    // Counts visible rows only, since the editor may keep hidden ones among its children.
    const auto cameras = [&] {
        settle();
        const auto rows = editor->findChildren<PlannedCameraRow*>();
        return std::ranges::count_if(rows, [](const auto* row) { return row->isVisible(); });
    };
    count->setValue(3);
    EXPECT_EQ(cameras(), 3);
    // With the 3 selected, the first key replaces it. If each key took effect at once, the 1 would
    // cut the list to one row before the 0 turned it into 10.
    count->findChild<QLineEdit*>()->selectAll();
    for (const Qt::Key key : {Qt::Key_1, Qt::Key_0}) {
        QKeyEvent press(QEvent::KeyPress, key, {}, QChar(key));
        QApplication::sendEvent(count, &press);
        EXPECT_EQ(cameras(), 3);
    }
    // Return applies the typed number, so the 3 rows become 10.
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
    QApplication::sendEvent(count, &enter);
    EXPECT_EQ(cameras(), 10);
    EXPECT_TRUE(editor->isVisible());  // the names can be typed now
    // A number that was typed but not entered must still count on saving. The page then speaks of
    // 1 camera and not of the 10 entered before.
    count->findChild<QLineEdit*>()->selectAll();
    QKeyEvent one(QEvent::KeyPress, Qt::Key_1, {}, "1");
    QApplication::sendEvent(count, &one);
    click(*editor, ui("Sichern", "Save"));  // without entering it
    EXPECT_TRUE(shows(page, ui("0 von 1, 1 fehlt", "0 of 1, 1 missing")));
    model.flush();
}

TEST_F(LiveTodayPageTests, ShowsEachResultOnce) {
    AppModel model;
    const CardItemPtr card = insertCard(model);
    card->change([](CardState& state) {
        state.stage = PipelineStage::failed;
        state.result = PipelineResult{.record = {.roll = "A001", .status = CardStatus::failed}};
    });
    const QString title = ui("A001 nicht formatieren", "Do not format A001");
    {
        // The result is there before the page is built. Settling before show() makes sure that a
        // hidden page does not use it up.
        LiveTodayPage hidden(model);
        settle();
        hidden.show();
        EXPECT_TRUE(shows(hidden, title));
    }
    // A second page on the same model must know that the result has been shown, so this cannot be
    // remembered in the page alone.
    LiveTodayPage next(model);
    next.show();
    // Waiting for the heading makes sure that the page is filled; on an empty page the missing
    // title would prove nothing.
    ASSERT_TRUE(shows(next, ui("Heute", "Today")));
    settle();
    for (const QLabel* label : next.findChildren<QLabel*>())
        EXPECT_FALSE(label->isVisible() && label->text() == title);

    // Finishing again makes the result of the same card new, so the page that kept silent has to
    // show it now.
    model.controller.onFinished(card);  // it was copied again
    emit model.changed();
    EXPECT_TRUE(shows(next, title));
}

// Its copy has lost a drive, and the next production has begun.
TEST_F(LiveTodayPageTests, KeepsSightOfACardOfTheProjectBefore) {
    AppModel model;
    const CardRecord record{.projectID = model.projects.newProject("Film", std::nullopt).id,
                            .roll = "A001",
                            .day = CardRecords::today(),
                            .status = CardStatus::partial};
    // The history and the item's result get the same record, so the card is known both as a past
    // copy and as one in the reader.
    model.context->history->upsert(record);
    const CardItemPtr card = insertCard(model);
    card->change([&](CardState& state) {
        state.stage = PipelineStage::done;
        state.result = PipelineResult{.record = record};
    });
    // This card was removed and has no copy record. The page can only name it by its camera and
    // its project, as "B-Cam · Film".
    model.context->history->seen.see({.volumeUUID = "B",
                                      .name = "B001",
                                      .day = CardRecords::today(),
                                      .fate = CardFate::removed,
                                      .projectID = record.projectID,
                                      .cameraName = "B-Cam"});
    model.projects.newProject("Next", std::nullopt);
    LiveTodayPage page(model);
    page.show();
    ASSERT_TRUE(shows(page, "A001"));
    EXPECT_TRUE(shows(page, u"B-Cam · Film"_s));  // nobody looks for it in the open project
    EXPECT_TRUE(shows(
        page, ui("Zum Kopieren bitte noch einmal einstecken.", "To copy it, please insert it once more.")));
    // Looks for the buttons anew on each call, because it is polled first until the offer appears
    // and then, negated, until it is gone with the card.
    const auto canResume = [&] {
        return std::ranges::any_of(page.findChildren<QPushButton*>(), [](const QPushButton* button) {
            return button->isVisible() && button->accessibleName() == ui("Kopie fortsetzen", "Resume copy");
        });
    };
    EXPECT_TRUE(happens(canResume));
    model.controller.remove(card);  // as when it has left its reader
    EXPECT_TRUE(happens([&] { return !canResume(); }));
    model.flush();
}

TEST_F(LiveTodayPageTests, ACardThatWasLeftOutCanBeCopiedAfterAll) {
    AppModel model;
    const CardItemPtr card = insertCard(model);
    card->change([](CardState& state) { state.stage = PipelineStage::waiting; });
    // The card is left out while there is no project. The project comes only after the page has
    // listed the card, so the click below is what starts its preparation.
    model.controller.cancel(card, false);
    LiveTodayPage page(model);
    page.show();
    ASSERT_TRUE(shows(page, "A001"));
    model.projects.newProject("Film", std::nullopt);
    click(page, ui("Trotzdem kopieren", "Copy anyway"));
    // A prepared plan shows that the card went back into the pipeline; the stage alone could
    // change for other reasons.
    EXPECT_TRUE(happens([&] { return card->state().prepared.has_value(); }));
    EXPECT_NE(card->state().stage, PipelineStage::cancelled);
    model.flush();
}

TEST_F(LiveTodayPageTests, ShowsAtTheTopThatTheHistoryIsLost) {
    AppModel model;
    makeFilm(model);
    model.context->history->seen.noteLoss({.day = CardRecords::today()});
    LiveTodayPage page(model);
    page.resize(1000, 560);  // of a small screen
    page.show();
    const QString accept = ui("Verstanden, trotzdem kopieren", "Understood, copy anyway");
    // A button in a scroll area can count as visible while it is cut off. Its visible region spans
    // its whole rectangle only when all of it is in view, which is what the small window puts to
    // the test.
    const auto isInView = [&] {
        const auto buttons = page.findChildren<QPushButton*>();
        return std::ranges::any_of(buttons, [&](const QPushButton* button) {
            return button->accessibleName() == accept &&
                   button->visibleRegion().boundingRect() == button->rect();
        });
    };
    EXPECT_TRUE(happens(isInView, std::chrono::seconds(10)));
    // Until the loss is acknowledged, no label may invite a card, not even as part of a longer
    // text. The click below brings the invitation.
    for (const QLabel* label : page.findChildren<QLabel*>())
        EXPECT_FALSE(label->isVisible() && label->text().contains(ui("Karte einstecken", "Insert a card")));
    click(page, accept);
    EXPECT_TRUE(shows(page, ui("Karte einstecken. Vasterline erledigt den Rest.",
                               "Insert a card. Vasterline does the rest.")));
    model.flush();
}

TEST_F(LiveTodayPageTests, AsksForNoCardWhileOneCannotBeCopied) {
    AppModel model;
    makeFilm(model);
    LiveTodayPage page(model);
    page.show();
    const QString invitation =
        ui("Karte einstecken. Vasterline erledigt den Rest.", "Insert a card. Vasterline does the rest.");
    ASSERT_TRUE(shows(page, invitation));
    const LText reason = text("Platte voll", "Drive full");
    // The failed stage and its message are all the page needs to show the reason and to withdraw
    // the invitation.
    insertCard(model)->change([&](CardState& state) {
        state.stage = PipelineStage::failed;
        state.message = reason;
    });
    ASSERT_TRUE(shows(page, reason.current()));
    for (const QLabel* label : page.findChildren<QLabel*>())
        EXPECT_FALSE(label->isVisible() && label->text() == invitation);

    // Nobody looks for it below what is done.
    model.context->history->upsert(
        {.roll = "B001", .day = CardRecords::today(), .status = CardStatus::verified});
    emit model.changed();
    const QString done = ui("Erledigt heute", "Done today");
    ASSERT_TRUE(shows(page, done));
    // Positions are mapped to the page, because labels in different parents have coordinates of
    // their own. A smaller y lies higher. The check is polled, as the layout may still be moving.
    const auto isAbove = [&] {
        QMap<QString, int> places;
        for (const QLabel* label : page.findChildren<QLabel*>())
            if (label->isVisible()) places[label->text()] = label->mapTo(&page, QPoint()).y();
        return places[reason.current()] < places[done];
    };
    EXPECT_TRUE(happens(isAbove));
    model.flush();
}
