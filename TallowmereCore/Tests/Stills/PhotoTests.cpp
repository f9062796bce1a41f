/*
 * Checks the small pictures that the media helper makes of photos. The test image is red above
 * green, so size and colours together show whether a photo was scaled and turned correctly. Raw
 * photos are put together byte by byte as TIFF files, because the turn has to be told in two
 * places. Files that are broken or lead elsewhere must give a null image.
 */
#include <gtest/gtest.h>

#include <QBuffer>
#include <QFile>
#include <map>

#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Metadata/MediaHelper.h"

namespace {

// Red above green.
QImage striped(int width, int height) {
    QImage image(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.setPixel(x, y, y < height / 2 ? 0xFFFF0000 : 0xFF00FF00);
    return image;
}

// The parts of a TIFF file, whose entries are lists of numbers.
class Directory {
public:
    // A second call with the same tag replaces the first.
    void add(quint16 tag, quint16 type, const QList<quint32>& values) { entries[tag] = {type, values}; }
    // The offset is the place of this directory in the file, needed because entries point to their
    // data from the start of the file. The layout is 2 bytes for the count, 12 for each entry, 4
    // for the next directory and then the data.
    QByteArray bytes(quint32 offset) const {
        QByteArray head, data;
        number(head, quint32(entries.size()), 2);
        for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
            const auto& [type, values] = *entry;
            const int size = type == 4 ? 4 : type == 3 ? 2 : 1;
            QByteArray list;
            for (const quint32 value : values) number(list, value, size);
            number(head, entry.key(), 2);
            number(head, type, 2);
            number(head, quint32(values.size()), 4);
            // Up to four bytes fit into the entry itself; longer lists go behind the directory.
            // With 16 entries at offset 8 the data starts at 8 + 2 + 192 + 4 = 206.
            if (list.size() > 4) {
                number(head, offset + 2 + 12 * quint32(entries.size()) + 4 + quint32(data.size()), 4);
                data += list;
            } else {
                head += list.leftJustified(4, 0);
            }
        }
        // Four zeros say that no directory follows.
        return head + QByteArray(4, 0) + data;
    }

private:
    static void number(QByteArray& bytes, quint32 value, int size) {
        // Lowest byte first, as the II at the head of the file promises: 0x0102 in two bytes
        // becomes 02 01.
        for (int i = 0; i < size; ++i) bytes += char(value >> (8 * i));
    }
    // The map keeps the tags in rising order, which TIFF demands, whatever the order of the calls.
    QMap<quint16, std::pair<quint16, QList<quint32>>> entries;
};

QList<quint32> letters(const QByteArray& text) {
    // The closing 0 is part of a text in TIFF and counts in its length, so Maker has 6 values.
    return QList<quint32>(text.begin(), text.end()) << 0;
}

// A raw photo that was taken upright, with the camera's own picture in it, which may tell that itself.
QByteArray rawPhoto(bool previewTells) {
    QBuffer preview;
    striped(800, 600).save(&preview, "jpeg");
    // A block of Exif data whose single entry is the orientation 6. Its length of 0x22 covers the
    // 34 bytes behind the marker.
    const char turned[] =
        "\xFF\xE1\0\x22"
        "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0";
    // Goes right behind the two bytes that open a JPEG file. The zero that ends the literal is
    // left out.
    if (previewTells) preview.buffer().insert(2, turned, sizeof turned - 1);
    // Padded to an even length, so that the raw pixels behind it start at an even offset.
    const QByteArray picture = preview.data() + QByteArray(preview.size() % 2, 0), pixels(64 * 48 * 2, 16);
    // Takes the place of the raw directory and the place where the picture starts. The first
    // directory describes the camera's picture, the second the raw pixels.
    const auto build = [&](quint32 second, quint32 behind) {
        Directory first, raw;
        for (const auto& [tag, value] : std::map<quint16, quint32>{{256, 800}, {257, 600}, {278, 600}})
            first.add(tag, 4, {value});
        first.add(254, 4, {1});
        first.add(258, 3, {8, 8, 8});
        first.add(259, 3, {7});
        first.add(262, 3, {6});
        first.add(271, 2, letters("Maker"));
        first.add(272, 2, letters("Camera"));
        first.add(273, 4, {behind});
        first.add(274, 3, {6});  // to be turned to the right
        first.add(277, 3, {3});
        first.add(279, 4, {quint32(preview.size())});
        first.add(330, 4, {second});
        first.add(50706, 1, {1, 4, 0, 0});
        first.add(50708, 2, letters("Maker Camera"));
        for (const auto& [tag, value] : std::map<quint16, quint32>{{254, 0}, {256, 64}, {257, 48}, {278, 48}})
            raw.add(tag, 4, {value});
        for (const auto& [tag, value] :
             std::map<quint16, quint32>{{258, 16}, {259, 1}, {262, 32803}, {277, 1}})
            raw.add(tag, 3, {value});
        raw.add(273, 4, {behind + quint32(picture.size())});
        raw.add(279, 4, {quint32(pixels.size())});
        raw.add(33421, 3, {2, 2});
        raw.add(33422, 1, {0, 1, 1, 2});
        return std::pair(first.bytes(8), raw.bytes(second));
    };
    // The first run is made just for the sizes, which do not depend on the offsets filled in. They
    // put the raw directory at 8 + 230 = 238 and the picture at 238 + 150 = 388; the second run
    // writes those numbers.
    const auto [first, raw] = build(0, 0);
    const auto second = quint32(8 + first.size());
    const auto [head, rest] = build(second, second + quint32(raw.size()));
    return QByteArray("II*\0\x08\0\0\0", 8) + head + rest + picture + pixels;
}

void expectColour(const QImage& image, double x, double y, const QColor& colour) {
    // The place is given in parts of the width and height, so it suits any size. The tolerance
    // allows for what JPEG and HEIC lose.
    const QColor found = image.pixelColor(int(image.width() * x), int(image.height() * y));
    EXPECT_NEAR(found.red(), colour.red(), 40);
    EXPECT_NEAR(found.green(), colour.green(), 40);
}

}  // namespace

TEST(Photos, AreShownInEveryFormatOfCameras) {
    const TemporaryFolder folder;
    for (const char* name : {"a.JPG", "a.png", "a.tif"})
        ASSERT_TRUE(striped(1600, 1200).save(folder.path(name)));
    runTool("heif-enc", {folder.path("a.png"), "-o", folder.path("a.heic")});
    for (const char* name : {"a.JPG", "a.png", "a.tif", "a.heic"}) {
        SCOPED_TRACE(name);
        const QImage photo = MediaHelper::photo(folder.path(name), 400);
        // The longer side becomes 400, and 1600 to 1200 stays 4 to 3.
        ASSERT_EQ(photo.size(), QSize(400, 300));
        expectColour(photo, 0.5, 0.2, Qt::red);
        expectColour(photo, 0.5, 0.8, Qt::green);
    }
}

TEST(Photos, RawOnesShowTheCamerasOwnPictureUpright) {
    const TemporaryFolder folder;
    for (const bool previewTells : {false, true}) {
        TestFiles::write(folder.path("a.dng"), rawPhoto(previewTells));
        const QImage photo = MediaHelper::photo(folder.path("a.dng"), 400);
        // Turned to the right, 800 by 600 becomes 600 by 800 and then 300 by 400, with the red top
        // on the right. When both places tell of the turn it must still be made once; twice would
        // give 400 by 300.
        ASSERT_EQ(photo.size(), QSize(300, 400)) << previewTells;
        expectColour(photo, 0.8, 0.5, Qt::red);
        expectColour(photo, 0.2, 0.5, Qt::green);
    }
}

TEST(Photos, BrokenOnesHaveNone) {
    const TemporaryFolder folder;
    for (const char* name : {"a.jpg", "a.heic", "a.nef"}) {
        // Starts like a HEIC file and goes on with nonsense, under three extensions. The length is
        // given because the text begins with zeros.
        TestFiles::write(folder.path(name), QByteArray("\0\0\0\x18"
                                                       "ftypheic",
                                                       12) +
                                                QByteArray(5000, 'x'));
        EXPECT_TRUE(MediaHelper::photo(folder.path(name), 400).isNull()) << name;
    }
}

// What poses as a photo leads to no other file.
TEST(Photos, OpenNothingElse) {
    const TemporaryFolder folder;
    ASSERT_TRUE(striped(64, 64).save(folder.path("other.png")));
    // A drawing under the name of a photo that asks for another file, which does exist and could
    // be shown.
    const QByteArray drawing =
        R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="64" height="64">
           <image xlink:href=")" +
        QFile::encodeName(folder.path("other.png")) + R"(" width="64" height="64"/></svg>)";
    TestFiles::write(folder.path("drawing.jpg"), drawing);
    // The target is a good photo, so a null image can only come from refusing the link.
    ASSERT_TRUE(QFile::link(folder.path("other.png"), folder.path("link.png")));
    for (const char* name : {"drawing.jpg", "link.png"})
        EXPECT_TRUE(MediaHelper::photo(folder.path(name), 400).isNull()) << name;
}
