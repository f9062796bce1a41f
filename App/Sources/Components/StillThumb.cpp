/*
 * Shows a picture from a file in a 16:9 frame and reads it only when the thumb is first painted
 * with that path. The work queue gets copies of the path and size, and the image comes back to the
 * main thread, which alone touches the widget. Until then, or if reading fails, a film symbol
 * fills the place.
 */
#include "Components/StillThumb.h"

#include <QImageReader>
#include <QPainterPath>
#include <QPointer>

#include "Design/Paint.h"
#include "Design/Symbol.h"
#include "Support/MainThread.h"
#include "Support/WorkQueue.h"

namespace {

// Pictures may lie on a drive that is slow or hangs, so the main thread never reads them.
WorkQueue& reader() {
    // Never deleted, so no destructor runs at exit while a read may still hang.
    static WorkQueue* const queue = new WorkQueue(u"tallowmere.stills"_s);
    return *queue;
}

QImage read(const QString& file, int widest) {
    QImageReader image(file);
    // The limit holds for both sides: with 320, a picture of 6000 x 4000 is read as 320 x 213. A
    // size that the reader can't tell is invalid and leaves the picture unscaled.
    if (image.size().width() > widest)
        image.setScaledSize(image.size().scaled(widest, widest, Qt::KeepAspectRatio));
    return image.read();
}

}  // namespace

StillThumb::StillThumb() {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void StillThumb::display(const std::optional<QString>& next, bool isDefective) {
    defective = isDefective;
    update();
    if (next == path) return;
    path = next;
    // Dropped at once, so that the old picture does not stand for the new file.
    picture = QPixmap();
    isRead = false;
}

void StillThumb::readPicture() {
    // Set before the result is there, or each repaint would queue another read. A failed read is
    // not repeated for the same path either.
    isRead = true;
    // In device pixels: 200 wide at a ratio of 2 reads 400.
    const int widest = int(std::max(width(), 160) * devicePixelRatioF());
    reader().async([file = *path, widest, thumb = QPointer(this)] {
        const QImage image = read(file, widest);
        MainThread::post([file, thumb, image] {
            // By now the thumb may be gone or show another file, and then the image is dropped.
            if (!thumb || thumb->path != file) return;
            thumb->picture = QPixmap::fromImage(image);
            thumb->update();
        });
    });
}

void StillThumb::paintEvent(QPaintEvent*) {
    if (path && !isRead) readPicture();
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const QSizeF size = QSizeF(16, 9).scaled(this->size(), Qt::KeepAspectRatio);
    const QRectF frame =
        Paint::onPixels(painter, {{(width() - size.width()) / 2, (height() - size.height()) / 2}, size});
    if (picture.isNull()) {
        Paint::panel(painter, frame, {.radius = 4, .fill = DS::bgInset});
        const double side = std::min(24.0, frame.height() / 2);
        Symbol(Symbol::film)
            .paint(painter, {frame.center() - QPointF(side, side) / 2, QSizeF(side, side)}, DS::textTertiary);
    } else {
        QPainterPath corners;
        corners.addRoundedRect(frame, 4, 4);
        painter.setClipPath(corners);
        // Fills the frame: what stands over is cut.
        const QSizeF part = size.scaled(picture.size(), Qt::KeepAspectRatio);
        // Centres the cut: of 400 x 300 the part is 400 x 225, and 37.5 is lost above and below.
        const QPointF from((picture.width() - part.width()) / 2, (picture.height() - part.height()) / 2);
        painter.drawPixmap(frame, picture, {from, part});
        // Otherwise the rounded clip would also cut the border below.
        painter.setClipping(false);
    }
    if (defective) Paint::panel(painter, frame, {.radius = 4, .line = DS::error, .width = 2});
}
