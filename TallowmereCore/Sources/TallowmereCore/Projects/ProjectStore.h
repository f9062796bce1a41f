#pragma once

#include <functional>
#include <mutex>

#include "Files/StoreSaver.h"
#include "Projects/ProjectsFile.h"

// The one owner of all projects, the choice of the active one, and the day plans. Any thread may call it.
// Reads give copies of the state in memory and never wait for the disk; every change is written by the
// StoreSaver.
//
// Whoever worked on a copy of a project for a while stores what it changed with mutate(), field by field:
// update() replaces the whole project and would undo what others stored meanwhile.
class ProjectStore {
public:
    explicit ProjectStore(const QString& path);

    QString path() const { return path_; }
    ProjectsFile file() const { return *snapshot(); }
    QList<Project> projects() const { return snapshot()->projects; }
    std::optional<Project> project(const QUuid& id) const;

    // The chosen project, else the first that is not archived.
    std::optional<Project> active() const;

    // The one project whose drives are all among these volumes; none when several are.
    std::optional<Project> projectOwning(const QSet<QString>& volumeUUIDs) const;

    std::optional<DayPlan> dayPlan(const QUuid& project, const QString& day) const;

    void update(const Project& project);

    // Changes the stored project in place. `change` must not call the store.
    void mutate(const QUuid& id, const std::function<void(Project&)>& change);

    void setActive(const QUuid& id);

    // Keeps the stored project when there is one with this id. Returns its argument.
    Project add(const Project& project, bool activate);

    Project newProject(const QString& name, const std::optional<Project>& from = std::nullopt);
    std::optional<Project> duplicate(const QUuid& id, const QString& name);
    void remove(const QUuid& id);
    void archive(const QUuid& id, bool archived);
    void saveAsTemplate(const QUuid& id, const QString& name);
    void setDayPlan(const DayPlan& plan, const QUuid& project);

    void save();
    void flush();  // waits until every change is written or has failed

    QByteArray exportJSON(const QUuid& id) const;  // throws when there is no such project
    Project importJSON(const QByteArray& json);    // throws when it is not a project

private:
    using Change = std::function<void(ProjectsFile&)>;

    std::shared_ptr<const ProjectsFile> snapshot() const;
    void edit(const Change& change);  // in memory only
    void change(const Change& change);

    const QString path_;
    mutable std::mutex lock;  // for `current`, never held during input or output
    // Replaced by every change, never changed itself.
    std::shared_ptr<const ProjectsFile> current = std::make_shared<ProjectsFile>();
    StoreSaver saver;
};
