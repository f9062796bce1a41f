/*
 * Draws a track with a knob and turns the position of the pointer into a value from 0 to 1. While
 * the left button is held, drag sets the value and emits chosen at each move, and display is
 * ignored so that values from outside cannot pull the knob away.
 */
#include "Media/ValueBar.h"

#include <QMouseEvent>

#include "Design/Paint.h"

namespace {
constexpr int knob = 10, thickness = 4;
}

ValueBar::ValueBar(const QString& name) {
    setAccessibleName(name);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void ValueBar::display(double value) {
    if (isDragged || value == shown) return;
    shown = value;
    update();
}

void ValueBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // The middle of the knob stays half a knob away from both ends. At a width of 200 the way is
    // 190, so 0.25 lies at 5 + 47.5 = 52.5.
    const double middle = height() / 2.0, way = width() - knob, x = knob / 2.0 + way * shown;
    const QRectF track(knob / 2.0, middle - thickness / 2.0, way, thickness);
    Paint::panel(painter, track, {.radius = thickness / 2.0, .fill = QColor(255, 255, 255, 70)});
    Paint::panel(painter, {track.topLeft(), QPointF(x, track.bottom())},
                 {.radius = thickness / 2.0, .fill = QColor(255, 255, 255, 220)});
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPointF(x, middle), knob / 2.0, knob / 2.0);
}

void ValueBar::drag(double x) {
    // Reverses the sum in paintEvent: 52.5 at a width of 200 gives 47.5 / 190 = 0.25. The divisor
    // stays at least 1 in a very narrow bar, and a pointer beyond the ends counts as 0 or 1.
    shown = std::clamp((x - knob / 2.0) / std::max(1, width() - knob), 0.0, 1.0);
    update();
    emit chosen(shown);
}

void ValueBar::mousePressEvent(QMouseEvent* event) {
    isDragged = event->button() == Qt::LeftButton;
    if (isDragged) drag(event->position().x());
}

void ValueBar::mouseMoveEvent(QMouseEvent* event) {
    if (isDragged) drag(event->position().x());
}

void ValueBar::mouseReleaseEvent(QMouseEvent*) {
    isDragged = false;
}
