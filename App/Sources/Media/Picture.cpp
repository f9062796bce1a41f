/*
 * Draws a file into a box: first a rounded panel, then the picture fitted into it, or a sign for
 * the kind of file as long as the picture is null. The caller decides through isAwaited how strong
 * that sign is.
 */
#include "Media/Picture.h"

#include <QPainterPath>

#include "Design/Paint.h"
#include "Design/Symbol.h"

namespace {

Symbol symbolOf(BrowseEntry::Kind kind) {
    using Kind = BrowseEntry::Kind;
    // There is no default, so compilers can warn when a kind is added. Video and raw leave the
    // switch and get the film.
    switch (kind) {
        case Kind::folder:
            return Symbol::folder;
        case Kind::audio:
            return Symbol::sound;
        case Kind::image:
            return Symbol::photo;
        case Kind::sidecar:
        case Kind::other:
            return Symbol::document;
        case Kind::video:
        case Kind::raw:
            break;
    }
    return Symbol::film;
}

}  // namespace

void Picture::paint(QPainter& painter, const QRectF& box, BrowseEntry::Kind kind, double radius) const {
    const QRectF frame = Paint::onPixels(painter, box);
    Paint::panel(painter, frame, {.radius = radius, .fill = DS::bgInset});
    if (pixmap.isNull()) {
        // A third of the height, at most 32: a box 60 high gets a sign of 20, one 120 high gets
        // 32.
        const double side = std::min(32.0, frame.height() / 3);
        // Fainter while a picture may come: hundreds of turning signs would only distract.
        symbolOf(kind).paint(painter, {frame.center() - QPointF(side, side) / 2, QSizeF(side, side)},
                             DS::textTertiary.faded(isAwaited ? 0.4 : 1));
        return;
    }
    // The clip and the render hints would otherwise stay on the caller's painter and cut off what
    // it draws next.
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    QPainterPath corners;
    corners.addRoundedRect(frame, radius, radius);
    painter.setClipPath(corners);
    // Fits the whole picture in and crops nothing: 1920 × 1080 in a frame of 160 × 160 becomes 160
    // × 90, with 35 of panel above and below. The corners are those of the frame, so such a
    // picture keeps its own square ones.
    QRectF place(QPointF(), QSizeF(pixmap.size()).scaled(frame.size(), Qt::KeepAspectRatio));
    place.moveCenter(frame.center());
    painter.drawPixmap(place, pixmap, pixmap.rect());
    painter.restore();
}
