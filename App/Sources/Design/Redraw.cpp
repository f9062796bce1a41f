/*
 * Gathers change signals into one queued call of the drawing function.
 */
#include "Design/Redraw.h"

#include <QWidget>

Redraw::Redraw(QWidget* widget, std::function<void()> draw) : QObject(widget), draw(std::move(draw)) {
    request();
}

void Redraw::watch(const Observable& source) {
    connect(&source, &Observable::changed, this, &Redraw::request);
}

void Redraw::request() {
    // Further requests end here until the queued call runs. That clears the flag before it draws,
    // so a change made while drawing queues another turn.
    if (std::exchange(isDue, true)) return;
    const auto now = [this] {
        isDue = false;
        draw();
    };
    QMetaObject::invokeMethod(this, now, Qt::QueuedConnection);
}
