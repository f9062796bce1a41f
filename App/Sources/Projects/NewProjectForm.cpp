/*
 * Fills a new project: a template replaces all but its id, creation time, name and destinations,
 * then the form's production and DIT override either source.
 */
#include "Projects/NewProjectForm.h"

void NewProjectForm::fill(Project& project) const {
    if (projectTemplate) {
        Project filled = projectTemplate->project;
        filled.id = project.id;
        filled.createdAt = project.createdAt;
        filled.name = project.name;
        filled.destinations = project.destinations;  // chosen meanwhile
        project = filled;
    }
    project.production = production;
    project.dit = dit;
}
