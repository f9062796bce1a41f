/*
 * Sends Return key presses to the page and counts the signals they raise, to prove that a key held
 * over from one step does not also set off the next.
 */
#include "DayClose/DayClosePage.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>

using Step = DayCloser::Step;

// The last sentence of the day must not flash by.
TEST(DayClosePage, AReturnKeyThatIsHeldGoesOneStepOnly) {
    DayClosePage page;
    int ejected = 0, startedOver = 0;
    QObject::connect(&page, &DayClosePage::ejectRequested, [&] { ++ejected; });
    QObject::connect(&page, &DayClosePage::startOverRequested, [&] { ++startedOver; });
    const auto press = [&](bool isHeld) {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {}, "\r", isHeld);
        QApplication::sendEvent(page.focusWidget(), &key);
    };
    page.display({.step = Step::wrapUp, .wrapUp = {.canEject = true}});
    page.show();
    press(false);
    EXPECT_EQ(ejected, 1);
    page.display({.step = Step::done});
    // The autorepeat flag marks this as the same press still held down, so the step that has just
    // appeared must ignore it.
    press(true);
    EXPECT_EQ(startedOver, 0);
    press(false);
    EXPECT_EQ(startedOver, 1);
}
