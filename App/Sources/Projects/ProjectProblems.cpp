/*
 * Collects what is wrong with the folder templates and the name of a project, as texts to show.
 * The templates, their names and whether they need a roll come from one table.
 */
#include "Projects/ProjectProblems.h"

#include "Design/Fmt.h"
#include "Projects/FolderTemplate.h"
#include "Support/Text.h"

// Built at each call, so the names follow the interface language. Only the reports do without a
// roll.
QList<NamedTemplate> namedTemplates() {
    return {{u"Video"_s, &FolderTemplates::video},
            {ui(u"Ton"_s, u"Sound"_s), &FolderTemplates::audio},
            {ui(u"Foto"_s, u"Photo"_s), &FolderTemplates::photo},
            {ui(u"Berichte"_s, u"Reports"_s), &FolderTemplates::reports, false}};
}

QStringList projectProblems(const Project& project) {
    QStringList problems;
    for (const NamedTemplate& one : namedTemplates())
        for (const auto& error : FolderTemplate::validate(project.templates.*one.folders, one.needsRoll))
            problems += one.name + u": "_s + error.text().current();
    // A name made of spaces counts as missing too.
    if (Text::trimmed(project.name).isEmpty())
        problems += ui(u"Projektname fehlt"_s, u"Project name missing"_s);
    return problems;
}
