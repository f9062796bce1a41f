#pragma once

#include <QWidget>

#include "Projects/Project.h"

class Button;
class Label;

// What to do first, while there is nothing to show.
struct EmptyTodayContent {
    QString text;
    QString detail = {};
    QString button = {};  // leads to the projects page
    bool needsProject = false;
    bool operator==(const EmptyTodayContent&) const = default;
};
// `others` are connected, and could become destinations.
EmptyTodayContent emptyToday(const std::optional<Project>& project, qsizetype others = 0);

class EmptyToday : public QWidget {
    Q_OBJECT
public:
    EmptyToday();
    void display(const EmptyTodayContent& content);

signals:
    void projectsRequested();

private:
    Label* text;
    Label* detail;
    Button* button;
};
