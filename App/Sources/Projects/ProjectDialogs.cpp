/*
 * Opens the dialogs for exporting and deleting a project. Both return before the user has
 * answered, so the work sits in callbacks that hold copies of the id or the project instead of the
 * reference passed in.
 */
#include "Projects/ProjectDialogs.h"

#include "Components/SaveDialog.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Sheet.h"
#include "Projects/FolderTemplate.h"

void ProjectDialogs::exportFile(AppModel& model, const Project& project, QWidget* window) {
    SaveDialog{
        .title = ui(u"Exportieren"_s, u"Export"_s),
        .name = FolderTemplate::sanitize(project.name) + u".tallowmere.json"_s,
        .filter = {},
        .content = [context = model.context, id = project.id] { return context->projects->exportJSON(id); },
        .failed =
            [&model, project](const QString& reason) {
                model.message.show(ui(u"„%1“ wurde nicht exportiert: %2"_s, u"“%1” was not exported: %2"_s,
                                      project.name, reason));
            }}
        .open(window);
}

void ProjectDialogs::remove(AppModel& model, const Project& project, QWidget* window) {
    auto* question = Sheet::alert(
        ui(u"Projekt löschen?"_s, u"Delete project?"_s),
        ui(u"Nur der Eintrag in Vasterline wird gelöscht. Kopierte Dateien, Berichte und Prüflisten auf den Platten bleiben."_s,
           u"Only the entry in Vasterline is deleted. Copied files, reports and MHL on the drives stay."_s),
        window);
    auto* remove = question->addButton(ui(u"„%1“ löschen"_s, u"Delete “%1”"_s, project.name),
                                       Button::Kind::plain, [&model, question, id = project.id] {
                                           // The draft lets go of the project before it is
                                           // removed, and the question closes last. Cancelling
                                           // touches neither.
                                           model.projects.draft.forget(id);
                                           model.projects.remove(id);
                                           question->accept();
                                       });
    remove->setMaximumWidth(Button::widestMenu);  // names can be long
    remove->setToolTip(toolTipOf(project.name));
    question->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::prominent,
                        [question] { question->reject(); });
    question->open();
}
