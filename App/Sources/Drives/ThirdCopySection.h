#pragma once

#include <QCheckBox>

#include "Components/Picker.h"

class Button;
class Label;

struct ThirdCopyContent {
    bool isWholeDay = true;
    QList<Picker::Choice> cards = {};  // to choose one from
    QString card = {};
    QList<Picker::Choice> drives = {};
    QString drive = {};
    bool canCopy = false;
    QString log = {};
};

// Copies cards that are backed up already to one more drive or a network share.
class ThirdCopySection : public QWidget {
    Q_OBJECT
public:
    ThirdCopySection();
    void display(const ThirdCopyContent& content);

signals:
    void wholeDayChosen(bool isWholeDay);
    void cardChosen(const QString& card);
    void driveChosen(const QString& drive);
    void copyRequested();

private:
    QCheckBox* wholeDay;
    QWidget* oneCard;
    Picker* card;
    Picker* drive;
    Button* copy;
    Label* log;
};
