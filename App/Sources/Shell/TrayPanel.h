#pragma once

#include "Design/WidgetList.h"
#include "Shell/TrayContent.h"

class Label;
class QVBoxLayout;
class ProgressTrack;
class SectionLabel;
class StatusDot;
class Switch;
class SymbolView;

class TrayRow : public QWidget {
    Q_OBJECT
public:
    TrayRow();
    void display(const TrayCard& card);

private:
    SymbolView* symbol;
    Label* roll;
    Label* camera;
    Label* word;
    Label* seconds;
    ProgressTrack* track;
};

// The small panel that opens from the tray: what a glance is enough for. It closes when something else is
// clicked.
class TrayPanel : public QWidget {
    Q_OBJECT
public:
    TrayPanel();
    void display(const TrayContent& content);

signals:
    void automationToggled();
    void windowRequested();
    void quitRequested();

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    StatusDot* dot;
    Switch* automation;
    Label* project;
    Label* noCard;
    SectionLabel* heading;
    QVBoxLayout* runningRows;
    QVBoxLayout* todayRows;
    WidgetList<TrayRow, TrayCard> running;
    WidgetList<TrayRow, TrayCard> today;
};
