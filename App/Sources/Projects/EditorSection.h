#pragma once

#include "Components/FormSection.h"
#include "Projects/ProjectDraft.h"
#include "Volumes/VolumeInfo.h"

// What the sections of the project editor show.
struct ProjectEditorState {
    Project project;               // with the edits that are not saved
    QList<VolumeInfo> volumes;     // that are mounted
    QList<VolumeInfo> candidates;  // those of them that can become drives of the project
    bool autoDestinations = true;  // drives are chosen without the user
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
    explicit EditorSection(const QString& title);

    virtual void display(const ProjectEditorState& state) = 0;

signals:
    void edited(const ProjectEdit& change);

protected:
    // A row of the form. All labels stand in one column, and controls take the rest of the width.
    QWidget* addField(const QString& label, QWidget* control);
    void addWidget(QWidget* row);  // as wide as the section: lists, notes that belong to all of it
    void addNote(QWidget* note);   // below the control that it explains

private:
    QVBoxLayout* rows;
};
