#pragma once

#include <QFileDialog>

// Asks for a folder, once it is opened. It deletes itself.
QFileDialog* folderDialog(QWidget* window, const QString& title);
