#pragma once

#include <QScrollArea>
#include <functional>

class QVBoxLayout;

// A page that scrolls: a column of sections, as wide as the window.
class ScrollPage : public QScrollArea {
    Q_OBJECT
public:
    ScrollPage();
    QVBoxLayout* sections() const { return column; }

    // Changes what the page shows. The field in which somebody types stays where it is on the screen, also
    // when something comes or goes above it.
    void change(const std::function<void()>& contents);

private:
    QVBoxLayout* column;
};
