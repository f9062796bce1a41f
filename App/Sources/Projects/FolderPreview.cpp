/*
 * Computes the paths that the editor shows as a preview. exampleValues() makes placeholder values
 * for a video card from the project, previewRows() adapts them for other kinds of card and lets
 * CardFolders turn them into folders. Nothing here keeps state, so each call reflects the state
 * passed in.
 */
#include "Projects/FolderPreview.h"

#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "Projects/CardFolders.h"
#include "Projects/EditorSection.h"
#include "Projects/FolderTemplate.h"

// Later steps overwrite earlier ones: general example values, then the project's, then those of
// its first camera. Without cameras the example's camera values stay. A camera with the letter B
// gives the roll B001.
TemplateValues exampleValues(const Project& project) {
    TemplateValues values = TemplateValues::example();
    values.takeFrom(project, ShootDay::dayString(*values.date));
    if (project.cameras.isEmpty()) return values;
    const CameraEntry& camera = project.cameras.first();
    values.cam = camera.letter;
    values.camname = camera.name.isEmpty() ? CameraEntry::defaultName(camera.letter) : camera.name;
    if (!camera.model.isEmpty()) values.model = camera.model;
    values.roll = camera.letter + u"001"_s;
    return values;
}

// value(0) yields an empty string if the level renders to no folder at all.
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
    const TemplateValues video = exampleValues(project);
    const auto folders = [&](CardKind kind) {
        TemplateValues values = video;
        if (kind != CardKind::video) {  // such cards come from none of the project's cameras
            values.cam.clear();
            // The German label is used whatever the language of the interface.
            values.type = values.camname = values.model = label(kind).de;
            values.roll = rollPrefix(kind) + u"001"_s;
        }
        return CardFolders(project, kind, values);
    };

    QList<PreviewRow> rows;
    // An empty path adds no row, and the ids still run without gaps because they come from the
    // number of rows so far.
    const auto add = [&](const QString& title, const QStringList& path) {
        if (!path.isEmpty()) rows.append({int(rows.size()), title, previewDrive(state), path});
    };
    const CardFolders videoCard = folders(CardKind::video);
    add(ui(u"Videokarte"_s, u"Video card"_s), videoCard.files);
    add(ui(u"Tonkarte"_s, u"Sound card"_s), folders(CardKind::audio).files);
    add(ui(u"Fotokarte"_s, u"Photo card"_s), folders(CardKind::photo).files);
    add(ui(u"Berichte"_s, u"Reports"_s), videoCard.reports);
    return rows;
}
