#pragma once

#include <QWidget>

#include "Components/CardVisualState.h"

// A card's state as a capsule with symbol and word.
class StatusBadge : public QWidget {
    Q_OBJECT
public:
    explicit StatusBadge(const CardVisualState& state = {});
    void display(const CardVisualState& state);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    CardVisualState state;
};
