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
    double lowest = 0;
    for (int index = 0; index < count(); ++index)
        if (const QWidget* widget = itemAt(index)->widget())
            lowest = std::max(lowest, widget->y() + baselineOf(*widget));
    for (int index = 0; index < count(); ++index)
        if (QWidget* widget = itemAt(index)->widget())
            widget->move(widget->x(), int(lowest - baselineOf(*widget)));
}
