#pragma once

#include <QObject>

#include "Support/Observable.h"

// Draws a widget again after what it watches has changed: at most once per turn of the event loop.
//
//     auto* redraw = new Redraw(this, [this] { display(driveRow(model)); });
//     redraw->watch(model.drives);
class Redraw : public QObject {
    Q_OBJECT
public:
    Redraw(QWidget* widget,
           std::function<void()> draw);  // belongs to the widget; draws for the first time soon

    void watch(const Observable& source);
    void request();

private:
    std::function<void()> draw;
    bool isDue = false;
};
