#pragma once

#include "Projects/Project.h"

// Carries what somebody changed in a copy of a project into the project as it is stored now, inside
// ProjectStore::mutate(). Everything that others stored meanwhile stays: day numbers, learned cameras, drives
// that had errors. Where both changed the same field, the edit counts.
void carryEdits(const Project& before, const Project& edited, Project& stored);
