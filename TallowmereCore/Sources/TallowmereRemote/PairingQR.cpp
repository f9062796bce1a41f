/*
 * Turns an address into a QR image and keeps up to 20 results, which all threads share under one
 * lock.
 */
#include "TallowmereRemote/PairingQR.h"

#include <qrencode.h>

#include <QCache>

namespace {

constexpr int border = 4;  // modules

QImage draw(const QByteArray& text, int size) {
    // Version 0 lets the library pick the smallest symbol that holds the text; null means that it
    // made none.
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeString8bit(text.constData(), 0, QR_ECLEVEL_M), QRcode_free);
    if (!code) return {};
    const int width = code->width + 2 * border;
    QImage modules(width, width, QImage::Format_Grayscale8);
    modules.fill(Qt::white);
    for (int y = 0; y < code->width; ++y)
        for (int x = 0; x < code->width; ++x)
            if (code->data[y * code->width + x] & 1) modules.scanLine(y + border)[x + border] = 0;
    // A whole factor keeps the modules equally large: 41 modules with border give 164 pixels at
    // size 200 (factor 4) and 41 pixels at size 30 (factor 1).
    const int scaled = width * std::max(1, size / width);
    return modules.scaled(scaled, scaled, Qt::IgnoreAspectRatio, Qt::FastTransformation);
}

}  // namespace

QImage PairingQR::image(const QUrl& url, double size) {
    static std::mutex lock;
    static QCache<QByteArray, QImage> images(20);
    const QByteArray text = url.toEncoded();
    const QByteArray key = text + '#' + QByteArray::number(int(size));
    const std::lock_guard guard(lock);
    if (const QImage* known = images.object(key)) return *known;
    const QImage image = draw(text, int(size));
    // A failure isn't kept, so the next call tries again. The cache owns the copy that it is
    // given.
    if (!image.isNull()) images.insert(key, new QImage(image));
    return image;
}
