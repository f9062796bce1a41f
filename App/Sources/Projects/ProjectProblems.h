#pragma once

#include "Projects/Project.h"

// Why a project can't be saved as it is, in the interface language.
QStringList projectProblems(const Project& project);
