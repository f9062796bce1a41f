/*
 * Keeps all projects in one immutable ProjectsFile behind a shared pointer. Readers take the
 * pointer through snapshot() and then work without the lock, while edit() copies the file, changes
 * the copy and swaps the pointer. change() does the same and then asks the saver to write, and
 * nearly all changing methods go through it or through mutate(). The saver's callback takes its
 * own snapshot when it runs, so it writes the state of that moment.
 */
#include "Projects/ProjectStore.h"

#include "Files/JSONStore.h"

namespace {

// These keys are stored in projects.json: another spelling, such as lower-case letters, would no
// longer find the plans saved before.
QString planKey(const QUuid& project, const QString& day) {
    return project.toString(QUuid::WithoutBraces).toUpper() + u'/' + day;
}

template <class Projects>
auto find(Projects& projects, const QUuid& id) {
    return std::find_if(projects.begin(), projects.end(),
                        [&](const Project& project) { return project.id == id; });
}

std::optional<Project> found(const QList<Project>& projects, const QUuid& id) {
    const auto project = find(projects, id);
    return project == projects.end() ? std::nullopt : std::optional(*project);
}

// Whether anything had to be mended.
bool tidy(ProjectsFile& file) {
    // The first project with an id stays and later ones go, as find() would never reach them.
    QSet<QUuid> ids;
    bool changed = file.projects.removeIf([&](const Project& project) {
        const bool known = ids.contains(project.id);
        ids.insert(project.id);
        return known;
    }) > 0;
    for (Project& project : file.projects) {
        // Just a list equal to the old default is emptied; one that differs in any way counts as
        // the user's own.
        if (project.templates.extra != FolderTemplates::oldDefaultExtra()) continue;
        project.templates.extra.clear();
        changed = true;
    }
    return changed;
}

}  // namespace

// The callback uses the path, the lock and the current state. The saver is declared after them, so
// it is built last and destroyed first.
ProjectStore::ProjectStore(const QString& path)
    : path_(path), saver(path, [this] { JSONStore::save(*snapshot(), path_); }) {
    ProjectsFile file;
    try {
        file = JSONStore::load<ProjectsFile>(path);
    } catch (const std::exception&) {
        // The JSON store has set a damaged file aside and remembers the loss.
    }
    // Saved only when something was mended, so opening the store doesn't rewrite a file in good
    // order.
    const bool tidied = tidy(file);
    current = std::make_shared<ProjectsFile>(std::move(file));
    if (tidied) save();
}

std::shared_ptr<const ProjectsFile> ProjectStore::snapshot() const {
    // The lock covers just the copying of the pointer. Its holder keeps that state alive, whatever
    // is swapped in later.
    const std::lock_guard guard(lock);
    return current;
}

std::optional<Project> ProjectStore::project(const QUuid& id) const {
    return found(snapshot()->projects, id);
}

std::optional<Project> ProjectStore::active() const {
    const auto file = snapshot();
    // The id may belong to a project that has been removed, as remove() doesn't reset it; the
    // search below then takes over. A chosen project counts even when it is archived.
    if (file->activeProjectID)
        if (const auto chosen = found(file->projects, *file->activeProjectID)) return chosen;
    for (const Project& project : file->projects)
        if (!project.archived) return project;
    return std::nullopt;
}

std::optional<Project> ProjectStore::projectOwning(const QSet<QString>& volumeUUIDs) const {
    std::optional<Project> owner;
    const auto file = snapshot();
    for (const Project& project : file->projects) {
        const auto& drives = project.destinations;
        // A project without drives is skipped explicitly, since all_of is true for an empty list.
        // Further volumes do no harm: drives A and B match the volumes A, B and C.
        if (project.archived || drives.isEmpty() ||
            !std::all_of(drives.begin(), drives.end(), [&](const ProjectDestination& drive) {
                return volumeUUIDs.contains(drive.volumeUUID);
            }))
            continue;
        if (owner) return std::nullopt;
        owner = project;
    }
    return owner;
}

std::optional<DayPlan> ProjectStore::dayPlan(const QUuid& project, const QString& day) const {
    const auto file = snapshot();
    const auto plan = file->dayPlans.constFind(planKey(project, day));
    return plan == file->dayPlans.constEnd() ? std::nullopt : std::optional(*plan);
}

void ProjectStore::edit(const Change& change) {
    const std::lock_guard guard(lock);
    // The lock is held from this copy to the swap. Otherwise two edits could start from the same
    // state and the later swap would lose the earlier one. The mutex isn't recursive, so a change
    // that calls the store would block forever.
    const auto next = std::make_shared<ProjectsFile>(*current);
    change(*next);  // when it throws, nothing has changed
    current = next;
}

void ProjectStore::change(const Change& change) {
    edit(change);
    // By now edit() has released the lock, which the saver's callback needs for its snapshot.
    save();
}

void ProjectStore::mutate(const QUuid& id, const std::function<void(Project&)>& change) {
    this->change([&](ProjectsFile& file) {
        const auto project = find(file.projects, id);
        // An unknown id changes no project, so update() never adds one.
        if (project != file.projects.end()) change(*project);
    });
}

void ProjectStore::update(const Project& project) {
    mutate(project.id, [&](Project& stored) { stored = project; });
}

void ProjectStore::setActive(const QUuid& id) {
    change([&](ProjectsFile& file) { file.activeProjectID = id; });
}

Project ProjectStore::add(const Project& project, bool activate) {
    bool known = false;
    // Uses edit() and not change(), because only the search under the lock tells whether there is
    // anything to save.
    edit([&](ProjectsFile& file) {
        known = found(file.projects, project.id).has_value();
        if (known) return;
        file.projects.append(project);
        // Without a chosen project the new one becomes active, even when the caller didn't ask for
        // it.
        if (activate || !file.activeProjectID) file.activeProjectID = project.id;
    });
    if (!known)
        save();
    else if (activate)
        setActive(project.id);
    return project;
}

Project ProjectStore::newProject(const QString& name, const std::optional<Project>& from) {
    return add(from ? from->duplicate(name) : Project(name), false);
}

std::optional<Project> ProjectStore::duplicate(const QUuid& id, const QString& name) {
    const auto original = project(id);
    return original ? std::optional(newProject(name, original)) : std::nullopt;
}

void ProjectStore::remove(const QUuid& id) {
    change([&](ProjectsFile& file) {
        file.projects.removeIf([&](const Project& project) { return project.id == id; });
    });
}

void ProjectStore::archive(const QUuid& id, bool archived) {
    mutate(id, [&](Project& project) { project.archived = archived; });
}

void ProjectStore::saveAsTemplate(const QUuid& id, const QString& name) {
    const auto original = project(id);
    if (!original) return;
    Project copy = original->duplicate(name);
    copy.destinations.clear();
    copy.formerDestinations.reset();
    // The copy joins the templates and not the projects, so active() and projectOwning() don't
    // consider it.
    change([&](ProjectsFile& file) { file.templates.append(copy); });
}

void ProjectStore::setDayPlan(const DayPlan& plan, const QUuid& project) {
    change([&](ProjectsFile& file) { file.dayPlans.insert(planKey(project, plan.day), plan); });
}

void ProjectStore::save() {
    saver.save();
}

void ProjectStore::flush() {
    saver.flush();
}

QByteArray ProjectStore::exportJSON(const QUuid& id) const {
    const auto project = this->project(id);
    if (!project) throw TMError::message({u"Projekt fehlt"_s, u"Project missing"_s});
    return jsonText(toJSON(*project));
}

Project ProjectStore::importJSON(const QByteArray& json) {
    Project project = fromJSON<Project>(parseJSON(json));
    // With an id already in use, add() would keep the stored project and drop the imported one.
    if (this->project(project.id)) project.id = QUuid::createUuid();
    return add(project, false);
}
