#pragma once

#include <QImage>

#include "Cards/StillComparison.h"
#include "History/CardRecord.h"
#include "Support/CancelToken.h"

// One frame of a clip, upright and in sRGB.
struct StillImage {
    QImage image;
    QString source;                      // the grabber that made it: "avfoundation" or "ffmpeg"
    std::optional<QString> pixelSHA256;  // of the frame in its full size, when a checksum was asked for
};

// Single frames of clips, as pictures and as checksums. Nothing here throws: a frame that cannot be had is
// absent. All of it is slow, and ends at once when it is cancelled.
//
// A fraction is a place in the picture track: 0 is its first frame, 1 its last. A size is the longest side in
// pixels; without one the picture keeps its own.
namespace Stills {

std::optional<StillImage> still(const QString& clip, double fraction, std::optional<int> maxSize = {},
                                bool checksum = false, const CancelToken* cancel = nullptr);

// The grabbers behind it. The first is ours; the second is for codecs that only a tool of the user's knows.
std::optional<QImage> avStillOnly(const QString& clip, double fraction, std::optional<int> maxSize = {},
                                  const CancelToken* cancel = nullptr);
// About there, and several times as fast: for many clips at once.
std::optional<QImage> quickStill(const QString& clip, double fraction, int maxSize,
                                 const CancelToken* cancel = nullptr);
std::optional<QImage> ffmpegStill(const QString& clip, double fraction, std::optional<int> maxSize = {},
                                  const CancelToken* cancel = nullptr);
// The outside tool ffmpeg, if it is installed. Looked up once.
std::optional<QString> ffmpegPath();

// The picture of a clip for reports, as JPEG: the one that the camera made, else the frame in the middle.
std::optional<QByteArray> clipThumbnail(const QString& clip, int maxSize,
                                        const CancelToken* cancel = nullptr);
std::optional<QString> cameraThumbnailFile(const QString& clip);
// The small double that the camera has made of a clip, in the folder "Proxy" beside it.
std::optional<QString> cameraDouble(const QString& clip);

// The same frame from several files that should be equal. Every location needs a name of its own, and a frame
// of each is written to the folder.
struct Location {
    QString name;
    QString file;
};
StillComparison compare(const QString& clip, const QList<Location>& locations, const QString& outputFolder,
                        double fraction, const CancelToken* cancel = nullptr);
// Whether two locations gave different pictures. `match` is also false when one of them gave none.
bool showsDifference(const StillComparison& comparison);

std::optional<QString> pixelHash(const QImage& image);
std::optional<QByteArray> jpegData(const QImage& image, int maxSize, double quality = 0.72);
std::optional<QByteArray> jpegData(const QString& imageFile, int maxSize);
bool writeJPEG(const QImage& image, const QString& file, double quality, std::optional<int> maxSize = {});

// A name made safe as a part of a file name.
QString sanitize(const QString& name);

// Where the stills of a card lie, for all who write or show them. `cards` are all cards of the history: of
// two cards with one roll on one day, the later has a folder of its own.
QString cardFolder(const CardRecord& card, const QString& projectName, const QList<CardRecord>& cards);
// Where those of all its clips lie there, by the clips' paths.
QHash<QString, QString> clipFiles(const QString& cardFolder, const QStringList& clips);
// Those that are there.
QMap<QString, QByteArray> saved(const QString& cardFolder, const QStringList& clips);

}  // namespace Stills
