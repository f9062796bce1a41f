#pragma once

#include "Components/CardVisualState.h"
#include "Design/PaintedText.h"

// A card's state as a capsule with symbol and word.
class StatusBadge : public PaintedText {
    Q_OBJECT
public:
    explicit StatusBadge(const CardVisualState& state = {});
    void display(const CardVisualState& state);
    // At the left of a cell, in the middle of its height.
    static void paint(QPainter& painter, const QRect& cell, const CardVisualState& state);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    CardVisualState state;
};
