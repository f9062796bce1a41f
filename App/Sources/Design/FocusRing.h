#pragma once

class QFocusEvent;
class QPainter;
class QRect;
class QWidget;

// Shows around a list that it has the keys, while one walks by keyboard: a click needs no sign of where it
// went.
class FocusRing {
public:
    void note(const QFocusEvent& event);  // the list gets the focus
    void paint(QPainter& painter, const QRect& box, const QWidget& list) const;

private:
    bool isReached = false;
};
