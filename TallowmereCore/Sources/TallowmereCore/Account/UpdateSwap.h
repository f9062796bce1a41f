#pragma once

#include <sys/types.h>

#include <QString>
#include <optional>

// Puts a staged new version (UpdateInstaller) in the place of the installed one. A running program cannot do
// that itself, so a small script waits for its end, swaps the folders and starts the program again. The same
// way, a folder that still has the name of earlier releases gets the present one.
//
// `process` is the program that the script waits for, for a minute at most.
namespace UpdateSwap {

// Where the new version of an installed folder goes: under the present name, unless something has it already.
QString installTarget(const QString& installed);

QString swapScript(pid_t process, const QString& installed, const QString& staged,
                   const std::optional<QString>& target);

// Throws TMError when the script cannot be written or started; then nothing has changed.
void launchSwap(pid_t process, const QString& installed, const QString& staged,
                const std::optional<QString>& target);

// Whether a folder with the old name will be renamed once the program has ended.
bool scheduleRenameOnQuit(pid_t process, const QString& installed);

}  // namespace UpdateSwap
