/*
 * Paints one short text in a rounded box that is sized to fit it, while a deviation changes only
 * the border and the tooltip.
 */
#include "Components/MetaChip.h"

#include <cmath>

#include "Design/DS.h"
#include "Design/Help.h"
#include "Design/Paint.h"

MetaChip::MetaChip(const QString& text, const std::optional<QString>& deviation) {
    display(text, deviation);
}

void MetaChip::display(const QString& next, const std::optional<QString>& deviation) {
    setHelp(this, deviation.value_or(next));
    setText(next);
    if (std::exchange(deviates, deviation.has_value()) != deviates) update();
}

QSize MetaChip::sizeHint() const {
    const QFontMetricsF metrics{QFont(DS::dataSmall)};
    // The 12 is twice the 6 at which paintEvent starts the text. Rounding up keeps the end of the
    // text inside: a width of 40.2 gives 41 + 12 = 53.
    return {int(std::ceil(metrics.horizontalAdvance(text()))) + 12, int(std::ceil(metrics.height())) + 4};
}

void MetaChip::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(
        painter, rect(),
        {.radius = 4, .fill = DS::bgInset, .line = deviates ? QColor(DS::warn) : QColor(Qt::transparent)});
    painter.setFont(DS::dataSmall);
    painter.setPen(DS::textSecondary);
    painter.drawText(QPointF(6, Paint::baseline(rect(), QFontMetricsF(painter.font()))), text());
}
