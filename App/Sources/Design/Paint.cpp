/*
 * Snaps boxes to the device's pixel grid, paints panels on the snapped box, and finds the baseline
 * for a line of text.
 */
#include "Design/Paint.h"

#include <cmath>

QRectF Paint::onPixels(const QPainter& painter, const QRectF& box) {
    const QTransform toScreen = painter.deviceTransform();
    const QRectF there = toScreen.mapRect(box);
    const QPointF from(std::round(there.left()), std::round(there.top()));
    const QPointF to(std::round(there.right()), std::round(there.bottom()));
    return toScreen.inverted().mapRect(QRectF(from, to));
}

void Paint::panel(QPainter& painter, const QRectF& box, const Panel& panel) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QRectF inner = onPixels(painter, box);
    double radius = std::min({panel.radius, inner.width() / 2, inner.height() / 2});
    if (panel.line.alpha() > 0) {
        const double scale = painter.deviceTransform().m11();
        // The line takes whole device pixels, at least one: at a scale of 1.5, a width of 1 gives
        // floor(1.5) = 1 pixel, which is 0.67 in the painter's own units.
        const double width = std::max(1.0, std::floor(panel.width * scale)) / scale;
        QPen pen(panel.line, width);
        if (panel.isDashed) pen.setDashPattern({4 / width, 3 / width});
        if (panel.isDashed) pen.setCapStyle(Qt::FlatCap);
        painter.setPen(pen);
        // A pen paints to both sides of its path. Moving the path in by half a line keeps the
        // outer edge on the snapped box, and the radius shrinks with it.
        inner.adjust(width / 2, width / 2, -width / 2, -width / 2);
        radius = std::max(0.0, radius - width / 2);
    } else {
        painter.setPen(Qt::NoPen);
    }
    painter.setBrush(panel.fill);
    painter.drawRoundedRect(inner, radius, radius);
    painter.restore();
}

double Paint::baseline(const QRectF& box, const QFontMetricsF& metrics) {
    return std::round(box.center().y() + metrics.capHeight() / 2);
}
