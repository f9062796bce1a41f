#pragma once

#include <QWidget>

#include "History/CardRecord.h"
#include "Projects/Project.h"

class Button;
class Label;
class QLineEdit;
class SymbolView;

// Which day it is, what was backed up, and where the next cards go.
struct TodayHeaderState {
    QString day;                     // the shooting day
    std::optional<Project> project;  // the active one
    QList<Project> projects;         // to choose from
    QList<CardRecord> done;          // of this day, each card once
};

struct TodayHeaderContent {
    struct Choice {
        QUuid id;
        QString name;
        bool isActive = false;
        bool operator==(const Choice&) const = default;
    };

    QString day;
    QString counts;
    std::optional<QUuid> project;
    QString projectName;
    QList<Choice> projects;
    QString place;       // as it is stored
    QStringList places;  // used before
    bool operator==(const TodayHeaderContent&) const = default;
};
TodayHeaderContent todayHeader(const TodayHeaderState& state);

class TodayHeader : public QWidget {
    Q_OBJECT
public:
    TodayHeader();
    // What the user types stays until the project or its stored place changes, or the page is left.
    void display(const TodayHeaderContent& content);

signals:
    void projectChosen(const QUuid& project);
    void newProjectRequested();
    void projectsRequested();  // the page
    void placeChosen(const QString& place);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void openProjects();
    void openPlaces();
    void choosePlace(const QString& text);

    TodayHeaderContent shown;
    Label* day;
    Label* counts;
    Button* project;
    SymbolView* pin;
    QLineEdit* place;
    Button* places;
};
