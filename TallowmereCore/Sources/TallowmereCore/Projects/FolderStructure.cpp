/*
 * Converts between the editor's list of folder levels and the template texts that a project
 * stores. fromVideo() splits a video template into levels, and video() joins them again with the
 * card's folder at the end. The audio, photo and report templates are derived from the same
 * levels, and applyTo() writes all four at once. One table of named levels supplies the tokens,
 * the labels and the menu choices; text that it does not know is kept as a custom level.
 */
#include "Projects/FolderStructure.h"

namespace {

using Level = FolderStructure::Level;
using Kind = Level::Kind;

const QString roll = u"{roll}"_s;

struct Named {
    Kind kind;
    QString token;
    LText label;
};

// The rows must stand in the order of Level::Kind, because token() and label() use the kind as an
// index. The custom kind has no row, so it must stay last in the enumeration and be handled before
// the lookup.
const QList<Named>& namedLevels() {
    static const QList<Named> levels{
        {Kind::project, u"{project}"_s, {u"Projektname"_s, u"Project name"_s}},
        {Kind::production, u"{production}"_s, {u"Produktion"_s, u"Production"_s}},
        {Kind::location, u"{location}"_s, {u"Ort (z. B. München)"_s, u"Location (e.g. Munich)"_s}},
        {Kind::shootDay, u"DT{day}_{date}"_s, {u"Drehtag mit Datum"_s, u"Shoot day with date"_s}},
        {Kind::date, u"{date}"_s, {u"Datum"_s, u"Date"_s}},
        {Kind::camera, u"{camname}_{model}"_s, {u"Kamera mit Modell"_s, u"Camera with model"_s}},
        {Kind::cameraName, u"{camname}"_s, {u"Kamera"_s, u"Camera"_s}}};
    return levels;
}

}  // namespace

QString Level::token() const {
    return isCustom() ? name : namedLevels().at(int(kind)).token;
}

LText Level::label() const {
    return isCustom() ? LText{u"Eigener Name"_s, u"Own name"_s} : namedLevels().at(int(kind)).label;
}

Level Level::parse(const QString& token) {
    // Only an exact match counts: "{date}" becomes a date level, while "{date:yyyyMMdd}" stays a
    // custom level with its text unchanged, so video() gives it back as it was.
    for (const Named& level : namedLevels())
        if (level.token == token) return {level.kind};
    return custom(token);
}

const QList<Level>& Level::choices() {
    static const QList<Level> choices = [] {
        QList<Level> choices;
        for (const Named& level : namedLevels()) choices.append({level.kind});
        choices.append(custom(u"Footage"_s));
        return choices;
    }();
    return choices;
}

const QList<FolderStructure::Preset>& FolderStructure::presets() {
    const auto preset = [](const char* de, const char* en, const QList<Level>& levels) {
        return Preset{{QString::fromUtf8(de), QString::fromUtf8(en)}, levels};
    };
    const Level project{Kind::project}, location{Kind::location}, day{Kind::shootDay}, date{Kind::date},
        camera{Kind::camera};
    static const QList<Preset> presets{
        preset("Projekt › Drehtag › Kamera › Karte", "Project › Shoot day › Camera › Card",
               {project, day, camera}),
        preset("Projekt › Drehtag › Karte", "Project › Shoot day › Card", {project, day}),
        preset("Projekt › Kamera › Drehtag › Karte", "Project › Camera › Shoot day › Card",
               {project, camera, day}),
        preset("Drehtag › Kamera › Karte", "Shoot day › Camera › Card", {day, camera}),
        preset("Ort › Datum › Projekt › Kamera › Karte", "Location › Date › Project › Camera › Card",
               {location, date, project, camera}),
        preset("Projekt › Ort › Drehtag › Kamera › Karte", "Project › Location › Shoot day › Camera › Card",
               {project, location, day, camera}),
        preset("Projekt › Drehtag_Ort › Kamera › Karte", "Project › Shoot day_Location › Camera › Card",
               {project, Level::custom(u"DT{day}_{date}_{location}"_s), camera})};
    return presets;
}

std::optional<FolderStructure> FolderStructure::fromVideo(const QString& video) {
    QStringList tokens = video.split(u'/', Qt::SkipEmptyParts);
    // The check for an empty list must come first, since takeLast() needs an element. It also
    // removes the card's folder, which video() adds again.
    if (tokens.isEmpty() || tokens.takeLast() != roll) return std::nullopt;
    FolderStructure structure;
    for (const QString& token : tokens) structure.levels.append(Level::parse(token));
    return structure;
}

QString FolderStructure::video() const {
    QStringList tokens;
    for (const Level& level : levels) tokens.append(level.token());
    return (tokens << roll).join(u'/');
}

QString FolderStructure::audio() const {
    return (replacingCamera(u"Ton"_s) << roll).join(u'/');
}

QString FolderStructure::photo() const {
    return (replacingCamera(u"Foto"_s) << roll).join(u'/');
}

// Beside the camera folders: in the first day folder, or at the top when the cameras come first.
QString FolderStructure::reports() const {
    QStringList tokens;
    for (const Level& level : levels) {
        // With project, shoot day and camera this gives
        // "{project}/DT{day}_{date}/Z_Kopierbericht"; with project, camera and shoot day it stops
        // earlier, at "{project}/Z_Kopierbericht".
        if (level.isCamera()) break;
        tokens.append(level.token());
        if (level.kind == Kind::shootDay || level.kind == Kind::date) break;
    }
    // The template always stores the German name; FolderTemplate::renderReports() exchanges it for
    // the one in the wanted language.
    return (tokens << FolderTemplates::reportFolderName(ReportLanguage::de)).join(u'/');
}

// Puts one fixed folder where the first camera level stands and drops further camera levels.
// Project, shoot day and camera with "Ton" become "{project}", "DT{day}_{date}" and "Ton". Without
// a camera level the text goes to the end, so sound and photos still get a folder of their own.
QList<QString> FolderStructure::replacingCamera(const QString& text) const {
    QList<QString> tokens;
    bool replaced = false;
    for (const Level& level : levels) {
        if (!level.isCamera())
            tokens.append(level.token());
        else if (!std::exchange(replaced, true))
            tokens.append(text);
    }
    if (!replaced) tokens.append(text);
    return tokens;
}

void FolderStructure::applyTo(FolderTemplates& templates) const {
    templates.video = video();
    templates.audio = audio();
    templates.photo = photo();
    templates.reports = reports();
}
