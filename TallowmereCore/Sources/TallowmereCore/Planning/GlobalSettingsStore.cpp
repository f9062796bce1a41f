/*
 * Reads the settings once at construction, then serves them from memory and passes changes to the
 * saver. The saver's callback fetches the value through settings() when it runs, so it writes what
 * is current by then.
 */
#include "Planning/GlobalSettingsStore.h"

#include <QFile>

#include "Files/AppPaths.h"
#include "Files/JSONStore.h"

namespace {

GlobalSettings loaded(const QString& path, const std::optional<Project>& active) {
    // A lone .bak still counts as settings, so the project's are not taken over again.
    if (!QFile::exists(path) && !QFile::exists(path + u".bak"_s)) return GlobalSettings::migrated(active);
    try {
        return JSONStore::load<GlobalSettings>(path);
    } catch (const std::exception&) {
        return {};  // the JSON store has set the damaged file aside
    }
}

}  // namespace

GlobalSettingsStore::GlobalSettingsStore(const QString& path, const std::optional<Project>& active)
    : current(loaded(path, active)), saver(path, [this, path] { JSONStore::save(settings(), path); }) {
    saver.save();
}

GlobalSettings GlobalSettingsStore::settings() const {
    const std::lock_guard guard(lock);
    return current;
}

void GlobalSettingsStore::set(const GlobalSettings& settings) {
    {
        const std::lock_guard guard(lock);
        current = settings;
    }
    // The guard is gone by now: the callback locks the same mutex, which is not recursive.
    saver.save();
}

void GlobalSettingsStore::flush() {
    saver.flush();
}

QString GlobalSettingsStore::defaultPath() {
    return AppPaths::support() + u"/settings.json"_s;
}
