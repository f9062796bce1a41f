#pragma once

#include "Model/AppModel.h"
#include "Projects/ProjectsPage.h"

class Redraw;

// The projects page, joined to the application.
class LiveProjectsPage : public ProjectsPage {
    Q_OBJECT
public:
    explicit LiveProjectsPage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void draw();
    void showProjects();
    ProjectsContent content() const;
    void obey(ProjectCommand command, const QUuid& project);
    void save();
    void saveAsTemplate();

    AppModel& model;
    Redraw* redraw;
    bool isLeft = false;   // for another page
    QStringList drives;    // of the open project, as they are stored
    Notice templateSaved;  // or why it was not
};
