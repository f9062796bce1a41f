/*
 * Turns SVG drawings into tinted pixmaps and paints them. Symbol::paint works out the size in real
 * pixels and asks the pixmap cache; on a miss, stencil lays drawing and badge over each other and
 * the colour is poured into the result. Icons go the same way, through an engine that calls
 * Symbol::paint whenever Qt wants the icon.
 */
#include "Design/Symbol.h"

#include <QIconEngine>
#include <QMetaEnum>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <cmath>

#include "Design/Paint.h"

namespace {

template <class Enum>
QString file(Enum value) {
    // The file is found by the enumerator's own name, so renaming one means renaming its drawing.
    return u":/symbols/%1.svg"_s.arg(QLatin1String(QMetaEnum::fromType<Enum>().valueToKey(int(value))));
}

// The drawings are black. What is white in them cuts a hole, so that a sign can stand in a filled shape.
QImage stencil(const QStringList& files, int side) {
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    for (const QString& name : files) QSvgRenderer(name).render(&painter, QRectF(0, 0, side, side));
    painter.end();
    for (int y = 0; y < side; ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        // Colours are premultiplied, so red is never above alpha. Opaque black gives 255 - 0 = 255
        // and stays; opaque white gives 255 - 255 = 0 and becomes a hole.
        for (int x = 0; x < side; ++x) line[x] = qRgba(0, 0, 0, qAlpha(line[x]) - qRed(line[x]));
    }
    return image;
}

class Engine : public QIconEngine {
public:
    Engine(Symbol symbol, DS::Color color) : symbol(symbol), color(color) {}

    void paint(QPainter* painter, const QRect& box, QIcon::Mode mode, QIcon::State) override {
        symbol.paint(*painter, box, mode == QIcon::Disabled ? DS::textTertiary : color);
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        QPixmap pixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        return pixmap;
    }
    QIconEngine* clone() const override { return new Engine(*this); }

private:
    Symbol symbol;
    DS::Color color;
};

}  // namespace

void Symbol::paint(QPainter& painter, const QRectF& box, const QColor& color) const {
    if (drawing == none) return;
    // Painted at the screen's real pixels, and set on whole ones.
    const QTransform toScreen = painter.deviceTransform();
    // The length of the transformed x axis, which stays right when the painter is turned, where
    // m11 alone would be 0.
    const double scale = std::hypot(toScreen.m11(), toScreen.m12());
    const int side = int(std::round(std::min(box.width(), box.height()) * scale));
    if (side <= 0) return;
    // Holds all that the pixels depend on, so a new colour or scale gets its own entry.
    const QString key = u"symbol/%1/%2/%3/%4"_s.arg(drawing).arg(int(badge)).arg(side).arg(color.rgba());
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        QStringList files{file(drawing)};
        // Drawing and Badge share names such as "check"; the prefix leads to "badge-check.svg"
        // instead.
        if (badge != Badge::none) files += file(badge).replace(u"symbols/"_s, u"symbols/badge-"_s);
        QImage image = stencil(files, side);
        QPainter tint(&image);
        // SourceIn keeps the stencil's alpha and takes only the colour from the fill.
        tint.setCompositionMode(QPainter::CompositionMode_SourceIn);
        tint.fillRect(image.rect(), color);
        tint.end();
        pixmap = QPixmap::fromImage(image);
        QPixmapCache::insert(key, pixmap);
    }
    // Back from the rounded pixels, so that the pixmap is not stretched: 15 at scale 1.5 is 23
    // pixels, thus 15.33 long.
    const double length = side / scale;
    const QRectF square(box.center() - QPointF(length, length) / 2, QSizeF(length, length));
    painter.drawPixmap(Paint::onPixels(painter, square), pixmap, pixmap.rect());
}

QIcon Symbol::icon(DS::Color color) const {
    return QIcon(new Engine(*this, color));
}
