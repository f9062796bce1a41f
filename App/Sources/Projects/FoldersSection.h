/*
 * An editor section that lists a project's folder levels as LevelRow rows, with a preview made of
 * FinderPathBar rows. Changes to the levels are passed around as functions that act on the whole
 * list, and display() takes in the editor's state.
 */
#pragma once

#include "Design/ListBox.h"
#include "Projects/EditorSection.h"
#include "Projects/FinderPathBar.h"
#include "Projects/LevelRow.h"

class TemplateField;

// Where the files of every card land on the drives.
class FoldersSection : public EditorSection {
    Q_OBJECT
public:
    FoldersSection();
    void display(const ProjectEditorState& state) override;
    void startAnew() override { showExpert(false); }

private:
    using Levels = QList<FolderStructure::Level>;

    QWidget* makeLevels();
    QWidget* makeCardRow();
    LevelRow* makeLevel(int index);
    QWidget* makePreview();
    void addExpert();
    void addTemplate(const QString& title, QString FolderTemplates::*folders, bool requireRoll);

    void openLayouts();
    void editLevels(const std::function<void(Levels&)>& change);
    void finishTyping();
    void showExpert(bool isOpen);

    Button* layouts;
    QWidget* levelEditor;
    ListBox<LevelRow, LevelContent>* levels;
    Label* cardNumber;
    Label* editedByHand;
    TextField* extra;
    ListBox<FinderPathBar, PreviewRow>* preview;
    Button* expertTitle;
    QWidget* expert;
    // The member pointer tells which string of FolderTemplates a field stands for, so one field
    // type serves several strings.
    QList<std::pair<TemplateField*, QString FolderTemplates::*>> templates;
};
