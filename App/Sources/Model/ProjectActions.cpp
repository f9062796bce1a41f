#include "Model/ProjectActions.h"

namespace {

bool waits(const CardState& card) {
    return card.stage == PipelineStage::waiting && !card.queued;
}

// It may still be planned otherwise.
bool isOpen(const CardState& card) {
    const bool couldNotBePrepared = card.stage == PipelineStage::failed && !card.result;
    return waits(card) || couldNotBePrepared || (card.stage == PipelineStage::detected && !card.queued);
}

}  // namespace

ProjectActions::ProjectActions(AutomationController& controller) : controller(controller) {}

std::optional<Project> ProjectActions::active() const {
    return controller.context()->projects->active();
}

QList<Project> ProjectActions::all() const {
    QList<Project> projects = controller.context()->projects->projects();
    projects.removeIf([](const Project& project) { return project.archived; });
    return projects;
}

void ProjectActions::setActive(const QUuid& project) {
    controller.context()->projects->setActive(project);
    noteChange();
    const QList<CardItemPtr> items = controller.items();
    for (const CardItemPtr& item : items)
        if (isOpen(item->state())) controller.stopCountdown(item);
    planAgain();
}

void ProjectActions::planAgain() {
    const QList<CardItemPtr> items = controller.items();
    for (const CardItemPtr& item : items)
        if (isOpen(item->state())) controller.prepare(item);
}

void ProjectActions::setLocation(const QString& location, const QString& day) {
    const auto project = active();
    if (!project) return;
    controller.context()->projects->mutate(project->id,
                                           [&](Project& project) { project.setLocation(location, day); });
    noteChange();
    const QList<CardItemPtr> items = controller.items();
    for (const CardItemPtr& item : items)
        if (waits(item->state())) controller.prepare(item);
}

Project ProjectActions::newProject(const QString& name, const std::optional<QUuid>& basedOn) {
    ProjectStore& projects = *controller.context()->projects;
    Project project = projects.newProject(name, basedOn ? projects.project(*basedOn) : std::nullopt);
    if (basedOn) {
        project.destinations.clear();  // the other production's drives
        projects.update(project);
    }
    projects.setActive(project.id);
    controller.chooseDestinations();
    noteChange();
    return project;
}
