/*
 * A row that shows a DriveChoice and reports clicks through ticked(); it stores no choice itself.
 */
#pragma once

#include <QWidget>

#include "Settings/DriveChoice.h"

class Label;
class Switch;
class SymbolView;

class DriveChoiceRow : public QWidget {
    Q_OBJECT
public:
    DriveChoiceRow();
    void display(const DriveChoice& drive);

signals:
    void ticked(bool isTicked);

private:
    SymbolView* sign;
    Label* title;
    Label* caption;
    Switch* tick;
};
