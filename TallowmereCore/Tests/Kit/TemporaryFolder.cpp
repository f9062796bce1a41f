/*
 * Creates the folder under an unused name and deletes it with its contents; a failed deletion is
 * ignored, not thrown.
 */
#include "Kit/TemporaryFolder.h"

#include <QDir>
#include <QFile>
#include <filesystem>

#include "Kit/TestFolder.h"

TemporaryFolder::TemporaryFolder() : root(TestFolder::unused(u"folder"_s)) {
    QDir().mkdir(root);
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(QFile::encodeName(root).toStdString(), ignored);
}
