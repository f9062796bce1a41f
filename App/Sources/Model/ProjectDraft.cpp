/*
 * Holds one open project as a pair: `before`, the stored version its edits started from, and
 * `edited`, the version with the edits. select(), forget() and leave() change what is chosen and
 * signal it; follow() then opens a project from the store. Unsaved edits of a project that closes
 * move to `others`, and follow() takes them out again when that project is next opened.
 */
#include "Model/ProjectDraft.h"

#include "Projects/ProjectEdits.h"
#include "Projects/ProjectStore.h"

void ProjectDraft::select(const QUuid& project) {
    if (selected == project) return;
    selected = project;
    emit changed();
}

void ProjectDraft::forget(const QUuid& project) {
    others.remove(project);
    // Discarding comes first because leave() does nothing while there are edits.
    if (edited && edited->id == project) discard();
    if (selected == project) leave();
}

void ProjectDraft::leave() {
    if (hasEdits || (!selected && !edited)) return;
    selected.reset();
    edited.reset();
    emit changed();
}

void ProjectDraft::discard() {
    if (!std::exchange(hasEdits, false)) return;
    edited = before;
    emit changed();
}

QStringList ProjectDraft::unsaved() const {
    QStringList names;
    if (hasEdits) names << edited->name;
    for (const Edits& other : others) names << other.edited.name;
    return names;
}

// What is not saved waits for the next time.
void ProjectDraft::close() {
    if (hasEdits) others[edited->id] = {before, *edited};
    hasEdits = false;
    edited.reset();
}

void ProjectDraft::follow(const ProjectStore& store) {
    const auto stored = selected ? store.project(*selected) : store.active();
    if (edited && (!stored || edited->id != stored->id)) close();
    if (!stored) return;
    if (!edited && others.contains(stored->id)) {
        const Edits kept = others.take(stored->id);
        before = kept.before;
        edited = kept.edited;
        hasEdits = true;
        selected = stored->id;
    } else if (!edited) {
        edited = before = *stored;
    }
    // `before` tells a change in the store from the user's own. If the store has moved on, the
    // edits are carried onto the newer version, which then becomes the new base.
    if (*stored == before) return;
    Project next = *stored;
    carryInto(next);
    edited = next;
    before = *stored;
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
