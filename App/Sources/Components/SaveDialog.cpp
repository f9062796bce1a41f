/*
 * Opens a dialog and returns at once; the rest happens in callbacks. Once the user has chosen a
 * path, the content is made and written in the background. Only a failure is reported, as a text
 * for people.
 */
#include "Components/SaveDialog.h"

#include <QApplication>
#include <QFileDialog>

#include "Files/SaveProblems.h"
#include "Files/WholeFile.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

namespace {

// Nothing returned means success. The content is made inside the try, so its exceptions become a
// reason too, provided they derive from std::exception.
std::optional<LText> write(const QString& path, const std::function<QByteArray()>& content) {
    try {
        const HeldFolder folder(Paths::parent(path));
        WholeFile::save(folder, Paths::name(path), content());
        return std::nullopt;
    } catch (const std::exception& error) {
        return SaveProblems::reason(error, path);
    }
}

}  // namespace

void SaveDialog::open(QWidget* window) const {
    auto* dialog = new QFileDialog(window, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    if (!filter.isEmpty()) dialog->setNameFilter(filter);
    dialog->selectFile(name);
    // With "report.txt" proposed, a typed "notes" becomes "notes.txt".
    dialog->setDefaultSuffix(QFileInfo(name).suffix());  // for another name without one
    // The callbacks are copied, since this struct may be gone when the user answers. The dialog
    // deletes itself on closing, so the work is tied to qApp.
    QObject::connect(dialog, &QFileDialog::fileSelected, qApp,
                     [content = content, failed = failed](const QString& path) {
                         inBackground(
                             qApp, [path, content] { return write(path, content); },
                             [failed](const std::optional<LText>& reason) {
                                 if (reason) failed(reason->current());
                             });
                     });
    dialog->open();
}
