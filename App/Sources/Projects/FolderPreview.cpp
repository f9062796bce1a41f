#include "Projects/FolderPreview.h"

#include "Design/Fmt.h"
#include "Projects/EditorSection.h"
#include "Projects/FolderTemplate.h"

TemplateValues exampleValues(const Project& project) {
    TemplateValues values = TemplateValues::example();
    values.project = project.name;
    values.production =
        project.production.isEmpty() ? ui(u"Produktion"_s, u"Production"_s) : project.production;
    values.dit = project.dit;
    if (project.cameras.isEmpty()) return values;
    const CameraEntry& camera = project.cameras.first();
    values.cam = camera.letter;
    values.camname = camera.name;
    if (!camera.model.isEmpty()) values.model = camera.model;
    values.roll = camera.letter + u"001"_s;
    return values;
}

QString example(const FolderStructure::Level& level, const TemplateValues& values) {
    return FolderTemplate::render(level.token(), values).value(0);
}

QString previewDrive(const ProjectEditorState& state) {
    if (!state.project.destinations.isEmpty()) return state.project.destinations.first().name;
    if (!state.candidates.isEmpty()) return state.candidates.first().name;
    return ui(u"Zielplatte"_s, u"Destination"_s);
}

QList<PreviewRow> previewRows(const ProjectEditorState& state) {
    const Project& project = state.project;
    const FolderTemplates& templates = project.templates;
    const TemplateValues video = exampleValues(project);
    // Such cards come from none of the project's cameras.
    const auto of = [&](const QString& type, const QString& roll) {
        TemplateValues values = video;
        values.cam.clear();
        values.type = values.camname = values.model = type;
        values.roll = roll;
        return values;
    };
    TemplateValues reports = video;
    reports.roll.clear();

    QList<PreviewRow> rows;
    const auto add = [&](const QString& title, const QStringList& path) {
        if (!path.isEmpty()) rows.append({int(rows.size()), title, previewDrive(state), path});
    };
    add(ui(u"Videokarte"_s, u"Video card"_s), FolderTemplate::render(templates.video, video));
    add(ui(u"Tonkarte"_s, u"Sound card"_s), FolderTemplate::render(templates.audio, of(u"Ton"_s, u"T001"_s)));
    add(ui(u"Fotokarte"_s, u"Photo card"_s),
        FolderTemplate::render(templates.photo, of(u"Foto"_s, u"F001"_s)));
    add(ui(u"Berichte"_s, u"Reports"_s),
        FolderTemplate::renderReports(templates.reports, reports, project.settings.language));
    return rows;
}
