/*
 * Paints a circle as a square whose corner radius is half its side, and repaints when the colour
 * changes.
 */
#include "Window/StatusDot.h"

#include "Design/Paint.h"

StatusDot::StatusDot(int side) : side(side) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void StatusDot::display(DS::Color next) {
    if (next == color) return;
    color = next;
    update();
}

void StatusDot::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(), {.radius = side / 2.0, .fill = color});
}
