#pragma once

#include <functional>

#include "Projects/Project.h"
#include "Support/Observable.h"

class ProjectStore;

using ProjectEdit = std::function<void(Project&)>;

// The project that is open in the editor, with what the user has changed and not saved. Edits stay until they
// are saved or discarded, whichever page or project is opened meanwhile.
class ProjectDraft : public Observable {
public:
    // With the edits; none when there is nothing to edit.
    const std::optional<Project>& project() const { return edited; }
    bool isDirty() const { return hasEdits; }  // also when they came back to the same

    QStringList unsaved() const;  // the names of all projects with edits

    void select(const QUuid& project);  // in the list
    void forget(const QUuid& project);  // it is deleted
    void leave();                       // the page: nothing is selected any more, unless it has edits
    void discard();                     // the edits of the open project

    // Opens the selected project, else the active one. Of a project that is open already it takes over what
    // others have stored meanwhile, and the edits stay.
    void follow(const ProjectStore& store);

    void edit(const ProjectEdit& change);
    void carryInto(Project& stored) const;  // saves the edits, inside ProjectStore::mutate()
    void noteSaved() { hasEdits = false; }

private:
    struct Edits {
        Project before, edited;
    };

    void close();

    std::optional<QUuid> selected;
    Project before;  // as it was stored when the edits were begun
    std::optional<Project> edited;
    bool hasEdits = false;
    QMap<QUuid, Edits> others;  // of projects that are not open
};
