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
    const TemplateValues video = exampleValues(state.project);
    TemplateValues sound = video, photo = video, reports = video;
    sound.roll = u"T001"_s;
    sound.type = u"Ton"_s;
    photo.roll = u"F001"_s;
    photo.type = u"Foto"_s;
    reports.roll.clear();

    QList<PreviewRow> rows;
    const auto add = [&](const QString& title, const QString& folders, const TemplateValues& values) {
        const QStringList path = FolderTemplate::render(folders, values);
        if (!path.isEmpty()) rows.append({int(rows.size()), title, previewDrive(state), path});
    };
    const FolderTemplates& templates = state.project.templates;
    add(ui(u"Videokarte"_s, u"Video card"_s), templates.video, video);
    add(ui(u"Tonkarte"_s, u"Sound card"_s), templates.audio, sound);
    add(ui(u"Fotokarte"_s, u"Photo card"_s), templates.photo, photo);
    add(ui(u"Berichte"_s, u"Reports"_s), templates.reports, reports);
    return rows;
}
