#pragma once

#include <QPointer>
#include <QWidget>

// What a button does can move the next row below the pointer. So the second click of a double click presses
// no other button than the first one did. Two quick clicks at different places are no double click.
class DoubleClicks : public QObject {
    Q_OBJECT
public:
    static void keepToOneButton();  // in the whole application
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    QPointer<QObject> pressed;  // gone, perhaps, with its row
    bool wasButton = false;
};
