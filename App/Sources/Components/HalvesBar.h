#pragma once

#include <QBasicTimer>
#include <QVariantAnimation>
#include <QWidget>

#include "Design/DS.h"

// The bar of a card: the left half fills while it is copied, the right half while everything is checked. A
// light moves over the half where work goes on. A thin bar of one colour shows the clip checks.
class HalvesBar : public QWidget {
    Q_OBJECT
public:
    enum class Kind { backup, clips };
    explicit HalvesBar(Kind kind);

    void display(double fraction, bool isWorking);
    QSize sizeHint() const override { return {200, kind == Kind::backup ? 14 : 8}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void updateTimer();

    Kind kind;
    double shown = 0;  // on its way to the target
    double target = 0;
    bool isWorking = false;
    QVariantAnimation motion;
    QBasicTimer sweep;
};
