#include "Components/StatusBadge.h"

#include <cmath>

#include "Design/Paint.h"

namespace {

constexpr DS::Font wordFont{12, QFont::DemiBold};
constexpr int badgeHeight = 22, padding = 8, symbolSide = 13, gap = 4;

// Digits count as the widest one, so that a countdown moves nothing beside it.
double widthOf(QString text) {
    for (QChar& character : text)
        if (character.isDigit()) character = u'0';
    return QFontMetricsF(wordFont).horizontalAdvance(text);
}

}  // namespace

StatusBadge::StatusBadge(const CardVisualState& state) {
    display(state);
}

void StatusBadge::display(const CardVisualState& next) {
    state = next;
    setText(state.word());
    update();
}

QSize StatusBadge::sizeHint() const {
    return {padding + symbolSide + gap + int(std::ceil(widthOf(text()))) + padding, badgeHeight};
}

void StatusBadge::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const DS::Color color = state.color();
    Paint::panel(painter, rect(), {.radius = badgeHeight / 2.0, .fill = color.faded(0.14)});
    state.symbol().paint(painter, QRectF(padding, 0, symbolSide, badgeHeight), color);
    painter.setFont(wordFont);
    painter.setPen(color);
    painter.drawText(QPointF(padding + symbolSide + gap, Paint::baseline(rect(), QFontMetricsF(wordFont))),
                     text());
}
