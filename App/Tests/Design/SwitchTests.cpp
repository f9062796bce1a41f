/*
 * Paints a switch with and without the keyboard focus, on and off, and expects the images to
 * differ.
 */
#include "Design/Switch.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QStyleOptionButton>

#include "Design/Look.h"

// Who uses the keyboard has to see which switch the space key will turn.
TEST(Switch, ShowsTheFocusOnAndOff) {
    Look::apply();
    const Switch control;
    const auto painted = [&](QStyle::State state) {
        QImage image(control.sizeHint(), QImage::Format_ARGB32);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        QStyleOptionButton option;
        // The style is called directly with a hand-made option, so no window has to be shown or
        // active.
        option.rect = image.rect();
        option.state = QStyle::State_Enabled | state;
        control.style()->drawControl(QStyle::CE_CheckBox, &option, &painter, &control);
        return image;
    };
    // A style may draw the focus only when it came by the keyboard, so both flags are set
    // together.
    const auto focus = QStyle::State_HasFocus | QStyle::State_KeyboardFocusChange;
    for (const auto state : {QStyle::State_On, QStyle::State_Off})
        EXPECT_NE(painted(state | focus), painted(state));
}
