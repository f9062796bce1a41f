#pragma once

#include "Projects/DayPlan.h"
#include "Projects/Project.h"

// The whole content of projects.json.
struct ProjectsFile {
    qint64 version = 1;
    QList<Project> projects;  // archived ones included, in the order in which they were added
    std::optional<QUuid> activeProjectID;
    QList<Project> templates;
    QMap<QString, DayPlan> dayPlans;  // by the project's id, "/" and the day

    JSON_FIELDS(ProjectsFile, version, projects, activeProjectID, templates, dayPlans)
    bool operator==(const ProjectsFile&) const = default;
};
