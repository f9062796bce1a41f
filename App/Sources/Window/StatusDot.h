#pragma once

#include <QWidget>

#include "Design/DS.h"

// A filled circle in the colour of a state, beside its word.
class StatusDot : public QWidget {
    Q_OBJECT
public:
    explicit StatusDot(int side);
    void display(DS::Color color);
    QSize sizeHint() const override { return {side, side}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int side;
    DS::Color color = DS::idle;
};
