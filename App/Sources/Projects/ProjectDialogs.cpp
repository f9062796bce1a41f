#include "Projects/ProjectDialogs.h"

#include <QFileDialog>

#include "Design/Fmt.h"
#include "Design/Sheet.h"
#include "Files/WholeFile.h"
#include "Projects/FolderTemplate.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

namespace {

std::optional<LText> write(const ProjectStore& projects, const QUuid& project, const QString& path) {
    try {
        const HeldFolder folder(Paths::parent(path));
        WholeFile::save(folder, Paths::name(path), projects.exportJSON(project));
        return std::nullopt;
    } catch (const std::exception& error) {
        return errorText(error);
    }
}

}  // namespace

void ProjectDialogs::exportFile(AppModel& model, const Project& project, QWidget* window) {
    auto* dialog = new QFileDialog(window, ui(u"Exportieren"_s, u"Export"_s));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->selectFile(FolderTemplate::sanitize(project.name) + u".tallowmere.json"_s);
    QObject::connect(dialog, &QFileDialog::fileSelected, &model, [&model, project](const QString& path) {
        inBackground(
            &model,
            [context = model.context, project, path] { return write(*context->projects, project.id, path); },
            [&model, project](const std::optional<LText>& failure) {
                if (failure)
                    model.message.show(ui(u"„%1“ wurde nicht exportiert: %2"_s,
                                          u"“%1” was not exported: %2"_s, project.name, failure->current()));
            });
    });
    dialog->open();
}

void ProjectDialogs::remove(AppModel& model, const Project& project, QWidget* window) {
    auto* question = Sheet::alert(
        ui(u"Projekt löschen?"_s, u"Delete project?"_s),
        ui(u"Nur der Eintrag in Vasterline wird gelöscht. Kopierte Dateien, Berichte und Prüflisten auf den Platten bleiben."_s,
           u"Only the entry in Vasterline is deleted. Copied files, reports and MHL on the drives stay."_s),
        window);
    question->addButton(ui(u"„%1“ löschen"_s, u"Delete “%1”"_s, project.name), Button::Kind::plain,
                        [&model, question, id = project.id] {
                            model.projects.draft.forget(id);
                            model.projects.remove(id);
                            question->accept();
                        });
    question->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::prominent,
                        [question] { question->reject(); });
    question->open();
}
