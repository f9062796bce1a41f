#pragma once

#include <QListWidget>
#include <QUuid>

// What the user can do with a project in the list.
enum class ProjectCommand { activate, duplicate, archive, unarchive, exportFile, remove };

struct ProjectListEntry {
    QUuid id;
    QString name;
    bool isActive = false;
    bool isArchived = false;
    bool operator==(const ProjectListEntry&) const = default;
};

// All projects, those in the archive last. A right click opens a menu.
class ProjectList : public QListWidget {
    Q_OBJECT
public:
    ProjectList();
    // Marks the project that is open beside the list.
    void display(const QList<ProjectListEntry>& projects, const std::optional<QUuid>& open);

signals:
    void selected(const QUuid& project);
    void commanded(ProjectCommand command, const QUuid& project);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void fill();

    QList<ProjectListEntry> shown;
};
