#include "Projects/ProjectStore.h"

#include "Engine/JSONStore.h"

namespace {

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
    QSet<QUuid> ids;
    bool changed = file.projects.removeIf([&](const Project& project) {
        const bool known = ids.contains(project.id);
        ids.insert(project.id);
        return known;
    }) > 0;
    for (Project& project : file.projects) {
        if (project.templates.extra != FolderTemplates::oldDefaultExtra()) continue;
        project.templates.extra.clear();
        changed = true;
    }
    return changed;
}

}  // namespace

ProjectStore::ProjectStore(const QString& path)
    : path_(path), saver(path, [this] { JSONStore::save(file(), path_); }) {
    try {
        file_ = JSONStore::load<ProjectsFile>(path);
    } catch (const std::exception&) {
        // The JSON store has set a damaged file aside and remembers the loss.
    }
    if (tidy(file_)) save();
}

ProjectsFile ProjectStore::file() const {
    const std::lock_guard guard(lock);
    return file_;
}

QList<Project> ProjectStore::projects() const {
    return file().projects;
}

std::optional<Project> ProjectStore::project(const QUuid& id) const {
    return found(projects(), id);
}

std::optional<Project> ProjectStore::active() const {
    const ProjectsFile file = this->file();
    if (file.activeProjectID)
        if (const auto chosen = found(file.projects, *file.activeProjectID)) return chosen;
    for (const Project& project : file.projects)
        if (!project.archived) return project;
    return std::nullopt;
}

std::optional<Project> ProjectStore::projectOwning(const QSet<QString>& volumeUUIDs) const {
    std::optional<Project> owner;
    for (const Project& project : projects()) {
        const auto& drives = project.destinations;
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
    const auto plans = file().dayPlans;
    const auto plan = plans.constFind(planKey(project, day));
    return plan == plans.constEnd() ? std::nullopt : std::optional(*plan);
}

void ProjectStore::change(const std::function<void(ProjectsFile&)>& change) {
    {
        const std::lock_guard guard(lock);
        change(file_);
    }
    save();
}

void ProjectStore::mutate(const QUuid& id, const std::function<void(Project&)>& change) {
    this->change([&](ProjectsFile& file) {
        const auto project = find(file.projects, id);
        if (project == file.projects.end()) return;
        Project changed = *project;  // a change that throws leaves nothing half done
        change(changed);
        *project = changed;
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
    {
        const std::lock_guard guard(lock);
        known = find(file_.projects, project.id) != file_.projects.end();
        if (!known) {
            file_.projects.append(project);
            if (activate || !file_.activeProjectID) file_.activeProjectID = project.id;
        }
    }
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
    if (!project)
        throw TMError::message({QStringLiteral("Projekt fehlt"), QStringLiteral("Project missing")});
    return jsonText(toJSON(*project));
}

Project ProjectStore::importJSON(const QByteArray& json) {
    Project project = fromJSON<Project>(parseJSON(json));
    if (this->project(project.id)) project.id = QUuid::createUuid();
    return add(project, false);
}
