#pragma once

#include <QVariantAnimation>
#include <QWidget>

#include "Design/DS.h"

// A bar of two layers: copied, and on top of it verified.
class ProgressTrack : public QWidget {
    Q_OBJECT
public:
    explicit ProgressTrack(int height);
    void display(double copy, double verify = 0, bool failed = false);

    QSize sizeHint() const override { return {120, thickness}; }
    QSize minimumSizeHint() const override { return {20, thickness}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int thickness;
    QPointF shown;  // copied and verified, on their way to the target
    QPointF target;
    bool failed = false;
    QVariantAnimation motion;
};
