/*
 * Joins the projects page to the model: signals of the page become calls on the draft or the
 * projects, and changes in the model lead back to a redraw. A redraw gathers the whole content
 * anew in content() and hands it to display(), so the page needs no partial updates. Edits collect
 * in the draft and reach the stored project only through save(). Three fields remember what
 * happened between redraws: whether the page was left, which drives were stored last, and the
 * outcome of saving a template.
 */
#include "Projects/LiveProjectsPage.h"

#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "Files/SaveProblems.h"
#include "Projects/NewProject.h"
#include "Projects/ProjectDialogs.h"
#include "Projects/ProjectProblems.h"
#include "Support/InBackground.h"
#include "Workflow/ProjectTemplateStore.h"

LiveProjectsPage::LiveProjectsPage(AppModel& model)
    : model(model), redraw(new Redraw(this, [this] { draw(); })) {
    redraw->watch(model);
    redraw->watch(model.projects.draft);
    connect(this, &ProjectsPage::selected, &model.projects.draft, &ProjectDraft::select);
    connect(this, &ProjectsPage::edited, &model.projects.draft, &ProjectDraft::edit);
    connect(this, &ProjectsPage::commanded, this, &LiveProjectsPage::obey);
    // A save on request needs unsaved edits and a project without problems. The check for dirty
    // edits comes first, so the project is not examined without need.
    connect(this, &ProjectsPage::saveRequested, this, [this] {
        const ProjectDraft& draft = this->model.projects.draft;
        if (draft.isDirty() && projectProblems(*draft.project()).isEmpty()) save();
    });
    // The editor starts anew as well, so that what it had opened or begun does not outlast the
    // discarded edits.
    connect(this, &ProjectsPage::discardRequested, this, [this] {
        this->model.projects.draft.discard();
        startAnew();
    });
    connect(this, &ProjectsPage::templateRequested, this, &LiveProjectsPage::saveAsTemplate);
    // The edits are saved before the project becomes active, so it is activated with them. Unlike
    // a save on request, this one does not ask for problems first.
    connect(this, &ProjectsPage::activationRequested, this, [this] {
        save();
        if (const auto& project = this->model.projects.draft.project())
            this->model.projects.setActive(project->id);
    });
    connect(this, &ProjectsPage::newProjectRequested, this, [this] {
        // The lambda below runs later, so it refers to the draft in the model and not to a local
        // copy.
        ProjectDraft& draft = this->model.projects.draft;
        askForNewProject(this->model, window(), [&draft](const QUuid& project) { draft.select(project); });
    });
}

void LiveProjectsPage::showEvent(QShowEvent* event) {
    showProjects();  // before the first picture
    ProjectsPage::showEvent(event);
}

// Runs on each change of the watched model or draft. Going to another sidebar item ends the work
// on the draft; if the page is merely hidden, nothing is drawn, and showEvent() catches up.
void LiveProjectsPage::draw() {
    if (model.selection() != SidebarItem::projects) {
        model.projects.draft.leave();
        isLeft = true;
    } else if (isVisible()) {
        showProjects();
    }
}

void LiveProjectsPage::showProjects() {
    // The flag is read and cleared in one step, so the empty content is shown just once per return
    // to the page. It removes the old editor before the new content arrives.
    if (std::exchange(isLeft, false)) {  // begins with a new editor
        display({});
        templateSaved = {};
    }
    // The draft has to catch up with the stored projects first, since all that follows reads its
    // project.
    model.projects.draft.follow(*model.context->projects);
    const auto& project = model.projects.draft.project();
    const auto stored = project ? model.context->projects->project(project->id) : std::nullopt;
    // The id goes in front of the drives, so changing to another project counts as a change even
    // if both use the same drives. The list is remembered even while the draft is dirty; only the
    // restart of the editor is skipped then.
    QStringList now;
    if (stored) now += stored->id.toString();
    if (stored)
        for (const ProjectDestination& drive : stored->destinations) now += drive.volumeUUID;
    // A new list of drives begins the editor anew, but not while there is something to lose.
    if (std::exchange(drives, now) != now && !model.projects.draft.isDirty()) {
        templateSaved = {};
        startAnew();
    }
    display(content());
}

ProjectsContent LiveProjectsPage::content() const {
    ProjectsContent content;
    const auto active = model.projects.active();
    const QList<Project> projects = model.context->projects->projects();
    for (const Project& project : projects)
        content.projects.append(
            {project.id, project.name, active && active->id == project.id, project.archived});
    const auto& open = model.projects.draft.project();
    // Without an open project the page gets the list alone.
    if (!open) return content;

    ProjectEditorState editor{.project = *open,
                              .isDirty = model.projects.draft.isDirty(),
                              .isActive = active && active->id == open->id,
                              .volumes = model.drives.volumes(),
                              .autoDestinations = model.settings.global().autoDestinations,
                              .excluded = model.settings.global().neverDestination};
    // Candidates keep the order of the volumes. A volume without a UUID cannot be matched and is
    // passed over.
    for (const VolumeInfo& volume : editor.volumes)
        if (volume.uuid && model.drives.backupCandidates().contains(*volume.uuid))
            editor.candidates += volume;
    if (!templateSaved.text.isEmpty()) editor.notices += templateSaved;
    const QList<Issue> problems = SaveProblems::all();
    // A problem with the template file is skipped while the template notice is shown. Ids follow
    // the length of the list: the first problem gets 2 after a template notice, otherwise 1.
    for (const Issue& problem : problems)
        if (templateSaved.text.isEmpty() || problem.path != ProjectTemplateStore::path())  // else told above
            editor.notices.append({.id = int(editor.notices.size()) + 1,
                                   .text = problem.message.current(),
                                   .symbol = Symbol::damaged,
                                   .color = DS::error});
    content.open = editor;
    return content;
}

// The project is looked up by id at the time of the command, so a command for one that no longer
// exists does nothing.
void LiveProjectsPage::obey(ProjectCommand command, const QUuid& id) {
    const auto project = model.context->projects->project(id);
    if (!project) return;
    switch (command) {
        case ProjectCommand::activate:
            return model.projects.setActive(id);
        case ProjectCommand::duplicate:
            return model.projects.duplicate(*project);
        case ProjectCommand::archive:
        case ProjectCommand::unarchive:
            return model.projects.archive(id, command == ProjectCommand::archive);
        case ProjectCommand::exportFile:
            return ProjectDialogs::exportFile(model, *project, window());
        case ProjectCommand::remove:
            return ProjectDialogs::remove(model, *project, window());
    }
}

// Whatever is wrong with it.
void LiveProjectsPage::save() {
    // The edits are carried into the stored project instead of replacing it with the draft. Only
    // afterwards does the draft note that it is saved.
    ProjectDraft& draft = model.projects.draft;
    if (!draft.project()) return;
    const QUuid id = draft.project()->id;
    model.projects.edit(id, [&draft](Project& stored) { draft.carryInto(stored); });
    draft.noteSaved();
}

void LiveProjectsPage::saveAsTemplate() {
    const auto& project = model.projects.draft.project();
    if (!project) return;
    // The template is made before the work goes to the background, so the worker uses its own copy
    // and not the draft. The name is copied too, because another project may be open when the
    // result arrives. No failure text means success; either way a redraw has to be requested, as
    // templateSaved is not watched.
    inBackground(
        this, [made = ProjectTemplate(project->name, *project)] { return ProjectTemplateStore::add(made); },
        [this, name = project->name](const std::optional<LText>& failure) {
            templateSaved =
                failure ? Notice{.text = ui(u"Vorlage „%1“ nicht gesichert: %2"_s,
                                            u"Template “%1” not saved: %2"_s, name, failure->current()),
                                 .symbol = Symbol::error,
                                 .color = DS::error}
                        : Notice{.text = ui(u"Vorlage „%1“ gesichert"_s, u"Template “%1” saved"_s, name),
                                 .symbol = Symbol::check};
            redraw->request();
        });
}
