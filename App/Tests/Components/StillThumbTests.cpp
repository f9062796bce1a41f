/*
 * Loads a picture into a thumbnail and compares one pixel of the rendered widget before, during
 * and after.
 */
#include "Components/StillThumb.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"

namespace {

QColor middle(StillThumb& thumb) {
    // Delivers pending events first, since a finished load may still be waiting in the queue.
    QApplication::processEvents();
    return thumb.grab().toImage().pixelColor(80, 60);
}

}  // namespace

TEST(StillThumb, ShowsThePictureOnceItIsRead) {
    const TemporaryFolder folder;
    const QString file = folder.path(u"still.png"_s);
    QImage image(320, 180, QImage::Format_RGB32);
    image.fill(Qt::green);
    ASSERT_TRUE(image.save(file));
    StillThumb thumb;
    thumb.resize(160, 90);
    thumb.display(folder.path(u"missing.png"_s), false);
    // A missing file gives the reference colour, which must return once no picture is set.
    const QColor placeholder = middle(thumb);
    thumb.display(file, false);
    EXPECT_TRUE(eventually([&] { return middle(thumb) == QColor(Qt::green); }));
    thumb.display(std::nullopt, false);
    EXPECT_EQ(middle(thumb), placeholder);
}
