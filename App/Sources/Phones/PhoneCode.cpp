/*
 * Paints a link as a QR code, or an empty panel while there is no link or the code is covered.
 * display() keeps what to show and asks for a repaint; paintEvent() makes the image anew from it
 * each time.
 */
#include "Phones/PhoneCode.h"

#include "Design/DS.h"
#include "Design/Fmt.h"
#include "Design/Paint.h"
#include "Design/Spinner.h"
#include "TallowmereRemote/PairingQR.h"

namespace {
constexpr int side = 180;
}

PhoneCode::PhoneCode() : spinner(new Spinner(24)) {
    setFixedSize(side, side);
    auto* box = new QVBoxLayout(this);
    box->addWidget(spinner, 0, Qt::AlignCenter);
    setAccessibleName(ui(u"QR-Code"_s, u"QR code"_s));
}

void PhoneCode::display(const std::optional<QUrl>& link, bool covered) {
    // A call that changes nothing costs no repaint, as the code would be drawn again.
    if (shown == link && isCovered == covered) return;
    shown = link;
    isCovered = covered;
    spinner->setVisible(!link);
    update();
}

void PhoneCode::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QRectF box = rect();
    if (!shown || isCovered) return Paint::panel(painter, box, {.radius = 8, .fill = DS::bgInset});
    Paint::panel(painter, box, {.radius = 8, .fill = Qt::white});
    // Its modules are whole pixels of the screen, so that their edges are sharp.
    QImage code = PairingQR::image(*shown, side * devicePixelRatioF());
    // On a screen with ratio 2 the code is asked for at 360 pixels; this has them drawn in 180
    // units, not 360.
    code.setDevicePixelRatio(devicePixelRatioF());
    const QSizeF size = code.deviceIndependentSize();
    painter.setCompositionMode(QPainter::CompositionMode_Darken);  // its white border would fill the corners
    painter.drawImage(
        Paint::onPixels(painter, QRectF(box.center() - QPointF(size.width(), size.height()) / 2, size))
            .topLeft(),
        code);
}
