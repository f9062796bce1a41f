#pragma once

#include <QWidget>

#include "Design/Symbol.h"
#include "Model/TestedDevice.h"

class Button;
class Label;
class ProgressTrack;
class SymbolView;

// What is shown of one device in the device test.
struct DeviceTestRowContent {
    QString id;  // its mount path
    Symbol symbol;
    DS::Color color;
    Symbol kind;
    QString name;
    std::optional<double> progress;  // while it is tested
    QString values;                  // what was measured
    QString state;                   // of one without a result
    QStringList advice;
    DS::Color adviceColor;
    QString test;  // the button; none when it can't be tested alone
    bool canTest = false;
};
DeviceTestRowContent deviceTestRow(const TestedDevice& device);

class DeviceTestRow : public QWidget {
    Q_OBJECT
public:
    DeviceTestRow();
    void display(const DeviceTestRowContent& content);

signals:
    void testRequested();

private:
    SymbolView* symbol;
    SymbolView* kind;
    Label* name;
    ProgressTrack* progress;
    Label* values;
    Label* state;
    Button* test;
    Label* advice;
};
