#pragma once

#include "Support/LText.h"
#include "Workflow/ProjectTemplate.h"

// The user's project templates, in a file of their own. These calls wait for the disk: not for the main
// thread.
namespace ProjectTemplateStore {

QString path();

QList<ProjectTemplate> load(const QString& path = ProjectTemplateStore::path());

// A save that fails leaves the file as it was and gives the reason; the user sees it.
std::optional<LText> save(const QList<ProjectTemplate>& templates,
                          const QString& path = ProjectTemplateStore::path());

// Takes the place of a template with the same name.
std::optional<LText> add(const ProjectTemplate& newTemplate,
                         const QString& path = ProjectTemplateStore::path());
std::optional<LText> remove(const QUuid& id, const QString& path = ProjectTemplateStore::path());

}  // namespace ProjectTemplateStore
