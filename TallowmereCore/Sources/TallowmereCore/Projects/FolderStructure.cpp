#include "Projects/FolderStructure.h"

namespace {

using Level = FolderStructure::Level;
using Kind = Level::Kind;

const QString roll = QStringLiteral("{roll}");

struct Named {
    Kind kind;
    QString token;
    LText label;
};

const QList<Named>& namedLevels() {
    static const QList<Named> levels{
        {Kind::project,
         QStringLiteral("{project}"),
         {QStringLiteral("Projektname"), QStringLiteral("Project name")}},
        {Kind::production,
         QStringLiteral("{production}"),
         {QStringLiteral("Produktion"), QStringLiteral("Production")}},
        {Kind::location,
         QStringLiteral("{location}"),
         {QStringLiteral("Ort (z. B. München)"), QStringLiteral("Location (e.g. Munich)")}},
        {Kind::shootDay,
         QStringLiteral("DT{day}_{date}"),
         {QStringLiteral("Drehtag mit Datum"), QStringLiteral("Shoot day with date")}},
        {Kind::date, QStringLiteral("{date}"), {QStringLiteral("Datum"), QStringLiteral("Date")}},
        {Kind::camera,
         QStringLiteral("{camname}_{model}"),
         {QStringLiteral("Kamera mit Modell"), QStringLiteral("Camera with model")}},
        {Kind::cameraName,
         QStringLiteral("{camname}"),
         {QStringLiteral("Kamera"), QStringLiteral("Camera")}}};
    return levels;
}

}  // namespace

QString Level::token() const {
    return isCustom() ? name : namedLevels().at(int(kind)).token;
}

LText Level::label() const {
    return isCustom() ? LText{QStringLiteral("Eigener Name"), QStringLiteral("Own name")}
                      : namedLevels().at(int(kind)).label;
}

Level Level::parse(const QString& token) {
    for (const Named& level : namedLevels())
        if (level.token == token) return {level.kind};
    return custom(token);
}

const QList<Level>& Level::choices() {
    static const QList<Level> choices = [] {
        QList<Level> choices;
        for (const Named& level : namedLevels()) choices.append({level.kind});
        choices.append(custom(QStringLiteral("Footage")));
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
               {project, Level::custom(QStringLiteral("DT{day}_{date}_{location}")), camera})};
    return presets;
}

std::optional<FolderStructure> FolderStructure::fromVideo(const QString& video) {
    QStringList tokens = video.split(u'/', Qt::SkipEmptyParts);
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
    return (replacingCamera(QStringLiteral("Ton")) << roll).join(u'/');
}

QString FolderStructure::photo() const {
    return (replacingCamera(QStringLiteral("Foto")) << roll).join(u'/');
}

// Beside the camera folders: in the first day folder, or at the top when the cameras come first.
QString FolderStructure::reports() const {
    QStringList tokens;
    for (const Level& level : levels) {
        if (level.isCamera()) break;
        tokens.append(level.token());
        if (level.kind == Kind::shootDay || level.kind == Kind::date) break;
    }
    return (tokens << FolderTemplates::reportFolderName(ReportLanguage::de)).join(u'/');
}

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
