#pragma once

#include "Projects/Project.h"

// A folder template as the editor names it.
struct NamedTemplate {
    QString name;
    QString FolderTemplates::*folders;
    bool needsRoll = true;
};
QList<NamedTemplate> namedTemplates();

// Why a project can't be saved as it is, in the interface language.
QStringList projectProblems(const Project& project);
