#pragma once

#include <exception>
#include <string>

#include "Support/CancelToken.h"
#include "Volumes/VolumeFolder.h"

// Makes a proxy of one clip: a small QuickTime movie for editing, with the clip's timecode, frame rate and
// sound, and its colours changed by a look-up table if there is one.
namespace ProxyMaker {

enum class Size { hd, hd720 };  // 1920 × 1080 in HEVC, 1280 × 720 in H.264
constexpr auto rawValues(Size) {
    return std::array{RawName<Size>{Size::hd, "1920x1080"}, RawName<Size>{Size::hd720, "1280x720"}};
}

struct ProxyError : std::exception {
    enum class Kind { lut, exporting, cannotOpen };
    ProxyError(Kind kind, const QString& text = {});
    const char* what() const noexcept override { return description.c_str(); }

    const Kind kind;
    const std::string description;  // in English only
};

// A colour look-up table with three dimensions.
struct LUT {
    qint64 size = 0;    // points per axis
    QList<float> data;  // red, green, blue and 1 for each point, from 0 to 1; red changes fastest
    QString name;       // of the file, without its extension

    // Reads a ".cube" file. Throws ProxyError.
    static LUT load(const QString& file);
};

QString proxyFile(const QString& clipName, const QString& folder);

// Whether a proxy is older than what it is made from: that was another clip then, or a part of it.
bool isOlder(const struct stat& proxy, const struct stat& source);

// True when a proxy was written, false when the file was there already. One that is older than the clip is
// of another clip, or of a part of this one, and is made again. Throws ProxyError, or TMError::io when the
// folder cannot be made or written. `volume` says which drive the output belongs on, if it is one.
bool make(const QString& clip, const QString& output, Size size, const std::optional<LUT>& lut = {},
          const CancelToken* cancel = nullptr, const VolumeFolder::Volume& volume = {});

}  // namespace ProxyMaker
