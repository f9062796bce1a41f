#pragma once

#include <QFrame>

// A line between areas, one pixel wide.
class Hairline : public QFrame {
    Q_OBJECT
public:
    explicit Hairline(Qt::Orientation orientation);
};
