#pragma once

#include <QWidget>

#include "Design/Symbol.h"

// A symbol that stands in a layout. What it says is said in words beside it, or in its tooltip.
class SymbolView : public QWidget {
    Q_OBJECT
public:
    explicit SymbolView(int side = 14, Symbol symbol = Symbol::none, DS::Color color = DS::textSecondary);

    void display(Symbol symbol, DS::Color color);
    QSize sizeHint() const override { return {side, side}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int side;
    Symbol symbol;
    DS::Color color;
};
