#pragma once

#include "Automation/AutomationController.h"
#include "Model/ProjectDraft.h"

// What the user does with projects. Cards that wait are planned again where that matters.
class ProjectActions : public Observable {
public:
    explicit ProjectActions(AutomationController& controller);

    std::optional<Project> active() const;
    QList<Project> all() const;  // without the archived ones

    void setActive(const QUuid& project);
    void setLocation(const QString& location, const QString& day);
    Project newProject(const QString& name, const std::optional<QUuid>& basedOn = std::nullopt);

    // What the user edited in a project, inside ProjectStore::mutate().
    void edit(const QUuid& project, const std::function<void(Project&)>& change);
    // The camera that wrote a card; the project's editor shows the name too.
    void nameCamera(const CardPlan& plan, const QString& name);
    void duplicate(const Project& project);
    void archive(const QUuid& project, bool archived);
    void remove(const QUuid& project);  // only its entry: nothing on the drives

    // Prepares the cards anew that wait, and those that could not be prepared: they follow what has changed
    // in the active project, or in the drives that may be used.
    void planAgain();

    // Whoever changes the project store in another way says so here.
    void noteChange() { emit changed(); }

    ProjectDraft draft;  // in the editor

private:
    void changeList(const std::function<void(ProjectStore&)>& change);

    AutomationController& controller;
};
