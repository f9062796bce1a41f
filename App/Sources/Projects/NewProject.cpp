/*
 * Loads the templates in the background, then asks for the new project in a sheet and creates it
 * from the form. The sheet opens without blocking, so the caller learns the new id through its
 * callback.
 */
#include "Projects/NewProject.h"

#include "Model/AppModel.h"
#include "Platform/Host.h"
#include "Projects/NewProjectSheet.h"
#include "Support/InBackground.h"
#include "Workflow/ProjectTemplateStore.h"

namespace {

// The order matters: the project has to exist before it can be filled, and is filled before it
// becomes active.
QUuid create(AppModel& model, const NewProjectForm& form) {
    const QUuid id = model.projects.newProject(form.name, form.basedOn).id;
    model.context->projects->mutate(id, [&](Project& project) { form.fill(project); });
    model.controller.refreshProtected();
    model.projects.setActive(id);  // with its content: cards that wait are planned again
    return id;
}

}  // namespace

void askForNewProject(AppModel& model, QWidget* window, const std::function<void(const QUuid&)>& created) {
    const auto open = [&model, window, created](const QList<ProjectTemplate>& templates) {
        // Another modal dialog may have opened while the templates were loading; the sheet is then
        // not shown at all.
        if (QApplication::activeModalWidget()) return;
        auto* sheet = new NewProjectSheet(
            {.dit = Host::fullName(), .projects = model.projects.all(), .templates = templates}, window);
        QObject::connect(sheet, &NewProjectSheet::created, &model,
                         [&model, created](const NewProjectForm& form) {
                             const QUuid project = create(model, form);
                             if (created) created(project);
                         });
        sheet->open();
    };
    inBackground(
        window, [] { return ProjectTemplateStore::load(); }, open);
}
