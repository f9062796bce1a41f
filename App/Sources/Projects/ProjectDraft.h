#pragma once

#include <functional>

#include "Projects/Project.h"
#include "Support/Observable.h"

using ProjectEdit = std::function<void(Project&)>;

// The project that is open in the editor, with what the user has changed and not saved. It is no part of the
// page, which is made anew when the language changes.
class ProjectDraft : public Observable {
public:
    const Project& project() const { return edited; }  // with the edits
    bool isDirty() const { return hasEdits; }          // also when they came back to the same

    void open(const Project& stored);  // anew: unsaved edits are gone
    void edit(const ProjectEdit& change);
    void takeOver(const Project& stored);   // what others stored meanwhile; the edits stay
    void carryInto(Project& stored) const;  // saves the edits, inside ProjectStore::mutate()

private:
    Project before;  // as it was stored when the edits were begun
    Project edited;
    bool hasEdits = false;
};
