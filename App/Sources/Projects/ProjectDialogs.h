#pragma once

#include "Model/AppModel.h"

// What the list of projects asks before it does it.
namespace ProjectDialogs {

// Writes the project to a file that the user chooses.
void exportFile(AppModel& model, const Project& project, QWidget* window);

void remove(AppModel& model, const Project& project, QWidget* window);

}  // namespace ProjectDialogs
