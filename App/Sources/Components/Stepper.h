#pragma once

#include "Design/Button.h"

// Changes a number in steps of one. The number itself stands in the text beside it.
class Stepper : public QWidget {
    Q_OBJECT
public:
    Stepper(int least, int most);
    void display(int value);

signals:
    void stepped(int value);  // by the user

private:
    Button* makeButton(const QString& help, Symbol symbol, int step);

    const int least, most;
    int value;
    Button* less;
    Button* more;
};
