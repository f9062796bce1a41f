#pragma once

#include <QPushButton>

#include "Design/Symbol.h"

// A button with a text, a symbol or both. The style draws it. Without a text its help is its name for screen
// readers.
class Button : public QPushButton {
    Q_OBJECT
public:
    enum class Kind {
        plain,      // with a border
        prominent,  // what one most likely wants next; one on a card at most
        quiet,      // without a border until the pointer is on it
        link,       // a word in the accent colour
    };

    explicit Button(Kind kind = Kind::plain);
    explicit Button(const QString& text, Kind kind = Kind::plain, Symbol symbol = Symbol::none,
                    const QString& help = {});

    void display(const QString& text, Symbol symbol = Symbol::none, const QString& help = {});
    void setSymbolColor(DS::Color color);
    Kind kind() const { return look; }
    Symbol symbol() const { return sign; }
    DS::Color symbolColor() const { return signColor; }

    QSize minimumSizeHint() const override { return sizeHint(); }

private:
    Kind look;
    Symbol sign;
    DS::Color signColor = DS::textPrimary;
};
