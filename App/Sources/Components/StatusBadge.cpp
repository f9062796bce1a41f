/*
 * Draws a state as a capsule, either as a widget or, through the static paint, in a cell that the
 * caller gives. The widget uses that same paint with its own rectangle, so both look alike. The
 * size hint and the painting share widthFor, which keeps the space asked for and the space used
 * equal.
 */
#include "Components/StatusBadge.h"

#include <cmath>

#include "Design/Paint.h"

namespace {

constexpr DS::Font wordFont{12, QFont::DemiBold};
constexpr int badgeHeight = 22, padding = 8, symbolSide = 13, gap = 4;

// Digits count as the widest one, so that a countdown moves nothing beside it.
int widthFor(QString text) {
    // "9:41" is measured as "0:00", and so is "1:11".
    for (QChar& character : text)
        if (character.isDigit()) character = u'0';
    const double width = QFontMetricsF(wordFont).horizontalAdvance(text);
    return padding + symbolSide + gap + int(std::ceil(width)) + padding;
}

}  // namespace

StatusBadge::StatusBadge(const CardVisualState& state) {
    display(state);
}

void StatusBadge::display(const CardVisualState& next) {
    state = next;
    // sizeHint measures this text, so it has to change along with the state.
    setText(state.word());
    update();
}

QSize StatusBadge::sizeHint() const {
    return {widthFor(text()), badgeHeight};
}

void StatusBadge::paint(QPainter& painter, const QRect& cell, const CardVisualState& state) {
    const DS::Color color = state.color();
    const QString word = state.word();
    // A cell 30 high leaves 4 above the capsule. A cell that is too narrow shortens the capsule
    // instead of letting it run over.
    const QRect box(cell.x(), cell.y() + (cell.height() - badgeHeight) / 2,
                    std::min(widthFor(word), cell.width()), badgeHeight);
    Paint::panel(painter, box, {.radius = badgeHeight / 2.0, .fill = color.faded(0.14)});
    state.symbol().paint(painter, QRectF(box.x() + padding, box.y(), symbolSide, badgeHeight), color);
    painter.setFont(wordFont);
    painter.setPen(color);
    const QFontMetricsF metrics(wordFont);
    // 8 + 13 + 4 = 25, the same parts that widthFor adds up.
    const int before = padding + symbolSide + gap;
    // The extra 1 keeps rounding from cutting a word that fits.
    painter.drawText(QPointF(box.x() + before, Paint::baseline(box, metrics)),
                     metrics.elidedText(word, Qt::ElideRight, box.width() - before - padding + 1));
}

void StatusBadge::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    paint(painter, rect(), state);
}
