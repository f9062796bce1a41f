/*
 * Paints the steps in a row, joined by lines: a check for those before the current one, a number
 * for the others. The size hint and the painting go through the steps separately but with the same
 * constants, so a change to the spacing has to be made in both.
 */
#include "Components/StepHeader.h"

#include <cmath>

#include "Design/Paint.h"
#include "Design/Symbol.h"

namespace {
constexpr int circle = 22, afterCircle = 4, stepGap = 8, line = 40;
constexpr DS::Font numberFont{11, QFont::Bold};
}  // namespace

// Begins at -1, or display would take step 0 for no change and set no text.
StepHeader::StepHeader(const QStringList& steps, int current) : steps(steps), current(-1) {
    display(current);
}

void StepHeader::display(int next) {
    if (next == current) return;
    current = next;
    // An index past the end gives an empty text, where steps[current] would be out of range.
    setText(steps.value(current));
    update();
}

QSize StepHeader::sizeHint() const {
    const QFontMetricsF metrics{QFont(DS::body)};
    double width = 0;
    for (const QString& step : steps)
        width += circle + afterCircle + std::ceil(metrics.horizontalAdvance(step)) + 2 * stepGap + line;
    // The loop adds two gaps and a line after each step, and the last one has none. Names 30 and
    // 50 wide give 112 + 132 - 56 = 188.
    return {int(width) - 2 * stepGap - line, circle};
}

void StepHeader::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QFontMetricsF metrics{QFont(DS::body)};
    double x = 0;
    for (int index = 0; index < steps.size(); ++index) {
        const QRectF spot(x, 0, circle, circle);
        const DS::Color fill = index < current ? DS::safe : index == current ? DS::accent : DS::bgInset;
        Paint::panel(painter, spot, {.radius = circle / 2.0, .fill = fill});
        if (index < current) {
            Symbol(Symbol::check).paint(painter, spot.adjusted(4, 4, -4, -4), Qt::white);
        } else {
            painter.setFont(numberFont);
            painter.setPen(index == current ? QColor(Qt::white) : QColor(DS::textSecondary));
            painter.drawText(spot, Qt::AlignCenter, QString::number(index + 1));
        }
        x += circle + afterCircle;
        // The number may have left its own font in the painter, and the baseline below is reckoned
        // for this one.
        painter.setFont(DS::body);
        painter.setPen(index > current ? DS::textSecondary : DS::textPrimary);
        painter.drawText(QPointF(x, Paint::baseline(spot, metrics)), steps[index]);
        x += std::ceil(metrics.horizontalAdvance(steps[index])) + stepGap;
        if (index + 1 < steps.size())
            painter.fillRect(Paint::onPixels(painter, QRectF(x, circle / 2.0, line, 1)), DS::lineStrong);
        x += line + stepGap;
    }
}
