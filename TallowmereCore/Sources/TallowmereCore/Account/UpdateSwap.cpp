#include "Account/UpdateSwap.h"

#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include "Account/UpdateInstaller.h"
#include "Files/WholeFile.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"

namespace {

// A process that has ended stays in the system's list while a dead drive still holds one of its threads, and
// until its parent has asked how it ended. It may go from there at any moment, so one look has to tell.
const QString waitForEnd =
    uR"(#!/bin/sh
runs() { grep -q '^State:[[:space:]]*[^ZX[:space:]]' /proc/%1/status 2>/dev/null; }
for i in $(seq 1 120); do runs || break; sleep 0.5; done
runs && exit 1
)"_s;

// The folders change places in one step, so that there is an application under the name at every moment.
const QString swapFolders =
    uR"(T=%3
# Something appeared under the new name since the click: never replace it, keep the old name instead.
if [ "$T" != %1 ] && [ -e "$T" ]; then T=%1; fi
if %1/SwapHelper %2 %1; then
  rm -rf %2
  if [ "$T" != %1 ]; then mv -T %1 "$T"; fi
fi
cd /
if [ -d "$T" ]; then exec "$T/Vasterline"; else exec %1/Vasterline; fi)"_s;

const QString renameFolder =
    uR"([ -e %2 ] && exit 0
mv -T %1 %2)"_s;

QString quoted(QString path) {
    return u'\'' + path.replace(u'\'', u"'\\''"_s) + u'\'';
}

// In a folder of its own: nobody else may foist another script on us.
void launch(const QString& name, const QString& script) {
    QTemporaryDir folder(QDir::tempPath() + u"/vasterline-XXXXXX"_s);
    if (!folder.isValid()) throw TMError::message({folder.errorString(), folder.errorString()});
    WholeFile::save(HeldFolder(folder.path()), name, script.toUtf8());
    QProcess process;
    process.setProgram(u"/usr/bin/nohup"_s);
    process.setArguments({u"/bin/sh"_s, folder.filePath(name)});
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    if (!process.startDetached()) throw TMError::message({process.errorString(), process.errorString()});
    folder.setAutoRemove(false);
}

}  // namespace

QString UpdateSwap::installTarget(const QString& installed) {
    if (Paths::name(installed) != UpdateInstaller::legacyAppFileName) return installed;
    const QString renamed = Paths::sibling(installed, UpdateInstaller::appFileName);
    return QFileInfo::exists(renamed) || QFileInfo(renamed).isSymLink() ? installed : renamed;
}

QString UpdateSwap::swapScript(pid_t process, const QString& installed, const QString& staged,
                               const std::optional<QString>& target) {
    return waitForEnd.arg(process) +
           swapFolders.arg(quoted(installed), quoted(staged), quoted(target.value_or(installed)));
}

void UpdateSwap::launchSwap(pid_t process, const QString& installed, const QString& staged,
                            const std::optional<QString>& target) {
    launch(u"tallowmere-update-%1.sh"_s.arg(process), swapScript(process, installed, staged, target));
}

bool UpdateSwap::scheduleRenameOnQuit(pid_t process, const QString& installed) {
    const QString target = installTarget(installed);
    if (target == installed || Mounts::driveRoot(installed)) return false;
    if (access(QFile::encodeName(Paths::parent(installed)).constData(), W_OK) != 0) return false;
    try {
        launch(u"vasterline-rename-%1.sh"_s.arg(process),
               waitForEnd.arg(process) + renameFolder.arg(quoted(installed), quoted(target)));
        return true;
    } catch (const std::exception&) {
        return false;
    }
}
