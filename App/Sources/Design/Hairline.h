#pragma once

#include <QWidget>

// A line between areas, one pixel wide. It is all background: at 125 %, a line that is drawn can miss the one
// pixel that it has.
class Hairline : public QWidget {
    Q_OBJECT
public:
    explicit Hairline(Qt::Orientation orientation);
};
