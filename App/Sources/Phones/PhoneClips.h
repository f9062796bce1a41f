#pragma once

#include <mutex>

#include "TallowmereRemote/RemoteBrowse.h"

// Opens the clips that phones look at: one at a time, with what the copies leave of the computer, and never
// when the card is to be ejected. Blocks, but not for ever; any thread.
class PhoneClips {
public:
    // The frame in the middle, as JPEG.
    std::optional<QByteArray> still(const QString& path, int maxPixel);
    QList<RemoteMetadataField> metadata(const QString& path);

private:
    template <class Work>
    auto open(const QString& path, Work work);

    std::mutex turn;
};
