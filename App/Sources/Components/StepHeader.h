/*
 * Declares a painted row of steps whose current place is moved by display.
 */
#pragma once

#include "Design/PaintedText.h"

// Where one is in a fixed list of steps.
class StepHeader : public PaintedText {
    Q_OBJECT
    Q_PROPERTY(QStringList steps MEMBER steps)
public:
    explicit StepHeader(const QStringList& steps, int current = 0);
    void display(int current);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QStringList steps;
    // Counted from 0; with steps.size() all steps show as done.
    int current;
};
