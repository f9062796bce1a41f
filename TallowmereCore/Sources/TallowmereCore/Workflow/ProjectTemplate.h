#pragma once

#include "Projects/Project.h"

// The set-up of a project under a name, without what belongs to one production: its drives, days, places and
// people.
struct ProjectTemplate {
    QUuid id = QUuid::createUuid();
    QString name;
    Date createdAt = currentDate();
    Project project;

    ProjectTemplate() = default;
    ProjectTemplate(const QString& name, const Project& from);

    // Without a data wrangler's name the template's stays.
    Project makeProject(const QString& name, const QString& production,
                        const std::optional<QString>& dit = std::nullopt) const;

    JSON_FIELDS(ProjectTemplate, id, name, createdAt, project)
    bool operator==(const ProjectTemplate&) const = default;
};
