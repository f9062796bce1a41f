/*
 * Sends mouse events to two buttons and a plain widget, to prove that a double click which starts
 * on one button does not press another. Two quick clicks on the same button both count, and so do
 * single clicks on different buttons.
 */
#include "Design/DoubleClicks.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QPushButton>

// The second press of a double click comes as an event of its own.
TEST(DoubleClicks, PressNoSecondButton) {
    DoubleClicks::keepToOneButton();
    QWidget page;
    auto *first = new QPushButton(&page), *next = new QPushButton(&page);
    auto* text = new QWidget(&page);
    page.show();
    int firstPressed = 0, nextPressed = 0;
    QObject::connect(first, &QPushButton::clicked, [&] { ++firstPressed; });
    QObject::connect(next, &QPushButton::clicked, [&] { ++nextPressed; });
    const auto click = [](QWidget* widget, QEvent::Type press = QEvent::MouseButtonPress) {
        const QPointF middle = widget->rect().center();
        // Qt sends MouseButtonDblClick in place of the second press, and a button takes it as a
        // press. The release that follows is what raises clicked.
        for (const QEvent::Type type : {press, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, middle, widget->mapToGlobal(middle), Qt::LeftButton,
                              type == press ? Qt::LeftButton : Qt::NoButton, {});
            QApplication::sendEvent(widget, &event);
        }
    };

    click(first);
    click(first, QEvent::MouseButtonDblClick);
    EXPECT_EQ(firstPressed, 2);
    click(next);  // soon, but at another place
    EXPECT_EQ(nextPressed, 1);
    // The first press met no button, so the second one is the first that a button gets and has to
    // count.
    click(text);
    click(next, QEvent::MouseButtonDblClick);
    EXPECT_EQ(nextPressed, 2);
    click(first);
    click(next, QEvent::MouseButtonDblClick);
    EXPECT_EQ(nextPressed, 2);
    click(first);
    // The button may be gone by the second press, for instance when its click changed the page.
    // The press must still not reach the next button.
    delete first;
    click(next, QEvent::MouseButtonDblClick);
    EXPECT_EQ(nextPressed, 2);
}
