#pragma once

#include "Workflow/ProjectTemplate.h"

// What the user enters for a new project.
struct NewProjectForm {
    QString name;
    QString production;
    QString dit;
    std::optional<QUuid> basedOn;  // the project whose settings are taken over
    std::optional<ProjectTemplate> projectTemplate;

    // Gives the project that was just made the content that the form asks for.
    void fill(Project& project) const;
};
