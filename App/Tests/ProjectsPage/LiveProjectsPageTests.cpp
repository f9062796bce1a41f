/*
 * Runs the projects page on a real AppModel and checks what ends up in the store, the history and
 * the files. Typed text goes into a draft that belongs to the model, so it outlives a page and is
 * shared by two of them; saving carries it into the ProjectStore. Most tests add an active project
 * and select the projects page in the model before they make the page. Widgets catch up through
 * the event loop, so settle() stands between an action and a look at the page, while results that
 * take longer are awaited with happens().
 */
#include "Projects/LiveProjectsPage.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileDialog>
#include <QLineEdit>

#include "Design/Fmt.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Projects/ProjectDialogs.h"
#include "Workflow/ProjectTemplateStore.h"

namespace {

class LiveProjectsPageTests : public testing::Test {
protected:
    // A member, so it is there before a test makes its AppModel and goes only after that model has
    // been destroyed.
    const Profile profile{TestFolder::unused("profile")};

    // Handling one event can post the next, hence several turns. It does not wait for time to
    // pass, so work that ends later needs happens().
    static void settle() {
        for (int turn = 0; turn < 20; ++turn) QCoreApplication::processEvents();
    }
    // Hidden buttons count as missing, so the tests also use null to say that a button is not
    // offered.
    static QPushButton* button(const QWidget& page, const QString& name) {
        for (auto* button : page.findChildren<QPushButton*>())
            if (button->accessibleName() == name && button->isVisible()) return button;
        return nullptr;
    }
    static QLineEdit* field(const QWidget& page, const QString& name) {
        for (auto* field : page.findChildren<QLineEdit*>())
            if (field->accessibleName() == name) return field;
        return nullptr;
    }
    // Replaces the whole text in one go. A failed ASSERT only leaves this helper, not the test
    // that called it.
    static void type(const QWidget& page, const QString& name, const QString& text) {
        QLineEdit* line = field(page, name);
        ASSERT_TRUE(line) << name.toStdString();
        line->selectAll();
        line->insert(text);
    }
};

}  // namespace

TEST_F(LiveProjectsPageTests, SavesWhatWasEditedAndKeepsWhatWasLearned) {
    AppModel model;
    ProjectStore& store = *model.context->projects;
    // The serial number is what the history files the camera's name under once the project is
    // saved.
    const CameraEntry camera{.letter = "A", .name = "A-Cam", .serial = "4711"};
    Project film("Film");
    film.cameras = {camera};
    store.add(film, true);
    model.select(SidebarItem::projects);
    LiveProjectsPage page(model);
    page.show();
    settle();
    const QString save = ui("Sichern", "Save"), production = ui("Produktion", "Production");
    ASSERT_TRUE(button(page, save));
    EXPECT_FALSE(button(page, save)->isEnabled());
    type(page, production, "Nordfilm");
    settle();
    EXPECT_TRUE(button(page, save)->isEnabled());

    // A drive comes while somebody types, and the language changes, which makes the page anew.
    store.mutate(film.id, [](Project& project) { project.destinations = {{.volumeUUID = "ONE"}}; });
    // The store was changed past the model, which has to be told before the page can take it over.
    model.projects.noteChange();
    settle();
    LiveProjectsPage next(model);
    next.show();
    EXPECT_EQ(field(page, production)->text(), "Nordfilm");
    EXPECT_EQ(field(next, production)->text(), "Nordfilm");

    // Changed in the draft and not through a field, so the save below has to take it from there.
    model.projects.draft.edit([](Project& project) { project.cameras[0].name = "Crane"; });
    settle();
    button(next, save)->click();
    settle();
    EXPECT_EQ(store.project(film.id)->production, "Nordfilm");
    // The destination came into the store after the typing began. Saving must add the edits to it
    // and not put an older copy of the project over it.
    EXPECT_EQ(store.project(film.id)->destinations.size(), 1);
    EXPECT_EQ(model.context->history->data().cameraNamesBySerial.value("4711"), "Crane");
    EXPECT_FALSE(button(next, save)->isEnabled());

    // Also the key that was pressed just before, and nothing that has problems.
    type(next, production, "Nordfilm GmbH");
    // No settle() before this: the last text has to be in the draft by the time the save is asked
    // for.
    emit next.saveRequested();
    EXPECT_EQ(store.project(film.id)->production, "Nordfilm GmbH");
    type(next, ui("Projekt", "Project"), " ");
    emit next.saveRequested();
    // A blank name is a problem that stops the save, so the stored project keeps its old one.
    EXPECT_EQ(store.project(film.id)->name, "Film");

    // It stays until somebody saves or discards it.
    type(next, production, "Typed");
    model.select(SidebarItem::today);
    settle();
    model.select(SidebarItem::projects);
    settle();
    EXPECT_EQ(field(next, production)->text(), "Typed");
    button(next, ui("Verwerfen", "Discard"))->click();
    settle();
    // Discarding goes back to what was saved last, not to what the page showed when it was opened.
    EXPECT_EQ(field(next, production)->text(), "Nordfilm GmbH");
    EXPECT_FALSE(model.projects.draft.isDirty());
}

TEST_F(LiveProjectsPageTests, ShowsTheNameThatACameraGotOnToday) {
    AppModel model;
    Project film("Film");
    film.cameras = {{.letter = "A", .name = "A-Cam", .serial = "1"}, {.letter = "B", .name = "B-Cam"}};
    model.context->projects->add(film, true);
    CardPlan plan{.projectID = film.id};
    plan.card.serial = "1";
    model.projects.nameCamera(plan, "Crane");
    // An empty name is no name and leaves Crane in place.
    model.projects.nameCamera(plan, "");
    // A card without a serial number belongs to no known camera. The second camera has none
    // either, but two missing numbers are no match, so it stays B-Cam.
    plan.card.serial.reset();
    model.projects.nameCamera(plan, "Drone");
    const QList<CameraEntry> cameras = model.context->projects->project(film.id)->cameras;
    EXPECT_EQ(cameras[0].name, "Crane");
    EXPECT_EQ(cameras[1].name, "B-Cam");
}

TEST_F(LiveProjectsPageTests, TellsWhetherATemplateWasWritten) {
    AppModel model;
    model.context->projects->add(Project("Film"), true);
    model.select(SidebarItem::projects);
    LiveProjectsPage page(model);
    page.show();
    settle();
    // Clicks once and then looks through all labels again and again, as the answer may come later
    // and in a label that is not there yet.
    const auto saysOnClick = [&](const QString& text) {
        button(page, ui("Als Vorlage sichern", "Save as template"))->click();
        return happens([&] {
            const auto labels = page.findChildren<QLabel*>();
            return std::ranges::any_of(labels,
                                       [&](const QLabel* label) { return label->text().contains(text); });
        });
    };
    EXPECT_TRUE(saysOnClick(ui("Vorlage „Film“ gesichert", "Template “Film” saved")));
    EXPECT_EQ(ProjectTemplateStore::load().size(), 1);
    QFile::remove(ProjectTemplateStore::path());
    // A folder that is not empty now stands where the file belongs, so writing has to fail. The
    // file must go first, since no folder can be made in its place.
    QDir().mkpath(ProjectTemplateStore::path() + "/in the way");
    EXPECT_TRUE(saysOnClick(ui("Vorlage „Film“ nicht gesichert", "Template “Film” not saved")));
}

TEST_F(LiveProjectsPageTests, ExportsAProjectOrSaysWhyNot) {
    AppModel model;
    const Project film = model.context->projects->add(Project("Nord/Süd"), true);
    const auto exportTo = [&](const QString& path) {
        // The dialog is a child of this window and goes with it when the lambda returns, so
        // whatever is still being written then must do without both.
        QWidget window;
        ProjectDialogs::exportFile(model, film, &window);
        auto* dialog = window.findChild<QFileDialog*>();
        // The slash in the project's name would be read as a folder, so the suggested file name
        // has a dash there.
        EXPECT_EQ(QFileInfo(dialog->selectedFiles().value(0)).fileName(), "Nord-Süd.tallowmere.json");
        emit dialog->fileSelected(path);
    };
    const QString file = TestFolder::unused("export");
    exportTo(file);
    ASSERT_TRUE(happens([&] { return QFile::exists(file); }));
    // A store in a folder of its own does not know the project yet, so all that is compared has
    // come through the file.
    ProjectStore other(TestFolder::unused("projects"));
    QFile written(file);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    EXPECT_EQ(other.importJSON(written.readAll()), film);
    EXPECT_EQ(model.message.text(), std::nullopt);
    // The folder does not exist, so the file cannot be written. There was no message before, so
    // the one awaited below is about this export.
    exportTo(TestFolder::unused("missing") + "/film.json");
    EXPECT_TRUE(happens([&] { return model.message.text().has_value(); }));
}

TEST_F(LiveProjectsPageTests, ADeletedProjectIsNoLongerOpen) {
    AppModel model;
    const Project film = model.context->projects->add(Project("Film"), true);
    model.select(SidebarItem::projects);
    LiveProjectsPage page(model);
    page.show();
    settle();
    EXPECT_TRUE(button(page, ui("Sichern", "Save")));
    // It was the only project, so the page has none to go on with and offers to create one.
    model.projects.remove(film.id);
    settle();
    EXPECT_FALSE(button(page, ui("Sichern", "Save")));
    EXPECT_TRUE(button(page, ui("Neues Projekt anlegen", "Create a project")));
}
