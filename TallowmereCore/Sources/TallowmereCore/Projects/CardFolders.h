#pragma once

#include "Projects/Project.h"
#include "Projects/TemplateValues.h"

// Where a card lands below every drive: each path as a list of folders, outermost first. The project's editor
// shows the same ones that cards get.
struct CardFolders {
    QList<QString> files;
    QList<QString> reports;
    QList<QList<QString>> extra;  // created along with them

    CardFolders(const Project& project, CardKind kind, const TemplateValues& values);
};
