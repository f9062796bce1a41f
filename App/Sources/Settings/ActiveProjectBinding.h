#pragma once

#include "Model/AppModel.h"
#include "Settings/Setting.h"

// Settings of the active project, edited like those of the application. Without a project they show a
// fallback, and store nothing.
struct ActiveProjectBinding {
    AppModel& model;

    template <class Value>
    Setting<Value> binding(Value ProjectSettings::*field, const Value& fallback) const {
        const auto read = [&model = model, field, fallback] {
            const auto project = model.projects.active();
            return project ? project->settings.*field : fallback;
        };
        const auto store = [&model = model, field](const Value& value) {
            const auto active = model.projects.active();
            if (!active) return;
            model.context->projects->mutate(active->id,
                                            [&](Project& project) { project.settings.*field = value; });
            model.controller.refreshProtected();
            model.projects.noteChange();
        };
        return {read, store};
    }
};
