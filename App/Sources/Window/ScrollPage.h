#pragma once

#include <QScrollArea>

class QVBoxLayout;

// A page that scrolls: a column of sections, as wide as the window.
class ScrollPage : public QScrollArea {
    Q_OBJECT
public:
    ScrollPage();
    QVBoxLayout* sections() const { return column; }
    void setRoomBelow(int height);  // for what floats over the page's lower end

private:
    QVBoxLayout* whole;
    QVBoxLayout* column;
};
