// Shows a photo to the application, in a process of its own like the clips, since photos break decoders too:
//
//   PhotoHelper FILE SIZE
//
// Standard output gets the picture as MediaHelper's does: upright, and no longer than SIZE at any side.
#include <libheif/heif.h>
#include <libraw/libraw.h>

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <iostream>

#include "MediaHelper/Answers.h"
#include "MediaHelper/HelperStatus.h"
#include "MediaHelper/Limits.h"

namespace {

constexpr qint64 largestPhoto = 2'000'000'000;

QImage turned(const QImage& image, int degrees) {
    return degrees == 0 ? image : image.transformed(QTransform().rotate(degrees));
}

// Left to itself, Qt also reads drawings, whatever the name says, and these can make it open other files.
QByteArray commonFormat(QIODevice& file) {
    const QByteArray start = file.peek(4);
    return start.startsWith("\xFF\xD8") ? "jpeg" : start == "\x89PNG" ? "png" : "tiff";
}

// JPEG, PNG or TIFF. The decoder is much faster when it need not give the full size.
QImage readCommon(QIODevice& file, int size) {
    QImageReader reader(&file, commonFormat(file));
    reader.setAutoDetectImageFormat(false);
    reader.setAutoTransform(true);
    if (const QSize own = reader.size(); std::max(own.width(), own.height()) > size)
        reader.setScaledSize(own.scaled(size, size, Qt::KeepAspectRatio));
    return reader.read();
}

// The smaller picture that cameras put beside the large one is enough when it is large enough.
QImage readHEIF(const QByteArray& content, int size) {
    heif_context* context = heif_context_alloc();
    heif_image_handle* photo = nullptr;
    heif_image* pixels = nullptr;
    if (heif_context_read_from_memory_without_copy(context, content.constData(), size_t(content.size()),
                                                   nullptr)
                .code != heif_error_Ok ||
        heif_context_get_primary_image_handle(context, &photo).code != heif_error_Ok)
        return {};
    heif_item_id small = 0;
    heif_image_handle* thumbnail = nullptr;
    if (heif_image_handle_get_list_of_thumbnail_IDs(photo, &small, 1) == 1 &&
        heif_image_handle_get_thumbnail(photo, small, &thumbnail).code == heif_error_Ok &&
        std::max(heif_image_handle_get_width(thumbnail), heif_image_handle_get_height(thumbnail)) >= size)
        photo = thumbnail;
    if (heif_decode_image(photo, &pixels, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr).code !=
        heif_error_Ok)
        return {};
    int line = 0;
    const uint8_t* bytes = heif_image_get_plane_readonly(pixels, heif_channel_interleaved, &line);
    return QImage(bytes, heif_image_get_width(pixels, heif_channel_interleaved),
                  heif_image_get_height(pixels, heif_channel_interleaved), line, QImage::Format_RGBA8888)
        .copy();
}

// Cameras put a finished picture into their raw photos.
QImage readRaw(const QString& path, int size) {
    LibRaw raw;
    if (raw.open_file(QFile::encodeName(path).constData()) != LIBRAW_SUCCESS ||
        raw.unpack_thumb() != LIBRAW_SUCCESS)
        return {};
    const libraw_thumbnail_t& preview = raw.imgdata.thumbnail;
    QByteArray content(preview.thumb, qsizetype(preview.tlength));
    QImage image;
    if (preview.tformat == LIBRAW_THUMBNAIL_JPEG) {
        QBuffer buffer(&content);
        buffer.open(QIODevice::ReadOnly);
        const bool isTurned =
            QImageReader(&buffer, "jpeg").transformation() != QImageIOHandler::TransformationNone;
        buffer.seek(0);
        image = readCommon(buffer, size);
        if (isTurned) return image;
    } else if (preview.tformat == LIBRAW_THUMBNAIL_BITMAP &&
               content.size() >= qsizetype(preview.twidth) * preview.theight * 3) {
        image = QImage(reinterpret_cast<const uchar*>(content.constData()), preview.twidth, preview.theight,
                       preview.twidth * 3, QImage::Format_RGB888)
                    .copy();
    }
    const int flip = raw.imgdata.sizes.flip;
    return turned(image, flip == 3 ? 180 : flip == 5 ? 270 : flip == 6 ? 90 : 0);
}

QImage read(const QString& path, int size) {
    // A link on a card can lead anywhere, and a pipe never ends.
    if (const QFileInfo info(path); info.isSymLink() || !info.isFile()) return {};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    const QByteArray start = file.peek(12);
    if (start.mid(4, 4) == "ftyp" && start.mid(8) != "crx ")  // Canon's raw photos begin in the same way
        return file.size() <= largestPhoto ? readHEIF(file.readAll(), size) : QImage();
    const QString type = path.section(u'.', -1).toLower();
    static const QStringList common{"jpg", "jpeg", "png", "tif", "tiff"};
    if (common.contains(type)) return readCommon(file, size);
    return readRaw(path, size);
}

}  // namespace

int main(int argc, char** argv) {
    const int size = argc == 3 ? std::atoi(argv[2]) : 0;
    if (size <= 0) {
        std::cerr << "usage: PhotoHelper FILE SIZE\n";
        return helperBadRequest;
    }
    endWithApplication();
    limitMemory(4);
    QImageReader::setAllocationLimit(0);  // that one is enough
    QImage image = read(QFile::decodeName(argv[1]), size);
    if (image.isNull()) return helperNoMedia;
    if (std::max(image.width(), image.height()) > size)
        image = image.scaled(size, size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    image = image.convertToFormat(QImage::Format_RGBX8888);
    writeLine({{"picture", {{"width", image.width()}, {"height", image.height()}}},
               {"bytes", image.sizeInBytes()}});
    writeBytes(image.constBits(), size_t(image.sizeInBytes()));
    std::_Exit(helperDone);
}
