/*
 * Filters the events of the whole application: each press on a widget is remembered, and a double
 * click that lands on another button than the press is swallowed.
 */
#include "Design/DoubleClicks.h"

#include <QAbstractButton>
#include <QApplication>

void DoubleClicks::keepToOneButton() {
    static DoubleClicks filter;
    qApp->installEventFilter(&filter);
}

bool DoubleClicks::eventFilter(QObject* receiver, QEvent* event) {
    const bool isPress = event->type() == QEvent::MouseButtonPress;
    if (!receiver->isWidgetType() || (!isPress && event->type() != QEvent::MouseButtonDblClick)) return false;
    const bool isButton = qobject_cast<QAbstractButton*>(receiver);
    // wasButton is kept apart because the first button may be deleted by now. Then pressed is
    // null, differs from the receiver, and the click is still swallowed.
    if (!isPress) return isButton && wasButton && receiver != pressed;
    pressed = receiver;
    wasButton = isButton;
    return false;
}
