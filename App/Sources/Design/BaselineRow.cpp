/*
 * Lets QHBoxLayout place the widgets, then moves them vertically until their baselines meet at the
 * lowest one. Widths and horizontal positions stay as they were.
 */
#include "Design/BaselineRow.h"

#include "Design/Label.h"
#include "Design/Paint.h"

namespace {

double baselineOf(const QWidget& widget) {
    if (const auto* label = qobject_cast<const Label*>(&widget)) return label->baseline();
    return Paint::baseline(QRectF(widget.rect()), QFontMetricsF(widget.font()));
}

}  // namespace

BaselineRow::BaselineRow(int gap) {
    setContentsMargins(0, 0, 0, 0);
    setSpacing(gap);
}

void BaselineRow::setGeometry(const QRect& area) {
    QHBoxLayout::setGeometry(area);
    QList<QWidget*> widgets;
    // Spacers have no widget, and hidden widgets must not influence the baseline.
    for (int index = 0; index < count(); ++index)
        if (QWidget* widget = itemAt(index)->widget(); widget && !widget->isHidden()) widgets << widget;
    double lowest = 0;
    for (const QWidget* widget : widgets) lowest = std::max(lowest, widget->y() + baselineOf(*widget));
    // A text of several lines hangs below its first one.
    int above = 0;
    // Finds how far the lowest widget would stick out, and lifts all by that much. In an area from
    // 0 to 30, baselines at 18 and 12 put a text of height 30 at 6, so both rise by 6 and meet at
    // 12.
    for (const QWidget* widget : widgets)
        above = std::max(above, int(lowest - baselineOf(*widget)) + widget->height() - area.bottom() - 1);
    for (QWidget* widget : widgets) widget->move(widget->x(), int(lowest - baselineOf(*widget)) - above);
}
