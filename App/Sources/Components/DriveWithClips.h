#pragma once

#include <QWidget>
#include <functional>

// A drive with clips that nobody has copied may be a camera's: formatted there, the clips and all backups on
// it are gone. Asks whether to use it all the same.
void askForDriveWithClips(const QString& drive, QWidget* window, const std::function<void()>& use);
