#pragma once

#include <QPainter>

// What widgets and the style paint with. Edges lie on whole pixels of the screen, whatever its scale.
namespace Paint {

QRectF onPixels(const QPainter& painter, const QRectF& box);

struct Panel {
    double radius = 6;
    QColor fill = Qt::transparent;
    QColor line = Qt::transparent;
    double width = 1;  // of the line, which lies inside the box
    bool isDashed = false;
};
void panel(QPainter& painter, const QRectF& box, const Panel& panel);

// The baseline that centres capitals and digits in a box.
double baseline(const QRectF& box, const QFontMetricsF& metrics);

}  // namespace Paint
