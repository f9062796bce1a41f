#pragma once

#include "Workflow/ProjectTemplate.h"

// The user's project templates, in a file of their own. One call at a time.
namespace ProjectTemplateStore {

QString path();

QList<ProjectTemplate> load(const QString& path = ProjectTemplateStore::path());

// A save that fails leaves the file as it was; the user sees it.
void save(const QList<ProjectTemplate>& templates, const QString& path = ProjectTemplateStore::path());

// Takes the place of a template with the same name.
void add(const ProjectTemplate& newTemplate, const QString& path = ProjectTemplateStore::path());
void remove(const QUuid& id, const QString& path = ProjectTemplateStore::path());

}  // namespace ProjectTemplateStore
