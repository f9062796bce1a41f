#pragma once

#include "Volumes/Shell.h"

// One MediaHelper stays loaded while the application runs, and makes a copy of itself for each file: loading
// its libraries costs as much as the analysis of a clip. Every file still has a process of its own.
namespace LoadedHelper {

// Whether there is one of this program. The first call has it loaded, and nobody waits for that. Until then,
// when it has ended, or when the program is another one that takes no requests, start the program itself.
bool isReady(const QString& program);

// Starts the process that answers. When the loaded one ends meanwhile, so does this, and nobody knows how.
Shell::Process start(const QStringList& arguments, int output, int errors);

}  // namespace LoadedHelper
