/*
 * Turns a project's templates and a card's values into the folder paths for its files, its reports
 * and its extra folders.
 */
#include "Projects/CardFolders.h"

#include "Projects/FolderTemplate.h"

CardFolders::CardFolders(const Project& project, CardKind kind, const TemplateValues& values)
    : files(FolderTemplate::render(project.templates.templateFor(kind), values)),
      reports(FolderTemplate::renderReports(project.templates.reports, values, project.settings.language)) {
    // Each card has a folder of its own, whatever the template says.
    const QString roll = FolderTemplate::sanitize(values.roll);
    // For roll A001 a last folder "Day1_A001" is enough, while "Day1" gets a folder "A001" below
    // it. An empty path has no last folder, so that is tested first.
    if (files.isEmpty() || !files.last().contains(roll)) files << roll;
    for (const QString& folder : project.templates.extra)
        if (const QList<QString> path = FolderTemplate::render(folder, values); !path.isEmpty())
            extra << path;
}
