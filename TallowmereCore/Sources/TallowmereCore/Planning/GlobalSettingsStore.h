#pragma once

#include <mutex>

#include "Files/StoreSaver.h"
#include "Planning/GlobalSettings.h"
#include "Projects/Project.h"

// The one owner of the global settings and of settings.json. Any thread may call it; reads never wait for the
// disk.
class GlobalSettingsStore {
public:
    // Without a file, the settings begin as those of the active project. A file that cannot be read gives the
    // defaults.
    GlobalSettingsStore(const QString& path, const std::optional<Project>& active);

    GlobalSettings settings() const;
    void set(const GlobalSettings& settings);
    void flush();  // waits until every change is written or has failed

    static QString defaultPath();  // "settings.json" in the support folder

private:
    mutable std::mutex lock;  // for `current`, never held during input or output
    GlobalSettings current;
    StoreSaver saver;
};
