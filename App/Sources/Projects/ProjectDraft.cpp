/*
 * Keeps the project as it was stored beside the edited one, so that newly stored content can be
 * taken in without dropping the edits.
 */
#include "Projects/ProjectDraft.h"

#include "Projects/ProjectEdits.h"

void ProjectDraft::open(const Project& stored) {
    before = edited = stored;
    hasEdits = false;
    emit changed();
}

void ProjectDraft::edit(const ProjectEdit& change) {
    change(edited);
    hasEdits = true;
    emit changed();
}

void ProjectDraft::takeOver(const Project& stored) {
    if (stored == before) return;
    Project next = stored;
    // Reads before, so it has to run ahead of the next line.
    carryInto(next);
    before = stored;
    edited = next;
    emit changed();
}

void ProjectDraft::carryInto(Project& stored) const {
    carryEdits(before, edited, stored);
}
