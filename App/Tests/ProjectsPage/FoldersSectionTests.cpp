/*
 * Drives the section that edits a project's folder templates through its widgets and checks what
 * arrives in the project. Every edit comes out of the section as a change, which the fixture
 * applies to its state and then displays again, so a test acts on a row or field and afterwards
 * reads the templates. Levels are compared as they are parsed back from the video template, so the
 * way there and back is tested as well. The last test puts the same state into a whole
 * ProjectEditor, because only there does the section scroll.
 */
#include "Projects/FoldersSection.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QScrollArea>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Projects/ProjectEditor.h"
#include "Projects/TemplateField.h"

using Level = FolderStructure::Level;
using Kind = Level::Kind;

namespace {

// The section with its project, as the editor joins them.
class FoldersSectionTests : public testing::Test {
protected:
    FoldersSectionTests() {
        state.project.name = "Spot";
        // Sender and receiver live in one thread, so the change is applied and displayed before
        // the click or letter that caused it returns. That is why the tests can compare right
        // after an action, without running the event loop.
        QObject::connect(&section, &EditorSection::edited, [this](const ProjectEdit& change) {
            change(state.project);
            section.display(state);
        });
        // The tests count on what this preset gives: row 0 is the project, row 1 the folder of the
        // day, row 2 the camera.
        choose(FolderStructure::presets()[0].levels);
        section.show();
        QApplication::processEvents();  // it has the keys then
    }

    // Writes the templates directly, past the section, so no edited signal comes and the display
    // has to be called here.
    void choose(const QList<Level>& levels) {
        FolderStructure{levels}.applyTo(state.project.templates);
        section.display(state);
    }
    // A video template that cannot be read as levels gives an empty list.
    QList<Level> levels() const {
        return FolderStructure::fromVideo(state.project.templates.video).value_or(FolderStructure()).levels;
    }

    // Counts only the rows on the screen, since hidden ones can still be children of the section.
    // The index has to be that of a visible row, as value() gives null beyond the end.
    LevelRow& row(int index) {
        QList<LevelRow*> rows = section.findChildren<LevelRow*>();
        rows.removeIf([](const LevelRow* row) { return !row->isVisible(); });
        return *rows.value(index);
    }
    QLineEdit& name(int index) { return *row(index).findChild<QLineEdit*>(); }
    static void pick(const LevelRow& row, const Level& level) {
        auto* picker = row.findChild<QComboBox*>();
        // Changing the index in code would not emit activated(), which Qt keeps for a choice made
        // by the user, so the signal is sent by hand.
        emit picker->activated(picker->findText(ui(level.label())));
    }
    static Button* button(const QWidget& parent, const QString& name) {
        for (auto* button : parent.findChildren<Button*>())
            if (button->accessibleName() == name) return button;
        return nullptr;
    }
    // Letter by letter, in the place of what is there.
    static void type(QLineEdit& field, const QString& text) {
        // The focus matters: a field that has it keeps the text as typed, and one that loses it
        // shows what is stored. The field is held by reference over all letters, so a display must
        // not replace the widget in between.
        field.setFocus();
        field.selectAll();
        for (const QChar letter : text) field.insert(letter);
    }

    ProjectEditorState state;
    FoldersSection section;
};

}  // namespace

TEST_F(FoldersSectionTests, ShowsWhereCardsLand) {
    const auto paths = [this] {
        QStringList paths;
        for (const PreviewRow& row : previewRows(state)) paths += row.path.join('/');
        return paths;
    };
    EXPECT_EQ(paths(),
              QStringList({"Spot/DT03_2026-12-20/A-Cam_FX6/A001", "Spot/DT03_2026-12-20/Ton/T001",
                           "Spot/DT03_2026-12-20/Foto/F001", "Spot/DT03_2026-12-20/Z_Kopierbericht"}));
    state.project.cameras = {{.letter = "C", .name = "Crane", .model = "FX3"}};
    state.project.templates.reports = "{production}";  // nothing is left of it
    // The reports template comes out empty and gives no path, so the four rows become three.
    EXPECT_EQ(paths().size(), 3);
    EXPECT_EQ(paths().first(), "Spot/DT03_2026-12-20/Crane_FX3/C001");

    // The three checks go up in rank: a general word without any drive, then a candidate, then a
    // destination of the project, which wins although the candidate is still there.
    EXPECT_EQ(previewDrive(state), ui("Zielplatte", "Destination"));
    state.candidates = {{.name = "SHOOT_B"}};
    EXPECT_EQ(previewDrive(state), "SHOOT_B");
    state.project.destinations = {{.name = "SHOOT_A"}};
    EXPECT_EQ(previewDrive(state), "SHOOT_A");
}

TEST_F(FoldersSectionTests, AnOwnNameIsOneFolder) {
    pick(row(1), Level::custom({}));
    EXPECT_EQ(levels()[1], Level::custom("Footage"));
    type(name(1), "Fotos/Tag 1");
    // A slash would make two folders out of one level, so it is dropped and the rest is joined.
    EXPECT_EQ(levels(), QList<Level>({{Kind::project}, Level::custom("FotosTag 1"), {Kind::camera}}));
    // The audio template follows the same levels but has its own folder in the place of the
    // camera.
    EXPECT_EQ(state.project.templates.audio, "{project}/FotosTag 1/Ton/{roll}");

    // What stands for another level on the way to a longer name takes no key away.
    type(name(1), "{date}_Berlin");
    // After six letters the text is exactly {date}. The row has to stay an own name with its field
    // then, or the letters of _Berlin would have nowhere to go.
    EXPECT_EQ(levels()[1], Level::custom("{date}_Berlin"));

    // Cleared to type a new one, and left like that.
    name(1).clear();
    type(name(1), "  ");
    EXPECT_EQ(levels()[1], Level::custom("{date}_Berlin"));
    EXPECT_EQ(name(1).text(), "  ");
    // Blanks are no name, so the templates keep the last good one. The field shows the blanks only
    // while it has the focus.
    name(1).clearFocus();
    EXPECT_EQ(name(1).text(), "{date}_Berlin");
    pick(row(1), {Kind::date});
    pick(row(1), Level::custom({}));
    EXPECT_EQ(levels()[1], Level::custom("Footage"));

    // A plain name is remembered while the row is something else: Material comes back below,
    // whereas {date}_Berlin gave way to Footage above.
    type(name(1), "Material");
    pick(row(1), {Kind::date});
    EXPECT_EQ(levels()[1], Level{Kind::date});
    pick(row(1), Level::custom({}));
    EXPECT_EQ(levels()[1], Level::custom("Material"));
}

TEST_F(FoldersSectionTests, NamesMoveWithTheirLevels) {
    choose({Level::custom("One"), Level::custom("Two")});
    // Extra folders are no levels. The last check is that moving, removing and adding levels
    // leaves them alone.
    state.project.templates.extra = {"Export"};
    const QString up = ui("Nach oben", "Move up"), remove = ui("Entfernen", "Remove");
    EXPECT_FALSE(button(row(0), up)->isEnabled());
    type(name(1), "Second");
    // click() does not take the focus from the name field, so the levels swap while it is still
    // being edited. Both fields have to show the name of their new level all the same.
    button(row(1), up)->click();
    EXPECT_EQ(levels(), QList<Level>({Level::custom("Second"), Level::custom("One")}));
    EXPECT_EQ(name(0).text(), "Second");
    EXPECT_EQ(name(1).text(), "One");

    type(name(1), "First");
    button(row(0), remove)->click();
    EXPECT_EQ(levels(), QList<Level>({Level::custom("First")}));
    EXPECT_EQ(name(0).text(), "First");
    // The last level cannot be removed, so one is left to build on.
    EXPECT_FALSE(button(row(0), remove)->isEnabled());
    button(section, ui("Ordnerebene hinzufügen", "Add folder level"))->click();
    EXPECT_EQ(levels()[1], Level::custom(ui("Neuer Ordner", "New folder")));
    EXPECT_EQ(state.project.templates.extra, QList<QString>({"Export"}));
}

TEST_F(FoldersSectionTests, TakesExtraFoldersAsTheyAreTyped) {
    const QString title = ui("Zusatzordner, die immer angelegt werden (mit ; getrennt)",
                             "Extra folders always created (separated by ;)");
    const auto fields = section.findChildren<QLineEdit*>();
    const auto field = std::ranges::find(fields, title, &QLineEdit::accessibleName);
    ASSERT_NE(field, fields.end());
    type(**field, " Export ; ; Musik;");
    EXPECT_EQ(state.project.templates.extra, QList<QString>({"Export", "Musik"}));
    // Blanks and empty parts are left out of the project at once but stay in the field. Otherwise
    // the display after each letter would swallow a separator that was just typed.
    EXPECT_EQ((*field)->text(), " Export ; ; Musik;");
    (*field)->clearFocus();
    EXPECT_EQ((*field)->text(), "Export; Musik");
}

TEST_F(FoldersSectionTests, ExpertsEditEachTemplateAsText) {
    button(section, ui("Für Profis: Vorlagen als Text", "For experts: templates as text"))->click();
    TemplateField& video = *section.findChildren<TemplateField*>().first();
    QLineEdit& field = *video.findChild<QLineEdit*>();
    // Kept to show that a template edited as text changes alone, unlike an edit of the levels,
    // which reaches the audio template too.
    const QString audio = state.project.templates.audio;
    type(field, "DT{day}");
    // This text cannot be shown as levels, so the rows are hidden until it can be read as such
    // again.
    EXPECT_FALSE(section.findChild<LevelRow*>()->isVisible());
    // A placeholder is joined with an underscore, except after a slash, where it begins a new
    // folder: DT{day} becomes DT{day}_{date}, but DT{day}/ becomes DT{day}/{roll}.
    button(video, "{date}")->click();
    EXPECT_EQ(state.project.templates.video, "DT{day}_{date}");
    type(field, "DT{day}/");
    button(video, "{roll}")->click();
    EXPECT_EQ(state.project.templates.video, "DT{day}/{roll}");
    EXPECT_EQ(field.text(), "DT{day}/{roll}");
    EXPECT_EQ(levels(), QList<Level>({Level::custom("DT{day}")}));
    EXPECT_EQ(state.project.templates.audio, audio);
}

// The levels above the field disappear with the first letter.
TEST_F(FoldersSectionTests, TheFieldStaysWhereItIsWhileSomebodyTypes) {
    ProjectEditor editor;
    editor.resize(560, 700);
    const auto display = [&] {
        editor.display(state);
        QApplication::processEvents();
    };
    // Only stores the change. The test calls display() itself, once all letters are in.
    QObject::connect(&editor, &ProjectEditor::edited,
                     [this](const ProjectEdit& change) { change(state.project); });
    editor.show();
    display();
    button(editor, ui("Für Profis: Vorlagen als Text", "For experts: templates as text"))->click();
    QApplication::processEvents();
    QLineEdit& field = *editor.findChild<TemplateField*>()->findChild<QLineEdit*>();
    editor.findChild<QScrollArea*>()->ensureWidgetVisible(&field);
    // Measured against the editor and not the scrolled content, so it stays the same only if the
    // scroll position makes up for the height of the rows that vanish.
    const int place = field.mapTo(&editor, QPoint()).y();
    type(field, "{project}");
    display();
    EXPECT_FALSE(editor.findChild<LevelRow*>()->isVisible());
    EXPECT_EQ(field.mapTo(&editor, QPoint()).y(), place);
}
