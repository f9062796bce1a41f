#include "Design/Hairline.h"

Hairline::Hairline(Qt::Orientation orientation) {
    const bool isUpright = orientation == Qt::Vertical;
    setFrameShape(isUpright ? QFrame::VLine : QFrame::HLine);
    setFrameShadow(QFrame::Plain);
    setForegroundRole(QPalette::Midlight);
    setFixedSize(isUpright ? QSize(1, QWIDGETSIZE_MAX) : QSize(QWIDGETSIZE_MAX, 1));
}
