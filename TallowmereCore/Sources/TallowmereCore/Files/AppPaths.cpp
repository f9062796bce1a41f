#include "Files/AppPaths.h"

#include <QDir>
#include <mutex>

#include "Platform/Host.h"

namespace {

std::mutex overrideLock;  // guards what follows
std::optional<QString> overriding;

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
    const QString folder = Host::dataFolder() + u"/Tallowmere"_s;
    QDir().mkpath(folder);
    return folder;
}
