#pragma once

#include "Projects/EditorSection.h"
#include "Projects/ProjectList.h"

class ProjectEditor;

struct ProjectsContent {
    QList<ProjectListEntry> projects;
    std::optional<ProjectEditorState> open;  // in the editor
};

// The list of projects, and beside it the editor of one of them. What the user does leaves it as a signal.
class ProjectsPage : public QWidget {
    Q_OBJECT
public:
    ProjectsPage();
    void display(const ProjectsContent& content);

signals:
    void selected(const QUuid& project);
    void commanded(ProjectCommand command, const QUuid& project);
    void newProjectRequested();
    void edited(const ProjectEdit& change);
    void saveRequested();
    void discardRequested();
    void templateRequested();
    void activationRequested();

protected:
    void startAnew();  // the editor

private:
    QWidget* makeList();
    QWidget* makeEmpty();
    void makeEditor();

    ProjectList* list;
    QWidget* pane;
    QWidget* empty;
    ProjectEditor* editor = nullptr;
    QUuid open;  // whose editor this is
};
