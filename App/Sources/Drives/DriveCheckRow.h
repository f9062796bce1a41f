/*
 * Declares the row of one drive and the content it is drawn from, made either from a volume alone
 * or from a run.
 */
#pragma once

#include <QCheckBox>

#include "Design/DS.h"
#include "Model/DriveChecks.h"

class Label;
class ProgressTrack;

// A drive that can be checked, or was: also when it has gone meanwhile.
struct DriveCheckRowContent {
    // reading also stays after a check that ended well or was cancelled.
    enum class Bar { none, reading, failed };

    // From DriveChecks::idOf, as ticks are kept by it.
    QString id;
    QString name;
    bool isTicked = false;
    bool canTick = false;
    Bar bar = Bar::none;
    // From 0 to 1.
    double fraction = 0;
    QString status;
    DS::Color color = DS::textTertiary;
    bool operator==(const DriveCheckRowContent&) const = default;
};
// Without a check.
DriveCheckRowContent driveCheckRow(const VolumeInfo& drive);
// `now` matters only while the check runs, for its speed and the time left.
DriveCheckRowContent driveCheckRow(const DriveChecks::Run& check, DriveChecks::Clock::time_point now);

class DriveCheckRow : public QWidget {
    Q_OBJECT
public:
    DriveCheckRow();
    void display(const DriveCheckRowContent& drive);

signals:
    void ticked(bool isTicked);

private:
    QCheckBox* name;
    Label* used;
    ProgressTrack* bar;
    Label* status;
};
