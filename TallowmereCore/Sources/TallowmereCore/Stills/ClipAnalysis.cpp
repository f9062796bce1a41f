/*
 * Gathers metadata, test verdict and still of one clip with a single request to MediaHelper.
 * ClipTester::examine and the camera's own thumbnail come first, since what they settle need not
 * be asked. The answers then go to ClipTester::judge, to the still and to the metadata reader.
 */
#include "Stills/ClipAnalysis.h"

#include "Metadata/ClipMetadataReader.h"
#include "Metadata/MediaProbe.h"
#include "Stills/ClipTester.h"
#include "Stills/Stills.h"

std::optional<ClipAnalysis> ClipAnalysis::of(const ClipRef& clip, const QString& root, CardFamily family,
                                             const ClipAnalysisOptions& options, const CancelToken* cancel) {
    const QString file = root + u'/' + clip.mediaPath;
    auto test = ClipTester::examine(file, clip.mediaPath);
    std::optional<QByteArray> still;
    // A clip already known to be defective gets no still, so none is looked for.
    const bool wantsStill = !test || test->status != ClipTestStatus::defective;
    if (wantsStill)
        if (const auto cameras = Stills::cameraThumbnailFile(file))
            still = Stills::jpegData(*cameras, options.stillsMaxSize);

    MediaProbe::SoundTimecode timecode;
    MediaHelper::Questions questions{.test = !test};
    if (wantsStill && !still) questions.picture = {.place = 0.5, .maxSize = options.stillsMaxSize};
    if (options.metadata.scanAudioLTC) questions.soundSeconds = options.metadata.ltcScanSeconds;
    questions.sound = timecode.reader();
    const auto answers = MediaHelper::ask(file, questions, cancel);
    if (!test) test = ClipTester::judge(file, clip.mediaPath, family, answers, cancel);
    if (!test) return std::nullopt;

    QImage picture = answers.picture;
    // The camera's smaller double is tried first when there is one; ffmpeg is only asked for a
    // clip without it.
    if (answers.isPictureUndecodable) {
        const auto small = Stills::cameraDouble(file);
        const auto grab = small ? Stills::avStillOnly : Stills::ffmpegStill;
        picture = grab(small.value_or(file), 0.5, options.stillsMaxSize, cancel).value_or(QImage());
    }
    if (!picture.isNull()) still = Stills::jpegData(picture, options.stillsMaxSize);
    // The verdict of judge comes after the picture was requested, so a still may be there for a
    // clip that turns out defective.
    if (test->status == ClipTestStatus::defective) still.reset();

    ClipMetadata probed = MediaProbe::describe(file, answers.facts);
    timecode.addTo(probed);
    ClipMetadata metadata = ClipMetadataReader::read(clip, root, probed, options.metadata, cancel);
    if (cancel && cancel->isCancelled()) return std::nullopt;
    return ClipAnalysis{metadata, *test, still};
}
