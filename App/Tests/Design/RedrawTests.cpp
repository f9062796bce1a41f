/*
 * Checks that a first draw comes without any change, and that five changes in a row lead to a
 * single draw once events are processed.
 */
#include "Design/Redraw.h"

#include <gtest/gtest.h>

TEST(Redraw, DrawsOncePerTurn) {
    QWidget widget;
    Observable model;
    int drawn = 0;
    auto* redraw = new Redraw(&widget, [&] { ++drawn; });
    redraw->watch(model);
    QApplication::processEvents();
    EXPECT_EQ(drawn, 1);
    for (int change = 0; change < 5; ++change) emit model.changed();
    EXPECT_EQ(drawn, 1);
    QApplication::processEvents();
    EXPECT_EQ(drawn, 2);
}
