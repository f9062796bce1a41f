/*
 * Answers a phone's wish to see a clip by opening it under strict limits. still() and metadata()
 * hand their work to open(), which lets one through at a time, gives it 15 seconds and returns an
 * empty result if none came. A phone therefore can't tell a slow clip from one without a picture
 * or facts.
 */
#include "Phones/PhoneClips.h"

#include "Design/Fmt.h"
#include "Metadata/MediaProbe.h"
#include "Platform/DriveReader.h"
#include "Platform/StepBack.h"
#include "Stills/Stills.h"
#include "Support/TimedCall.h"
#include "TallowmereRemote/RL.h"

namespace {
constexpr std::chrono::seconds patience(15);  // phones don't wait longer
}

// `Work` is called with the path and the token, and its result type must have an empty default,
// which stands for "no answer".
template <class Work>
auto PhoneClips::open(const QString& path, Work work) {
    // Held during the whole wait, so that a second request waits for the first and then has its
    // own 15 seconds.
    const std::lock_guard guard(turn);
    const auto cancel = std::make_shared<CancelToken>();
    // When the drive is wanted back, this cancels the work by the same token as a timeout does.
    const DriveReader reader(path, [cancel] { cancel->cancel(); });
    // Everything is captured by value: the work may go on after the wait is over, and the token
    // must live as long as it does.
    auto answer = callWithin(patience, [cancel, path, work] {
        stepBack();  // the program that opens the clip takes it over from this thread
        return work(path, cancel.get());
    });
    if (!answer) cancel->cancel();
    return std::move(answer).value_or(std::invoke_result_t<Work, QString, CancelToken*>());
}

std::optional<QByteArray> PhoneClips::still(const QString& path, int maxPixel) {
    return open(path, [maxPixel](const QString& path, const CancelToken* cancel) {
        const auto still = Stills::still(path, 0.5, maxPixel, false, cancel);
        return still ? Stills::jpegData(still->image, maxPixel, 0.75) : std::nullopt;
    });
}

QList<RemoteMetadataField> PhoneClips::metadata(const QString& path) {
    const ClipMetadata clip = open(path, [](const QString& path, const CancelToken* cancel) {
        return MediaProbe::describe(path, MediaHelper::ask(path, {}, cancel).facts);
    });
    QList<RemoteMetadataField> fields;
    const auto add = [&](const QString& label, const std::optional<QString>& value) {
        // A value that is missing or empty gets no line.
        if (value && !value->isEmpty()) fields << RemoteMetadataField{label, *value};
    };
    const auto either = [](const auto& first, const auto& second) { return first ? first : second; };

    add(RL(u"Kamera"_s, u"Camera"_s), either(clip.cameraName, clip.model));
    add(u"Codec"_s, clip.codec);
    if (clip.width && clip.height)
        add(RL(u"Auflösung"_s, u"Resolution"_s), u"%1 × %2"_s.arg(*clip.width).arg(*clip.height));
    // Three decimals keep 24000/1001 apart from 24: 23.976 and 24.000.
    if (clip.fps) add(u"fps"_s, QString::number(*clip.fps, 'f', 3));
    if (clip.durationSeconds) add(RL(u"Dauer"_s, u"Duration"_s), Fmt::duration(*clip.durationSeconds));
    if (const auto timecode = clip.timecode()) add(u"Timecode"_s, timecode->description());
    add(RL(u"Farbprofil"_s, u"Color profile"_s), either(clip.colorProfile, clip.gamma));
    add(RL(u"Objektiv"_s, u"Lens"_s), clip.lens);
    add(u"ISO"_s, clip.iso);
    add(RL(u"Weißabgleich"_s, u"White balance"_s), clip.whiteBalance);
    add(RL(u"Verschluss"_s, u"Shutter"_s), clip.shutter);
    if (clip.audioChannels) {
        QString sound = u"%1 ch"_s.arg(*clip.audioChannels);
        if (clip.audioSampleRate) sound += u" · %1 Hz"_s.arg(qint64(*clip.audioSampleRate));
        add(RL(u"Ton"_s, u"Audio"_s), sound);
    }
    return fields;
}
