/*
 * Fills a thin widget with a palette colour; QWIDGETSIZE_MAX leaves its length free.
 */
#include "Design/Hairline.h"

Hairline::Hairline(Qt::Orientation orientation) {
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Midlight);
    setFixedSize(orientation == Qt::Vertical ? QSize(1, QWIDGETSIZE_MAX) : QSize(QWIDGETSIZE_MAX, 1));
}
