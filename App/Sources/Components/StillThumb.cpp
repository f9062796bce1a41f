#include "Components/StillThumb.h"

#include <QPainterPath>

#include "Design/Paint.h"
#include "Design/Symbol.h"

StillThumb::StillThumb() {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void StillThumb::display(const std::optional<QString>& next, bool isDefective) {
    if (next != path) picture = next ? QPixmap(*next) : QPixmap();
    path = next;
    defective = isDefective;
    update();
}

void StillThumb::paintEvent(QPaintEvent*) {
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
        const QPointF from((picture.width() - part.width()) / 2, (picture.height() - part.height()) / 2);
        painter.drawPixmap(frame, picture, {from, part});
        painter.setClipping(false);
    }
    if (defective) Paint::panel(painter, frame, {.radius = 4, .line = DS::error, .width = 2});
}
