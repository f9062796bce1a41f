/*
 * Paints a round panel from the values of its Look; display() asks for a repaint only when one of
 * them differs.
 */
#include "Design/Card.h"

#include "Design/Paint.h"

Card::Card() : Card(Look()) {}

Card::Card(const Look& look) : look(look) {}

void Card::display(const Look& next) {
    if (next == look) return;
    look = next;
    update();
}

void Card::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(),
                 {.radius = look.radius, .fill = look.fill, .line = look.line, .isDashed = look.isDashed});
}
