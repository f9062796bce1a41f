/*
 * Makes a template by copying a project and emptying what belongs to one production, and makes a
 * project by copying the template and filling in its name, production and date.
 */
#include "Workflow/ProjectTemplate.h"

ProjectTemplate::ProjectTemplate(const QString& name, const Project& from) : name(name), project(from) {
    project.id = QUuid::createUuid();
    project.name = name;
    project.production.clear();
    project.reportRecipients.reset();
    project.firstShootDay.reset();
    project.archived = false;
    project.destinations.clear();
    project.formerDestinations.reset();
    project.dayNumbers.clear();
    project.dayOverrides.clear();
    project.lockTestedModels.clear();
    project.location.reset();
    project.dayLocations.reset();
}

Project ProjectTemplate::makeProject(const QString& name, const QString& production,
                                     const std::optional<QString>& dit) const {
    Project made = project;
    // Needed for each project made, or two from the same template would share the template's id.
    made.id = QUuid::createUuid();
    made.name = name;
    made.production = production;
    made.createdAt = currentDate();
    made.formerDestinations.reset();  // which older templates have kept
    if (dit) made.dit = *dit;
    return made;
}
