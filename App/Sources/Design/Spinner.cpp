/*
 * Paints a ring with a quarter arc on it, which a timer moves on while the widget is shown. Hiding
 * stops the timer but keeps the step.
 */
#include "Design/Spinner.h"

namespace {
constexpr int steps = 30;
}

Spinner::Spinner(int side, DS::Color color, DS::Color ring) : side(side), color(color), ring(ring) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void Spinner::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double line = side / 8.0;
    const QRectF circle = QRectF(rect()).adjusted(line, line, -line, -line);
    painter.setPen(QPen(QColor(ring), line));
    painter.drawEllipse(circle);
    painter.setPen(QPen(QColor(color), line, Qt::SolidLine, Qt::RoundCap));
    // Qt counts sixteenths of a degree, anticlockwise. Step 1 gives -192, which is 12 degrees
    // clockwise.
    painter.drawArc(circle, -step * 360 * 16 / steps, 90 * 16);
}

void Spinner::showEvent(QShowEvent*) {
    // 33 ms a step, so a turn takes about a second.
    timer.start(1000 / steps, this);
}

void Spinner::hideEvent(QHideEvent*) {
    timer.stop();
}

void Spinner::timerEvent(QTimerEvent*) {
    step = (step + 1) % steps;
    update();
}
