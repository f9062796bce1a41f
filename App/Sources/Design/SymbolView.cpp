/*
 * Shows one symbol at a fixed size and repaints when display brings another.
 */
#include "Design/SymbolView.h"

SymbolView::SymbolView(int side, Symbol symbol, DS::Color color) : side(side), symbol(symbol), color(color) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void SymbolView::display(Symbol next, DS::Color nextColor) {
    // Without a symbol the view is hidden, and the layout closes the gap.
    setVisible(bool(next));
    if (next == symbol && nextColor == color) return;
    symbol = next;
    color = nextColor;
    update();
}

void SymbolView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    symbol.paint(painter, rect(), color);
}
