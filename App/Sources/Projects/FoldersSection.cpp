/*
 * Edits the folder templates of a project in two ways: as a list of levels, and as plain text for
 * experts. The levels are not stored here; they are read from the video template with
 * FolderStructure::fromVideo() on each display() and again for each edit, then written back with
 * applyTo(). If the template can't be read as levels, the level editor gives way to a hint, while
 * layouts and text templates still work. Changes leave through edited(), and display() brings the
 * result back to the rows, the preview and the text fields.
 */
#include "Projects/FoldersSection.h"

#include <QMenu>

#include "Components/SectionLabel.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"
#include "Design/TextField.h"
#include "Projects/ProjectProblems.h"
#include "Projects/TemplateField.h"
#include "Support/Text.h"

using Level = FolderStructure::Level;

namespace {

// The size before each append serves as the id, so a row's id is its index in the structure. Each
// level also gets the total number of levels.
QList<LevelContent> levelContents(const FolderStructure& structure, const Project& project) {
    const TemplateValues values = exampleValues(project);
    QList<LevelContent> contents;
    for (const Level& level : structure.levels)
        contents.append({int(contents.size()), level, example(level, values), int(structure.levels.size())});
    return contents;
}

// Splits at semicolons and drops blank parts, so “Ton; ;Foto;” gives “Ton” and “Foto”. A separator
// just typed at the end adds no empty folder.
QList<QString> namesIn(const QString& text) {
    QList<QString> names;
    for (const QString& name : text.split(u';'))
        if (const QString trimmed = Text::trimmed(name); !trimmed.isEmpty()) names.append(trimmed);
    return names;
}

}  // namespace

FoldersSection::FoldersSection()
    : EditorSection(ui(u"Ordnerstruktur auf den Zielplatten"_s, u"Folder structure on the destinations"_s)),
      layouts(new Button(ui(u"Vorlage wählen"_s, u"Choose a layout"_s))),
      editedByHand(new Label(
          ui(u"Die Vorlage wurde von Hand angepasst. Wähle oben eine Vorlage, um sie wieder hier zu bearbeiten."_s,
             u"The template was edited by hand. Choose a layout above to edit it here again."_s),
          DS::caption, DS::warn, Label::Fit::wrapped)),
      extra(new TextField) {
    addWidget(new Label(
        ui(u"So legt Vasterline die Ordner an. Jede Karte bekommt am Ende einen eigenen Ordner (A001, A002 …). Ton- und Fotokarten liegen statt im Kameraordner in „Ton“ und „Foto“."_s,
           u"This is how Vasterline creates the folders. Every card gets its own folder at the end (A001, A002 …). Sound and photo cards go to “Ton” and “Foto” instead of the camera folder."_s),
        DS::caption, DS::textSecondary, Label::Fit::wrapped));
    layouts->setOpensMenu();
    connect(layouts, &QPushButton::clicked, this, &FoldersSection::openLayouts);
    addWidget(layouts);
    addWidget(makeLevels());
    addWidget(editedByHand);
    connect(extra, &QLineEdit::textEdited, this, [this](const QString& text) {
        // The text is split before the edit is sent, so the edit carries the finished list of
        // names.
        emit edited([names = namesIn(text)](Project& project) { project.templates.extra = names; });
    });
    addWideField(ui(u"Zusatzordner, die immer angelegt werden (mit ; getrennt)"_s,
                    u"Extra folders always created (separated by ;)"_s),
                 extra);
    addWidget(makePreview());
    addExpert();
}

// --- the levels --------------------------------------------------------------------------------------------

QWidget* FoldersSection::makeLevels() {
    levelEditor = new QWidget;
    auto* column = columnIn(levelEditor, 6);
    // The level's id is its index, and makeLevel() ties the row's signals to that index for good.
    levels = new ListBox<LevelRow, LevelContent>(
        lines(6), [this](const LevelContent& level) { return makeLevel(level.id); });
    column->addWidget(levels);
    column->addWidget(makeCardRow());
    auto* add =
        new Button(ui(u"Ordnerebene hinzufügen"_s, u"Add folder level"_s), Button::Kind::quiet, Symbol::plus);
    connect(add, &QPushButton::clicked, this, [this] {
        editLevels(
            [](Levels& levels) { levels.append(Level::custom(ui(u"Neuer Ordner"_s, u"New folder"_s))); });
    });
    column->addWidget(add, 0, Qt::AlignLeft);
    return levelEditor;
}

// The signals act on the position and not on the level that stood there when the row was made.
// After a swap the rows stay where they are and show other levels.
LevelRow* FoldersSection::makeLevel(int index) {
    auto* row = new LevelRow;
    // Two quick clicks can come before the rows have followed the first one.
    const auto isThere = [](const Levels& levels, int index) { return index >= 0 && index < levels.size(); };
    connect(row, &LevelRow::changed, this, [=, this](const Level& level) {
        editLevels([=](Levels& levels) {
            if (isThere(levels, index)) levels[index] = level;
        });
    });
    connect(row, &LevelRow::moved, this, [=, this](int by) {
        // The typed text would otherwise stay in its field while the level moves to another row.
        finishTyping();
        editLevels([=](Levels& levels) {
            // Both places must exist: moving the first level up gives 0 - 1 = -1 and changes
            // nothing.
            if (isThere(levels, index) && isThere(levels, index + by)) levels.swapItemsAt(index, index + by);
        });
    });
    connect(row, &LevelRow::removed, this, [=, this] {
        finishTyping();
        editLevels([=](Levels& levels) {
            // The last remaining level can't be removed.
            if (isThere(levels, index) && levels.size() > 1) levels.removeAt(index);
        });
    });
    return row;
}

// The card's own folder, which is always there.
QWidget* FoldersSection::makeCardRow() {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 4, 0, 4);
    row->setSpacing(LevelRow::gap);
    // The widths match those of a level row, so the card stands in the same columns. Its number is
    // filled in by display(), since it depends on how many levels there are.
    cardNumber = new Label(DS::data, DS::textTertiary);
    cardNumber->setFixedWidth(LevelRow::numberWidth);
    cardNumber->setAlignment(Qt::AlignRight);
    row->addWidget(cardNumber);
    row->addWidget(new SymbolView(16, Symbol::card, DS::accent));
    auto* name = new Label(ui(u"Karte"_s, u"Card"_s));
    name->setFixedWidth(LevelRow::nameWidth);
    row->addWidget(name);
    row->addWidget(new Label(u"A001"_s, DS::data, DS::accent));
    row->addStretch();
    row->addWidget(new Label(ui(u"immer zuletzt"_s, u"always last"_s), DS::caption, DS::textTertiary));
    return widget;
}

// A layout is applied straight to the templates and not through editLevels(), which does nothing
// when the video template can't be read as levels. This is the way back from a template edited by
// hand.
void FoldersSection::openLayouts() {
    auto* menu = new QMenu(this);
    for (const FolderStructure::Preset& preset : FolderStructure::presets())
        menu->addAction(ui(preset.name), this, [this, levels = preset.levels] {
            finishTyping();
            emit edited([levels](Project& project) { FolderStructure{levels}.applyTo(project.templates); });
        });
    layouts->popUp(menu);
}

// Reads the levels from the project that the edit is applied to, not from what the rows show, so
// two edits in quick succession build on each other. If the template can't be read as levels, the
// project is left as it is. Afterwards applyTo() writes the changed levels back into the
// templates.
void FoldersSection::editLevels(const std::function<void(Levels&)>& change) {
    emit edited([change](Project& project) {
        auto structure = FolderStructure::fromVideo(project.templates.video);
        if (!structure) return;
        change(structure->levels);
        structure->applyTo(project.templates);
    });
}

// A field that somebody types in keeps its text. The levels move on to other rows, and so must their names.
void FoldersSection::finishTyping() {
    // focusWidget() gives the focused child of this section, or null. The cast also yields null
    // for anything but a line edit, so a focused button keeps its focus.
    if (auto* field = qobject_cast<QLineEdit*>(focusWidget())) field->clearFocus();
}

// --- the rest ----------------------------------------------------------------------------------------------

QWidget* FoldersSection::makePreview() {
    auto* widget = new QWidget;
    auto* column = columnIn(widget, 8);
    column->addWidget(new SectionLabel(
        ui(u"Vorschau, so sieht es im Finder aus"_s, u"Preview, as it looks in the Finder"_s)));
    preview = new ListBox<FinderPathBar, PreviewRow>(lines(8));
    column->addWidget(preview);
    return widget;
}

// Creates the title button and the container before showExpert(false), which uses both. The part
// starts out closed.
void FoldersSection::addExpert() {
    expertTitle = new Button(Button::Kind::quiet);
    // isHidden() tells whether the part itself was closed. isVisible() would also be false while a
    // parent is hidden.
    connect(expertTitle, &QPushButton::clicked, this, [this] { showExpert(expert->isHidden()); });
    addWidget(expertTitle);
    expert = new QWidget;
    columnIn(expert, 14);
    for (const auto& [name, folders, needsRoll] : namedTemplates()) addTemplate(name, folders, needsRoll);
    addWidget(expert);
    showExpert(false);
}

// The pointer to a member says which template the field edits, so one function serves them all.
// The pair is also kept in templates, where display() uses the same pointer to read the text.
void FoldersSection::addTemplate(const QString& title, QString FolderTemplates::*folders, bool requireRoll) {
    auto* field = new TemplateField(title, requireRoll);
    connect(field, &TemplateField::edited, this, [this, folders](const QString& text) {
        emit edited([folders, text](Project& project) { project.templates.*folders = text; });
    });
    expert->layout()->addWidget(field);
    templates.append({field, folders});
}

void FoldersSection::showExpert(bool isOpen) {
    expertTitle->display(ui(u"Für Profis: Vorlagen als Text"_s, u"For experts: templates as text"_s),
                         isOpen ? Symbol::chevron : Symbol::chevronRight);
    expert->setVisible(isOpen);
}

// The extra folders, the preview and the text templates are refreshed in any case; the level rows
// only when the video template can be read as levels. Otherwise they keep their old contents,
// unseen in the hidden editor.
void FoldersSection::display(const ProjectEditorState& state) {
    const FolderTemplates& folders = state.project.templates;
    const auto structure = FolderStructure::fromVideo(folders.video);
    levelEditor->setVisible(structure.has_value());
    editedByHand->setVisible(!structure);
    if (structure) {
        levels->display(levelContents(*structure, state.project));
        // The card comes after all levels, so with three levels it is numbered “4.”.
        cardNumber->display(u"%1."_s.arg(structure->levels.size() + 1));
    }
    // The space after the semicolon is for reading only; namesIn() trims it off when the text is
    // edited.
    extra->display(folders.extra.join(u"; "_s));
    preview->display(previewRows(state));
    for (const auto& [field, text] : std::as_const(templates)) field->display(folders.*text);
}
