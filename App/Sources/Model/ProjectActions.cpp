/*
 * Carries out what the user does to projects and brings the waiting cards in line with it. Changes
 * go into the project store of the controller's context; planAgain() then has the controller
 * prepare the cards again whose plan may be outdated. The store has to be changed first, since
 * cards are prepared from what it holds. Actions that may or may not switch the active project go
 * through changeList(), which compares before and after.
 */
#include "Model/ProjectActions.h"

#include "Design/Fmt.h"
#include "Support/Text.h"

namespace {

// Failed without a result: the card never got as far as an outcome, so a changed project may help
// it. A failure with a result is left alone by planAgain().
bool couldNotBePrepared(const CardState& card) {
    return card.stage == PipelineStage::failed && !card.result;
}

// A camera that is known by its serial number brings its name along into other projects.
void rememberCameraNames(History& history, const Project& before, const Project& now) {
    for (const CameraEntry& camera : now.cameras) {
        // Matched by id, since the name is what may differ. A camera that is new in the project
        // has no old name and is not a renaming.
        const auto old = std::ranges::find(before.cameras, camera.id, &CameraEntry::id);
        const bool isRenamed = old != before.cameras.end() && old->name != camera.name;
        if (isRenamed && camera.serial && !Text::trimmed(camera.name).isEmpty())
            history.setCameraName(camera.name, camera.serial, std::nullopt);
    }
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
    planAgain();  // which ends a countdown, and begins another one
}

void ProjectActions::planAgain() {
    // A list of its own, so the loop does not depend on what prepare() does to the controller's
    // items.
    const QList<CardItemPtr> items = controller.items();
    for (const CardItemPtr& item : items) {
        const CardState& card = item->state();
        const bool isNotCopied =
            card.stage == PipelineStage::waiting || card.stage == PipelineStage::detected;
        // Cards in other stages keep the plan they have: a changed project must not touch a copy
        // that runs or is done.
        if (isNotCopied || couldNotBePrepared(card)) controller.prepare(item);
    }
}

void ProjectActions::setLocation(const QString& location, const QString& day) {
    const auto project = active();
    if (!project) return;
    controller.context()->projects->mutate(project->id,
                                           [&](Project& project) { project.setLocation(location, day); });
    noteChange();
    planAgain();  // also what is being read just now
}

Project ProjectActions::newProject(const QString& name, const std::optional<QUuid>& basedOn) {
    ProjectStore& projects = *controller.context()->projects;
    Project project = projects.newProject(name, basedOn ? projects.project(*basedOn) : std::nullopt);
    // The settings of the other project are kept, but without its drives; update() is needed
    // because the store already holds the project with them.
    if (basedOn) {
        project.destinations.clear();  // the other production's drives
        project.formerDestinations.reset();
        projects.update(project);
    }
    projects.setActive(project.id);
    controller.chooseDestinations();
    noteChange();
    return project;
}

void ProjectActions::edit(const QUuid& id, const std::function<void(Project&)>& change) {
    const ContextPtr& context = controller.context();
    // Both states are fetched as copies around the change, as only their comparison shows which
    // cameras were renamed. With an unknown id there is nothing to compare.
    const auto before = context->projects->project(id);
    context->projects->mutate(id, change);
    const auto now = context->projects->project(id);
    if (before && now) rememberCameraNames(*context->history, *before, *now);
    controller.refreshProtected();
    noteChange();
    const auto current = active();
    // Cards are planned again only if the edited project is the active one.
    if (current && current->id == id) planAgain();
}

void ProjectActions::nameCamera(const CardPlan& plan, const QString& name) {
    const ContextPtr& context = controller.context();
    const auto& serial = plan.card.serial;
    // The history takes the name by serial number and card volume. The project's cameras are
    // matched by serial number alone, so without one, or with a blank name, the project stays as
    // it is.
    context->history->setCameraName(name, serial, plan.cardVolumeUUID);
    if (!serial || Text::trimmed(name).isEmpty()) return;
    // This is the project the card was planned for, which need not be the active one.
    context->projects->mutate(plan.projectID, [&](Project& project) {
        for (CameraEntry& camera : project.cameras)
            if (camera.serial && Text::equal(*camera.serial, *serial)) camera.name = name;
    });
    noteChange();
    planAgain();  // its other cards lie in the same folder
}

void ProjectActions::duplicate(const Project& project) {
    changeList([&](ProjectStore& projects) {
        projects.duplicate(project.id, ui(u"%1 Kopie"_s, u"%1 copy"_s, project.name));
    });
}

void ProjectActions::archive(const QUuid& project, bool archived) {
    changeList([&](ProjectStore& projects) { projects.archive(project, archived); });
}

void ProjectActions::remove(const QUuid& project) {
    controller.context()->projects->remove(project);
    noteChange();
    // Done even if the active project stays the same, since a card may have been planned for the
    // removed one.
    planAgain();  // cards that were meant for it wait for the user
}

// Another project may be the active one afterwards, or none: cards that wait must not go to the old one.
void ProjectActions::changeList(const std::function<void(ProjectStore&)>& change) {
    // The null id stands for no active project: going from one project to none counts as a change,
    // none to none does not. Duplicating a project without switching to it therefore leaves a
    // running countdown alone.
    const auto idOf = [](const std::optional<Project>& project) { return project ? project->id : QUuid(); };
    const QUuid before = idOf(active());
    change(*controller.context()->projects);
    noteChange();
    if (idOf(active()) != before) planAgain();
}
