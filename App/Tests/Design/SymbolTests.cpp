/*
 * Draws symbols and badges into small images and counts the painted pixels, so a value of either
 * enum for which nothing is drawn makes a test fail.
 */
#include "Design/Symbol.h"

#include <gtest/gtest.h>

#include <QMetaEnum>

namespace {

// How much of the box is painted, in one colour only.
int paintedPixels(Symbol symbol, double scale) {
    // At scale 2 the image has 48 by 48 pixels, while the symbol is still painted into a box of 24
    // by 24.
    QImage image(QSize(24, 24) * scale, QImage::Format_ARGB32);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    symbol.paint(painter, {0, 0, 24, 24}, Qt::red);
    painter.end();
    int count = 0;
    // Only nearly opaque pixels count, because the soft edges would blur the check of the colour.
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (const QColor color = image.pixelColor(x, y); color.alpha() > 200) {
                EXPECT_GT(color.red(), 250);
                EXPECT_LT(color.green(), 5);
                ++count;
            }
    return count;
}

}  // namespace

TEST(Symbol, EveryOneIsDrawn) {
    const auto drawings = QMetaEnum::fromType<Symbol::Drawing>();
    // The loop goes by the enum itself, so a new drawing is tested without a change here. The
    // first value is left out.
    for (int index = 1; index < drawings.keyCount(); ++index)
        EXPECT_GT(paintedPixels(Symbol::Drawing(drawings.value(index)), 1), 10) << drawings.key(index);
    // The count without a badge, at the same scale, so the pixels above it come from the badge.
    const int plain = paintedPixels(Symbol::plus, 2);
    const auto badges = QMetaEnum::fromType<Symbol::Badge>();
    for (int index = 1; index < badges.keyCount(); ++index)
        EXPECT_GT(paintedPixels({Symbol::plus, Symbol::Badge(badges.value(index))}, 2), plain + 100)
            << badges.key(index);
}
