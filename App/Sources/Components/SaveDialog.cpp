#include "Components/SaveDialog.h"

#include <errno.h>

#include <QApplication>
#include <QFileDialog>

#include "Files/WholeFile.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

namespace {

LText reasonOf(const std::exception& error, const QString& folder) {
    const auto* known = dynamic_cast<const TMError*>(&error);
    switch (known ? known->errorNumber() : 0) {
        case EACCES:
        case EPERM:
        case EROFS:
            return text(u"In den Ordner „%1“ darf nicht geschrieben werden."_s,
                        u"The folder “%1” can't be written to."_s, folder);
        case ENOSPC:
        case EDQUOT:
            return text(u"In „%1“ ist kein Platz mehr."_s, u"There is no space left in “%1”."_s, folder);
        default:
            return errorText(error);
    }
}

std::optional<LText> write(const QString& path, const std::function<QByteArray()>& content) {
    try {
        const HeldFolder folder(Paths::parent(path));
        WholeFile::save(folder, Paths::name(path), content());
        return std::nullopt;
    } catch (const std::exception& error) {
        return reasonOf(error, Paths::parent(path));
    }
}

}  // namespace

void SaveDialog::open(QWidget* window) const {
    auto* dialog = new QFileDialog(window, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    if (!filter.isEmpty()) dialog->setNameFilter(filter);
    dialog->selectFile(name);
    dialog->setDefaultSuffix(QFileInfo(name).suffix());  // for another name without one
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
