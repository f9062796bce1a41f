/*
 * Builds a dialog for choosing a folder that starts in the parent of the external mount listed
 * last, and leaves opening it to the caller.
 */
#include "Components/FolderDialog.h"

#include "Platform/Mounts.h"
#include "Support/Paths.h"

QFileDialog* folderDialog(QWidget* window, const QString& title) {
    auto* dialog = new QFileDialog(window, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    QString folder;
    for (const Mount& mount : Mounts::all())  // the latest comes last
        if (Mounts::isExternal(mount.mountPoint)) folder = Paths::parent(mount.mountPoint);
    // Without an external mount the dialog keeps its own starting place.
    if (!folder.isEmpty()) dialog->setDirectory(folder);
    return dialog;
}
