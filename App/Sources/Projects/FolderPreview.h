#pragma once

#include "Projects/FolderStructure.h"
#include "Projects/TemplateValues.h"

struct ProjectEditorState;

// Where one kind of card lands on a drive, as a file manager shows it.
struct PreviewRow {
    int id = 0;  // for lists
    QString title;
    QString drive;
    QStringList path;  // the folders below the drive, outermost first
};

// The project's folders on an example day.
QList<PreviewRow> previewRows(const ProjectEditorState& state);
QString previewDrive(const ProjectEditorState& state);

TemplateValues exampleValues(const Project& project);
QString example(const FolderStructure::Level& level, const TemplateValues& values);
