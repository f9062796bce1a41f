#pragma once

#include <functional>

#include "Projects/Project.h"
#include "Support/Observable.h"

class ProjectStore;

using ProjectEdit = std::function<void(Project&)>;

// The project that is open in the editor, with what the user has changed and not saved. It is no part of the
// page, which is made anew when the language changes.
class ProjectDraft : public Observable {
public:
    // With the edits; none when there is nothing to edit.
    const std::optional<Project>& project() const { return edited; }
    bool isDirty() const { return hasEdits; }  // also when they came back to the same

    void select(const QUuid& project);  // in the list; drops what is not saved in another one
    void forget(const QUuid& project);  // it is deleted
    void leave();                       // the page: nothing is selected any more, nor edited

    // Opens the selected project, else the active one. Of a project that is open already it takes over what
    // others have stored meanwhile, and the edits stay.
    void follow(const ProjectStore& store);

    void edit(const ProjectEdit& change);
    void carryInto(Project& stored) const;  // saves the edits, inside ProjectStore::mutate()
    void noteSaved() { hasEdits = false; }

private:
    std::optional<QUuid> selected;
    Project before;  // as it was stored when the edits were begun
    std::optional<Project> edited;
    bool hasEdits = false;
};
