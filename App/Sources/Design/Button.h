#pragma once

#include <QPushButton>

#include "Design/Symbol.h"

class QMenu;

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
        entry,      // a row of a list, as wide as the list
        tag,        // a small word that is put into a text
    };

    explicit Button(Kind kind = Kind::plain);
    explicit Button(const QString& text, Kind kind = Kind::plain, Symbol symbol = Symbol::none,
                    const QString& help = {});

    void display(const QString& text, Symbol symbol = Symbol::none, const QString& help = {});
    void setSymbolColor(DS::Color color);
    void setKeys(const QKeySequence& keys);  // which press it too
    void setOpensMenu();      // shows a small arrow; whoever has the button opens the menu when it is clicked
    void popUp(QMenu* menu);  // below the button; the menu is gone when it is closed
    Kind kind() const { return look; }
    void setKind(Kind kind);  // between plain and prominent: what comes next may change
    Symbol symbol() const { return sign; }
    bool opensMenu() const { return hasArrow; }
    DS::Color symbolColor() const { return signColor; }

    // Names of projects can be long: beyond this width they are shortened, and the tooltip has all of them.
    static constexpr int widestMenu = 320;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    Kind look;
    Symbol sign;
    DS::Color signColor = DS::textPrimary;
    bool hasArrow = false;
};
