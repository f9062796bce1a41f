/*
 * Paints labels into images and asks for their heights, to check that the text stands on the
 * baseline the label reports and keeps to its number of lines.
 */
#include "Design/Label.h"

#include <gtest/gtest.h>

TEST(Label, StandsOnItsBaseline) {
    for (const DS::Font font : {DS::display, DS::body, DS::dataSmall})
        for (const auto fit : {Label::Fit::line, Label::Fit::wrapped}) {
            Label label(u"HHH"_s, font, DS::textPrimary, fit);
            label.setFixedSize(200, 50);
            QImage image(200, 50, QImage::Format_ARGB32_Premultiplied);
            image.fill(Qt::transparent);
            // Leaving out the window background keeps the image transparent, so whatever is opaque
            // is ink.
            label.render(&image, QPoint(), QRegion(), QWidget::DrawChildren);
            int lowest = 0;  // row that has ink
            for (int y = 0; y < image.height(); ++y)
                for (int x = 0; x < image.width(); ++x)
                    if (qAlpha(image.pixel(x, y)) > 128) lowest = y;
            // An H has no part below the baseline. Rows count from 0, so the baseline lies one
            // below the lowest row with ink.
            EXPECT_EQ(lowest + 1, label.baseline());
        }
}

TEST(Label, ShortensTheLastOfItsLines) {
    Label label(u"A clip with a name that is much too long.mov"_s, DS::body, DS::textPrimary,
                Label::Fit::wrapped);
    // At this width the text fits on one line, which gives the unit for the heights below.
    const int line = label.heightForWidth(1000);
    EXPECT_GT(label.heightForWidth(100), 2 * line);
    label.setMostLines(2);
    EXPECT_EQ(label.heightForWidth(100), 2 * line);
    EXPECT_EQ(label.heightForWidth(1000), line);
}
