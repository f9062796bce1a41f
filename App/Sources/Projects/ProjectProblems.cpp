#include "Projects/ProjectProblems.h"

#include "Design/Fmt.h"
#include "Projects/FolderTemplate.h"
#include "Support/Text.h"

QStringList projectProblems(const Project& project) {
    struct Checked {
        QString label;
        QString folders;
        bool needsRoll = true;
    };
    const FolderTemplates& templates = project.templates;
    const Checked all[] = {{u"Video"_s, templates.video},
                           {ui(u"Ton"_s, u"Sound"_s), templates.audio},
                           {ui(u"Foto"_s, u"Photo"_s), templates.photo},
                           {ui(u"Berichte"_s, u"Reports"_s), templates.reports, false}};
    QStringList problems;
    for (const Checked& one : all)
        for (const auto& error : FolderTemplate::validate(one.folders, one.needsRoll))
            problems += one.label + u": "_s + error.text().current();
    if (Text::trimmed(project.name).isEmpty())
        problems += ui(u"Projektname fehlt"_s, u"Project name missing"_s);
    return problems;
}
