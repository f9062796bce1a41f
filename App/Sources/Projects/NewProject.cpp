#include "Projects/NewProject.h"

#include "Model/AppModel.h"
#include "Platform/Host.h"
#include "Projects/NewProjectSheet.h"
#include "Support/InBackground.h"
#include "Workflow/ProjectTemplateStore.h"

namespace {

void create(AppModel& model, const NewProjectForm& form) {
    const QUuid id = model.projects.newProject(form.name, form.basedOn).id;
    model.context->projects->mutate(id, [&](Project& project) { form.fill(project); });
    model.controller.refreshProtected();
    model.projects.setActive(id);  // with its content: cards that wait are planned again
}

}  // namespace

void askForNewProject(AppModel& model, QWidget* window) {
    const auto open = [&model, window](const QList<ProjectTemplate>& templates) {
        if (QApplication::activeModalWidget()) return;
        auto* sheet = new NewProjectSheet(
            {.dit = Host::fullName(), .projects = model.projects.all(), .templates = templates}, window);
        QObject::connect(sheet, &NewProjectSheet::created, &model,
                         [&model](const NewProjectForm& form) { create(model, form); });
        sheet->open();
    };
    inBackground(
        window, [] { return ProjectTemplateStore::load(); }, open);
}
