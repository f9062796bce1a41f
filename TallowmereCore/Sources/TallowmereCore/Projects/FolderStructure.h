#pragma once

#include "Projects/Project.h"
#include "Support/LText.h"

// A project's folders as the editor shows them: a list of levels above the card's own folder. All templates
// of a project come from this one list.
struct FolderStructure {
    struct Level {
        enum class Kind { project, production, location, shootDay, date, camera, cameraName, custom };
        Kind kind = Kind::project;
        QString name = {};  // custom only: the level's own template text

        QString token() const;  // what stands for the level in a template
        LText label() const;
        bool isCamera() const { return kind == Kind::camera || kind == Kind::cameraName; }
        bool isCustom() const { return kind == Kind::custom; }

        static Level custom(const QString& name) { return {Kind::custom, name}; }
        static Level parse(const QString& token);
        static const QList<Level>& choices();

        bool operator==(const Level&) const = default;
    };

    struct Preset {
        LText name;
        QList<Level> levels;
    };

    QList<Level> levels;

    // The levels of a video template; none unless its last level is exactly "{roll}".
    static std::optional<FolderStructure> fromVideo(const QString& video);
    static const QList<Preset>& presets();

    QString video() const;
    QString audio() const;
    QString photo() const;
    QString reports() const;
    QList<QString> replacingCamera(const QString& text) const;
    void applyTo(FolderTemplates& templates) const;  // leaves the extra folders alone

    bool operator==(const FolderStructure&) const = default;
};
