#pragma once

#include <QFileDialog>

// Asks for a folder, once it is opened, and begins where cards and drives are. It deletes itself.
QFileDialog* folderDialog(QWidget* window, const QString& title);
