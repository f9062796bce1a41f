#pragma once

#include <QBasicTimer>
#include <QWidget>

#include "Design/DS.h"

// Turns while something goes on that has no measure. Still while it is hidden.
class Spinner : public QWidget {
    Q_OBJECT
public:
    explicit Spinner(int side = 14, DS::Color color = DS::textSecondary, DS::Color ring = DS::lineStrong);
    QSize sizeHint() const override { return {side, side}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    const int side;
    const DS::Color color, ring;
    int step = 0;
    QBasicTimer timer;
};
