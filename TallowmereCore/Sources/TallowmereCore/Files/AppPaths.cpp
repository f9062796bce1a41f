/*
 * Finds the application's data folder, which a process-wide override can replace, and adapts
 * stored paths to where that folder lies now.
 */
#include "Files/AppPaths.h"

#include <QDir>
#include <mutex>

#include "Platform/Host.h"
#include "Support/Paths.h"

namespace {

std::mutex overrideLock;  // guards what follows
std::optional<QString> overriding;

const QString folderName = u"/Tallowmere"_s;

}  // namespace

std::optional<QString> AppPaths::overridden() {
    const std::lock_guard guard(overrideLock);
    return overriding;
}

void AppPaths::setOverride(const std::optional<QString>& folder) {
    const std::lock_guard guard(overrideLock);
    overriding = folder;
}

QString AppPaths::support() {
    if (const auto folder = overridden()) return *folder;
    const QString folder = Host::dataFolder() + folderName;
    QDir().mkpath(folder);
    return folder;
}

QString AppPaths::present(const QString& stored, const QString& support) {
    if (Paths::liesIn(stored, support)) return stored;
    // Drives have folders with such names, too, but not in one with ours.
    for (const QString& content : {u"/Berichte/"_s, u"/Kartensperre/"_s})
        if (const qsizetype place = stored.indexOf(folderName + content); place >= 0)
            return support + stored.mid(place + folderName.size());
    return stored;
}
