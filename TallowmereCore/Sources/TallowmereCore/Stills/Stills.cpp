/*
 * Gets single pictures out of clips, from the camera's thumbnails, MediaHelper or ffmpeg, and
 * scales, hashes and saves them. Cheap sources come before costly ones, and ffmpeg only steps in
 * where MediaHelper reports a picture it cannot decode. compare uses the same way for the copies
 * of one clip and sets the checksums of their pixels side by side. The last functions work out
 * where the stills of a card lie and read them back. Failures come back as an empty result or a
 * missing entry.
 */
#include "Stills/Stills.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QImageReader>
#include <QImageWriter>
#include <QStandardPaths>
#include <cmath>

#include "Cards/ClipFileNames.h"
#include "Cards/MediaTypes.h"
#include "Files/WholeFile.h"
#include "MediaHelper/MediaFormats.h"
#include "Metadata/MediaHelper.h"
#include "Platform/FolderWalk.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"
#include "Volumes/Shell.h"

namespace {

constexpr double thumbnailQuality = 0.72;
constexpr double comparisonQuality = 0.8;
constexpr int comparisonSize = 960;
constexpr double ffmpegTimeLimit = 120;
// In bytes: the limit given to readFile for a thumbnail.
constexpr qint64 largestThumbnail = 50'000'000;

MediaHelper::Answers ask(const QString& clip, double fraction, std::optional<int> maxSize, bool checksum,
                         const CancelToken* cancel) {
    // NaN is caught first, as clamp would let it through. A fraction of 1.2 becomes 1, and one of
    // -0.5 becomes 0.
    const double place = std::isnan(fraction) ? 0 : std::clamp(fraction, 0.0, 1.0);
    return MediaHelper::ask(
        clip, {.picture = MediaHelper::PictureRequest{place, maxSize.value_or(0), checksum}}, cancel);
}

QImage scaled(const QImage& image, int maxSize) {
    // Pictures are only made smaller. With a limit of 960, 1920x1080 becomes 960x540, while
    // 640x360 stays as it is.
    if (std::max(image.width(), image.height()) <= maxSize) return image;
    return image.scaled(maxSize, maxSize, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

std::optional<QByteArray> encode(const QImage& image, double quality) {
    QBuffer buffer;
    QImageWriter writer(&buffer, "jpeg");
    // Qualities are fractions here and percent in Qt: 0.72 becomes 72. Rounding matters, as the
    // product may lie just below the whole number.
    writer.setQuality(int(std::lround(quality * 100)));
    return writer.write(image) ? std::optional(buffer.data()) : std::nullopt;
}

// The names in a folder, of its folders or of everything else.
QStringList namesIn(const QString& folder, bool folders) {
    QStringList names;
    walkFolder(folder, [&](const FolderEntry& entry) {
        // Without `folders` everything that is not a folder is taken, links included.
        if (!entry.name.isEmpty() && (entry.kind == FolderEntry::Kind::folder) == folders)
            names << entry.name;
        // Keeps the walk in this one folder: nothing below it is entered.
        return false;
    });
    return names;
}

std::optional<QString> thumbnailIn(const QString& folder, const QString& clipName) {
    QStringList matches;
    for (const QString& name : namesIn(folder, false)) {
        const QFileInfo file(name.toLower());
        // `clipName` has to be in lower case already, as the names are lowered here. The start is
        // enough, so "C0001T01.JPG" fits the clip "c0001".
        if ((file.suffix() == u"jpg" || file.suffix() == u"jpeg") &&
            file.completeBaseName().startsWith(clipName))
            matches << name;
    }
    if (matches.isEmpty()) return std::nullopt;
    // With several matches the first by name wins, so the choice does not depend on the order in
    // which the folder is read.
    return folder + u'/' + *std::ranges::min_element(matches, Text::precedes);
}

}  // namespace

std::optional<StillImage> Stills::still(const QString& clip, double fraction, std::optional<int> maxSize,
                                        bool checksum, const CancelToken* cancel) {
    const auto answers = ask(clip, fraction, maxSize, checksum, cancel);
    if (!answers.picture.isNull()) return StillImage{answers.picture, u"avfoundation"_s, answers.checksum};
    // A picture that failed for another reason is not tried again with ffmpeg.
    if (!answers.isPictureUndecodable) return std::nullopt;
    // For a checksum ffmpeg has to give the full size, because scaled pixels would have another
    // hash. The scaling follows below, after which only the picture is smaller and not what was
    // hashed.
    const auto image = ffmpegStill(clip, fraction, checksum ? std::nullopt : maxSize, cancel);
    if (!image) return std::nullopt;
    return StillImage{maxSize ? scaled(*image, *maxSize) : *image, u"ffmpeg"_s,
                      checksum ? pixelHash(*image) : std::nullopt};
}

std::optional<QImage> Stills::avStillOnly(const QString& clip, double fraction, std::optional<int> maxSize,
                                          const CancelToken* cancel) {
    const QImage picture = ask(clip, fraction, maxSize, false, cancel).picture;
    return picture.isNull() ? std::nullopt : std::optional(picture);
}

std::optional<QImage> Stills::quickStill(const QString& clip, double fraction, int maxSize,
                                         const CancelToken* cancel) {
    const QImage picture =
        MediaHelper::ask(clip, {.picture = MediaHelper::PictureRequest{fraction, maxSize, false, true}},
                         cancel)
            .picture;
    return picture.isNull() ? std::nullopt : std::optional(picture);
}

std::optional<QImage> Stills::ffmpegStill(const QString& clip, double fraction, std::optional<int> maxSize,
                                          const CancelToken* cancel) {
    if (!ffmpegPath()) return std::nullopt;
    const auto facts = MediaHelper::facts(clip);
    // Half of a 12 s clip is 6 s. When the duration is unknown, the place is 0, and the first
    // picture is taken.
    const double seconds = facts ? fraction * facts->duration.value_or(0) : 0;
    // "-ss" stands before "-i", so ffmpeg jumps to the place in the input instead of decoding
    // everything before it.
    QStringList arguments{u"-v"_s,
                          u"error"_s,
                          u"-ss"_s,
                          QString::number(seconds, 'f', 3),
                          u"-format_whitelist"_s,
                          QString::fromLatin1(mediaFormats),
                          u"-i"_s,
                          QFileInfo(clip).absoluteFilePath(),
                          u"-frames:v"_s,
                          u"1"_s};
    // Limits the width, never enlarges and keeps the height even: 1920x1080 with 480 gives
    // 480x270. An upright picture can still be higher than the limit, which is why callers scale
    // the result once more.
    if (maxSize) arguments << u"-vf"_s << u"scale='min(%1,iw)':-2"_s.arg(*maxSize);
    arguments << u"-f"_s << u"image2pipe"_s << u"-c:v"_s << u"png"_s << u"-"_s;
    const auto result = Shell::run(*ffmpegPath(), arguments, std::nullopt, ffmpegTimeLimit, nullptr, cancel);
    // A run without output ends in a null image and so in no result.
    const QImage image = QImage::fromData(result.output.value_or(QByteArray()), "png");
    return image.isNull() ? std::nullopt : std::optional(image);
}

std::optional<QString> Stills::ffmpegPath() {
    // Looked up once per run of the program; a tool installed later is found after the next start.
    static const QString path = QStandardPaths::findExecutable(u"ffmpeg"_s);
    return path.isEmpty() ? std::nullopt : std::optional(path);
}

std::optional<QByteArray> Stills::clipThumbnail(const QString& clip, int maxSize, const CancelToken* cancel) {
    // A thumbnail that is there but cannot be decoded does not end the search: the middle of the
    // clip is used then.
    if (const auto file = cameraThumbnailFile(clip))
        if (const auto jpeg = jpegData(*file, maxSize)) return jpeg;
    const auto grabbed = still(clip, 0.5, maxSize, false, cancel);
    return grabbed ? jpegData(grabbed->image, maxSize) : std::nullopt;
}

// Beside the clip's folder, in it, or beside the clip itself.
std::optional<QString> Stills::cameraThumbnailFile(const QString& clip) {
    const QString clipName = QFileInfo(clip).completeBaseName().toLower();
    // An empty name would be the start of every file name, and any thumbnail would fit.
    if (clipName.isEmpty()) return std::nullopt;
    const QString folder = Paths::parent(clip);
    // For "/card/CLIP/C0001.MP4" these are "/card" and "/card/CLIP", each searched for a thumbnail
    // folder in whatever case its name is written.
    for (const QString& place : {Paths::parent(folder), folder}) {
        const QStringList names = namesIn(place, true);
        const auto found = std::ranges::find_if(names, [](const QString& name) {
            return QStringList{u"thmbnl"_s, u"thumbnail"_s, u"thumbnails"_s}.contains(name.toLower());
        });
        if (found == names.end()) continue;
        if (const auto thumbnail = thumbnailIn(place + u'/' + *found, clipName)) return thumbnail;
    }
    return thumbnailIn(folder, clipName);
}

std::optional<QString> Stills::cameraDouble(const QString& clip) {
    const QString folder = Paths::parent(clip) + u"/Proxy"_s, name = QFileInfo(clip).completeBaseName();
    // The names have to be equal, case included, and only the extension may differ. The start of a
    // name, which is enough for a thumbnail, is not enough here.
    for (const QString& file : namesIn(folder, false))
        if (MediaTypes::ofFile(file).kind == FileKind::video && QFileInfo(file).completeBaseName() == name)
            return folder + u'/' + file;
    return std::nullopt;
}

StillComparison Stills::compare(const QString& clip, const QList<Location>& locations,
                                const QString& outputFolder, double fraction, const CancelToken* cancel) {
    StillComparison comparison{.clip = clip};
    for (qsizetype i = 0; i < locations.size(); ++i) {
        const Location& location = locations[i];
        const auto grabbed = still(location.file, fraction, comparisonSize, true, cancel);
        if (!grabbed) continue;
        // The index keeps files apart when two locations become the same after sanitize, such as
        // "SSD 1" and "SSD_1". All parts go in with one call, so a "%1" within a folder name is
        // not replaced.
        const QString file = u"%1/%2_%3_%4.jpg"_s.arg(outputFolder, QFileInfo(clip).completeBaseName(),
                                                      QString::number(i), sanitize(location.name));
        if (writeJPEG(grabbed->image, file, comparisonQuality, comparisonSize))
            comparison.stills[location.name] = file;
        // Independent of the saving above: a picture that could not be written still takes part in
        // the comparison.
        if (grabbed->pixelSHA256) comparison.checksums[location.name] = *grabbed->pixelSHA256;
    }
    // Every location has to have given a checksum, so one unreadable copy prevents a match. They
    // are kept by location name, so the names have to differ.
    comparison.match = !locations.isEmpty() && comparison.checksums.size() == locations.size() &&
                       !showsDifference(comparison);
    return comparison;
}

bool Stills::showsDifference(const StillComparison& comparison) {
    const QList<QString> checksums = comparison.checksums.values();
    // Missing checksums are no difference. A comparison with a missing picture can therefore have
    // neither a match nor a difference.
    return QSet<QString>(checksums.begin(), checksums.end()).size() > 1;
}

std::optional<QString> Stills::pixelHash(const QImage& image) {
    // One common format, so that equal pictures give equal bytes however they were decoded. With
    // four bytes to a pixel the rows have no padding that would get into the hash.
    const QImage pixels = image.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    if (pixels.isNull()) return std::nullopt;
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(QByteArrayView(pixels.constBits(), pixels.sizeInBytes()));
    return QString::fromLatin1(hash.result().toHex());
}

std::optional<QByteArray> Stills::jpegData(const QImage& image, int maxSize, double quality) {
    return encode(scaled(image, maxSize), quality);
}

std::optional<QByteArray> Stills::jpegData(const QString& imageFile, int maxSize) {
    try {
        QByteArray content = readFile(imageFile, largestThumbnail);
        QBuffer buffer(&content);
        QImageReader reader(&buffer, "jpeg");
        // Applies the orientation noted in the file. The size asked for below is the one before
        // turning, but the limit is a square and holds either way.
        reader.setAutoTransform(true);
        // The decoder is much faster when it need not give the full size.
        if (const QSize size = reader.size(); std::max(size.width(), size.height()) > maxSize)
            reader.setScaledSize(size.scaled(maxSize, maxSize, Qt::KeepAspectRatio));
        const QImage image = reader.read();
        return image.isNull() ? std::nullopt : encode(image, thumbnailQuality);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

bool Stills::writeJPEG(const QImage& image, const QString& file, double quality, std::optional<int> maxSize) {
    const auto jpeg = encode(maxSize ? scaled(image, *maxSize) : image, quality);
    const QString folder = Paths::parent(file);
    // The order matters: when the encoding has failed, no folder is made.
    if (!jpeg || !QDir().mkpath(folder)) return false;
    try {
        WholeFile::save(HeldFolder(folder), Paths::name(file), *jpeg);
        return true;
    } catch (const TMError&) {
        return false;
    }
}

QString Stills::sanitize(const QString& name) {
    QString safe;
    for (const QString& character : Text::characters(name)) {
        const auto first = character.toUcs4().value(0);
        // The first code point decides for the whole character, so a letter keeps its accents.
        // "Reader #2" becomes "Reader__2".
        safe += QChar::isLetterOrNumber(first) || character == u"-" ? character : u"_"_s;
    }
    return safe;
}

QString Stills::cardFolder(const CardRecord& card, const QString& projectName,
                           const QList<CardRecord>& cards) {
    QString roll = FolderTemplate::sanitize(card.roll);
    for (const CardRecord& other : cards) {
        // Only cards earlier in the list count, so a card added at the end does not change the
        // folder of one before it. The list has to keep its order for that.
        if (other.id == card.id) break;  // what follows is later
        if (other.projectID != card.projectID || other.day != card.day || other.roll != card.roll) continue;
        // Of two cards "A001" in one project on one day, the first has the folder "A001" and the
        // second "A001" followed by its id.
        roll += u' ' + card.id.toString(QUuid::WithoutBraces);
        break;
    }
    const auto folder = LocalReports::folder(card, projectName, cards);
    // Without a folder of its own for the day, the stills go below the root of the local reports.
    return folder.value_or(ReportWriter::localRoot()) + u"/Standbilder/"_s + roll;
}

QHash<QString, QString> Stills::clipFiles(const QString& cardFolder, const QStringList& clips) {
    QHash<QString, QString> files = ClipFileNames::of(clips);
    // The values are changed in place, from a bare name to a full path; the keys remain the clips.
    for (QString& name : files) name = cardFolder + u'/' + name + u".jpg"_s;
    return files;
}

QMap<QString, QByteArray> Stills::saved(const QString& cardFolder, const QStringList& clips) {
    constexpr qint64 largest = 20'000'000;
    QMap<QString, QByteArray> stills;
    const QHash<QString, QString> files = clipFiles(cardFolder, clips);
    for (const QString& clip : clips) {
        try {
            // The right side is evaluated first, so a failed read leaves no empty entry: the clip
            // is simply not in the map.
            stills[clip] = readFile(files[clip], largest);
        } catch (const TMError&) {  // a clip without a picture
        }
    }
    return stills;
}
