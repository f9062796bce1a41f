#include "Workflow/ProjectTemplateStore.h"

#include <QCollator>
#include <mutex>

#include "Files/AppPaths.h"
#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "Support/Text.h"

namespace {

std::mutex changes;  // one after the other: each begins with what the last one wrote

}  // namespace

QString ProjectTemplateStore::path() {
    return AppPaths::support() + u"/vorlagen.json"_s;
}

QList<ProjectTemplate> ProjectTemplateStore::load(const QString& path) {
    try {
        return JSONStore::load<QList<ProjectTemplate>>(path);
    } catch (const std::exception&) {
        return {};  // the JSON store has set a damaged file aside
    }
}

std::optional<LText> ProjectTemplateStore::save(const QList<ProjectTemplate>& templates,
                                                const QString& path) {
    try {
        JSONStore::save(templates, path);
        SaveProblems::clear(path);
        return std::nullopt;
    } catch (const std::exception& error) {
        SaveProblems::report(path, error);
        return SaveProblems::reason(error, path);
    }
}

std::optional<LText> ProjectTemplateStore::add(const ProjectTemplate& newTemplate, const QString& path) {
    const std::lock_guard guard(changes);
    QList<ProjectTemplate> templates = load(path);
    templates.removeIf([&](const ProjectTemplate& old) { return Text::equal(old.name, newTemplate.name); });
    templates.append(newTemplate);
    // Not the order of file names (NameOrder): numbers count digit by digit, and equal names stay in place.
    QCollator order;
    order.setCaseSensitivity(Qt::CaseInsensitive);
    std::stable_sort(templates.begin(), templates.end(),
                     [&](const ProjectTemplate& a, const ProjectTemplate& b) {
                         return order.compare(a.name, b.name) < 0;
                     });
    return save(templates, path);
}

std::optional<LText> ProjectTemplateStore::remove(const QUuid& id, const QString& path) {
    const std::lock_guard guard(changes);
    QList<ProjectTemplate> templates = load(path);
    templates.removeIf([&](const ProjectTemplate& old) { return old.id == id; });
    return save(templates, path);
}
