#pragma once

#include "Components/NoticeLine.h"
#include "Model/ProjectDraft.h"
#include "Volumes/VolumeInfo.h"

class Button;
class Label;
class QVBoxLayout;

// What the project editor shows.
struct ProjectEditorState {
    Project project;               // with the edits that are not saved
    bool isDirty = false;          // there are some
    bool isActive = false;         // cards go to this project
    QList<VolumeInfo> volumes;     // that are mounted
    QList<VolumeInfo> candidates;  // those of them that can become drives of a project
    bool autoDestinations = true;  // drives are chosen without the user
    QList<QString> excluded;       // UUIDs of drives that the settings forbid
    QList<Notice> notices;         // what was saved elsewhere, and what could not be saved
};

// A section of the editor: it shows the edited project, and tells what the user changes in it.
//
//     emit edited([text](Project& project) { project.name = text; });
//
// Every edit comes back through display(), and so does what others store while somebody types. Text fields
// are TextFields therefore, which keep what is typed; and filling a field never tells of an edit.
class EditorSection : public QWidget {
    Q_OBJECT
public:
    // All labels stand in one column, the controls in another.
    static constexpr int labelWidth = 168, gap = 12, widestControl = 460;

    explicit EditorSection(const QString& title);

    virtual void display(const ProjectEditorState& state) = 0;
    virtual void startAnew() {}  // closes what was opened

signals:
    void edited(const ProjectEdit& change);

protected:
    // A row of the form; returns it, to be hidden.
    QWidget* addField(const QString& label, QWidget* control);
    QWidget* addWideField(const QString& label, QWidget* control);                       // the label above it
    QWidget* addFile(const QString& label, Label* name, const QList<Button*>& buttons);  // that was chosen
    void addWidget(QWidget* row);  // as wide as the section
    void addNote(QWidget* note);   // below the control that it explains

private:
    QVBoxLayout* rows;
};
