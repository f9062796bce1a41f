#pragma once

#include <QWidget>

#include "Design/Symbol.h"

class Label;
class Spinner;
class SymbolView;

// A sentence that explains something about a card or a drive, with its symbol.
struct Notice {
    int id = 0;  // for lists
    QString text;
    Symbol symbol;
    DS::Color color = DS::textSecondary;
    bool isWorking = false;  // something turns in place of the symbol
    DS::Font font = DS::caption;
    bool operator==(const Notice&) const = default;
};

// Says in a screen reader what the colour says to others: whether it is a warning or an error.
void speak(Label& text, DS::Color color);

// Takes no room without a text.
class NoticeLine : public QWidget {
    Q_OBJECT
public:
    NoticeLine();
    void display(const Notice& notice);

private:
    SymbolView* symbol;
    Spinner* spinner;
    Label* text;
};
