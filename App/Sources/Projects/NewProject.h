#pragma once

#include <QWidget>

class AppModel;

// Lets the user create a project, which becomes the active one.
void askForNewProject(AppModel& model, QWidget* window);
