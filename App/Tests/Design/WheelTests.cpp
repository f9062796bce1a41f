/*
 * Sends wheel events to a combo box and a spin box under the application's look and checks that
 * neither takes them.
 */
#include <gtest/gtest.h>

#include <QComboBox>
#include <QSpinBox>
#include <QWheelEvent>

#include "Design/Look.h"

// Whoever scrolls a page changes nothing on it, whatever passes below the pointer.
TEST(Wheel, IsLeftToThePage) {
    Look::apply();
    QComboBox choice;
    choice.addItems({"A", "B", "C"});
    // A middle value, like the 5 below, so a step in either direction would show.
    choice.setCurrentIndex(1);
    QSpinBox number;
    number.setValue(5);

    for (QWidget* widget : std::initializer_list<QWidget*>{&choice, &number}) {
        widget->show();
        const QPointF middle = widget->rect().center();
        QWheelEvent wheel(middle, widget->mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(widget, &wheel);
        // Qt hands a wheel event that was not accepted on to the parent, which is how the page
        // gets to scroll.
        EXPECT_FALSE(wheel.isAccepted()) << widget->metaObject()->className();
        EXPECT_NE(widget->focusPolicy(), Qt::WheelFocus);
    }
    EXPECT_EQ(choice.currentIndex(), 1);
    EXPECT_EQ(number.value(), 5);
}
