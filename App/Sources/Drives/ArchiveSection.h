/*
 * Declares the archive controls together with the plain values they show, so that the rules can be
 * worked out without a widget. Values go in through display(), wishes come out as signals.
 */
#pragma once

#include <QCheckBox>

#include "Components/Picker.h"

class Button;
class Label;

struct ArchiveContent {
    bool isOnlyToday = false;
    QList<Picker::Choice> drives = {};
    // The id of one of the choices above, not its name.
    QString drive = {};
    bool canStart = false;
    bool isRunning = false;
    QString log = {};
};

// Copies the project to an archive drive.
class ArchiveSection : public QWidget {
    Q_OBJECT
public:
    ArchiveSection();
    void display(const ArchiveContent& content);

signals:
    void onlyTodayChosen(bool isOnlyToday);
    void driveChosen(const QString& drive);
    void startRequested();
    void stopRequested();

private:
    QCheckBox* onlyToday;
    Picker* drive;
    Button* start;
    Button* stop;
    Label* log;
};
