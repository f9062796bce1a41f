#pragma once

#include <QWidget>

#include "Design/Symbol.h"

class Label;
class ProgressTrack;
class SymbolView;

// One destination drive of a running copy, or the card itself, as it is measured.
struct TrackBarState {
    QString id;  // for lists
    QString name;
    Symbol symbol = Symbol::drive;
    double copy = 0;
    double verify = 0;
    bool isVerifying = false;  // then only what is checked counts
    double rate = 0;           // bytes per second to this drive
    bool offline = false;
    bool busy = false;
    std::optional<double> slow;  // its speed while the drive slows the copy down
};

// What its row shows.
struct TrackBarContent {
    QString id;
    QString name;
    Symbol symbol;
    double copy = 0;
    double verify = 0;
    bool failed = false;
    QString status;
    DS::Color statusColor;
    QString help;
    bool operator==(const TrackBarContent&) const = default;
};
TrackBarContent trackBar(const TrackBarState& drive);

class TrackBar : public QWidget {
    Q_OBJECT
public:
    TrackBar();
    void display(const TrackBarContent& content);

private:
    SymbolView* symbol;
    Label* name;
    ProgressTrack* track;
    Label* status;
};
