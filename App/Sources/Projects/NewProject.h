#pragma once

#include <QUuid>
#include <QWidget>
#include <functional>

class AppModel;

// Lets the user create a project, which becomes the active one.
void askForNewProject(AppModel& model, QWidget* window,
                      const std::function<void(const QUuid& project)>& created = {});
