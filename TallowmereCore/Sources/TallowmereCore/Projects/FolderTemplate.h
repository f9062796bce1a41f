#pragma once

#include "Projects/Project.h"
#include "Projects/TemplateValues.h"
#include "Support/LText.h"

// Folder templates such as "{project}/DT{day}_{date}/{roll}": folder levels of literal text and placeholders.
// A date takes a Unicode date pattern: "{date:yyyyMMdd}". Every operation is a pure function.
namespace FolderTemplate {

struct ValidationError {
    enum class Kind { unknownPlaceholder, rollNotInLastFolder, parentTraversal, empty, absolute };
    Kind kind;
    QString name = {};  // of the unknown placeholder

    LText text() const;
    bool operator==(const ValidationError&) const = default;
};

const QList<QString>& placeholders();

// The folder names, top level first. Levels without any text disappear.
QList<QString> render(const QString& folderTemplate, const TemplateValues& values);
QString path(const QString& folderTemplate, const TemplateValues& values);  // joined with "/"
// The reports' own folder is named in the language of the reports.
QList<QString> renderReports(const QString& folderTemplate, const TemplateValues& values,
                             ReportLanguage language);

// One name that every supported file system takes as a folder or file name. May be empty.
QString sanitize(const QString& name);

// The folder below `base`. Throws TMError::message for a name that would lead elsewhere. Touches no disk.
QString resolve(const QString& base, const QList<QString>& components);

// Every problem of a template.
QList<ValidationError> validate(const QString& folderTemplate, bool requireRoll);

// What a project's templates produce on a sample day.
QString preview(const FolderTemplates& templates, const QString& project);

// Paths drawn as an indented tree, one folder a line.
QString tree(const QList<QString>& paths);

}  // namespace FolderTemplate
