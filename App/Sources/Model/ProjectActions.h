#pragma once

#include "Automation/AutomationController.h"

// What the user does with projects. Cards that wait are planned again where that matters.
class ProjectActions : public Observable {
public:
    explicit ProjectActions(AutomationController& controller);

    std::optional<Project> active() const;
    QList<Project> all() const;  // without the archived ones

    void setActive(const QUuid& project);
    void setLocation(const QString& location, const QString& day);
    Project newProject(const QString& name, const std::optional<QUuid>& basedOn = std::nullopt);

    // Prepares the cards anew that wait, and those that could not be prepared: they follow what has changed
    // in the active project, or in the drives that may be used.
    void planAgain();

    // Whoever changes the project store in another way says so here.
    void noteChange() { emit changed(); }

private:
    AutomationController& controller;
};
