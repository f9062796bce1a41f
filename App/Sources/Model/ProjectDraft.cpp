#include "Model/ProjectDraft.h"

#include "Projects/ProjectEdits.h"
#include "Projects/ProjectStore.h"

void ProjectDraft::select(const QUuid& project) {
    if (selected == project) return;
    selected = project;
    emit changed();
}

void ProjectDraft::forget(const QUuid& project) {
    if (selected == project) leave();
}

void ProjectDraft::leave() {
    if (!selected && !edited) return;
    selected.reset();
    edited.reset();
    hasEdits = false;
    emit changed();
}

void ProjectDraft::follow(const ProjectStore& store) {
    const auto stored = selected ? store.project(*selected) : store.active();
    if (!stored || !edited || edited->id != stored->id) {
        edited = stored;
        hasEdits = false;
    } else if (*stored != before) {
        Project next = *stored;
        carryInto(next);
        edited = next;
    }
    if (stored) before = *stored;
}

void ProjectDraft::edit(const ProjectEdit& change) {
    if (!edited) return;
    change(*edited);
    hasEdits = true;
    selected = edited->id;  // it stays open when another project becomes the active one
    emit changed();
}

void ProjectDraft::carryInto(Project& stored) const {
    if (edited && edited->id == stored.id) carryEdits(before, *edited, stored);
}
