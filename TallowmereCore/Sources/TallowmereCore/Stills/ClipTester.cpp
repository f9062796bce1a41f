/*
 * Gives a clip one of three verdicts, ok, untestable or defective, or none at all. examine settles
 * what the container or the extension already tells; otherwise MediaHelper decodes samples and
 * judge turns its answers into a verdict. Pictures that MediaHelper cannot decode are handed to
 * ffmpeg and ffprobe. The helpers all write into one ClipTestResult, where the status can only get
 * worse while the reasons add up.
 */
#include "Stills/ClipTester.h"

#include <QFileInfo>
#include <array>

#include "Cards/MediaTypes.h"
#include "Files/RawIO.h"
#include "MediaHelper/MediaFormats.h"
#include "Metadata/FFprobe.h"
#include "Metadata/MediaProbe.h"
#include "Planning/ContainerCheck.h"
#include "Stills/Stills.h"
#include "Support/Numbers.h"
#include "Volumes/Shell.h"

namespace {

const LText formatUndecodable{u"Format kann auf diesem Mac nicht dekodiert werden, nur Struktur geprüft"_s,
                              u"format cannot be decoded on this Mac, structure checked only"_s};

// In the order in which the pictures are tested, here and in ffmpegTest: the index of a picture
// picks its word.
const std::array<LText, 3> places{LText{u"erstes"_s, u"first"_s}, LText{u"mittleres"_s, u"middle"_s},
                                  LText{u"letztes"_s, u"last"_s}};

void addDefect(ClipTestResult& result, const LText& reason) {
    result.status = ClipTestStatus::defective;
    result.reasons << reason;
}

void addUntestable(ClipTestResult& result, const LText& reason) {
    // A defect found earlier outweighs this. The reason is added all the same, so a defective clip
    // can also list what could not be tested.
    if (result.status != ClipTestStatus::defective) result.status = ClipTestStatus::untestable;
    result.reasons << reason;
}

QString extensionOf(const QString& file) {
    // Lower case, to fit the sets it is compared with: "A001.C002.MXF" gives "mxf".
    return QFileInfo(file).suffix().toLower();
}

// When the drive has gone in the middle of a check, a whole file looks broken.
bool isReadable(const QString& file) {
    try {
        const RawIO::File opened(RawIO::openRead(file));
        const auto buffer = RawIO::alignedBuffer(RawIO::alignment);
        // Opening alone proves little, so the first block is really read.
        RawIO::readFully(opened.fd(), buffer.get(), RawIO::alignment);
        return true;
    } catch (const TMError&) {
        return false;
    }
}

// FFmpeg finds the tracks of every ordinary MXF file, also when it does not know what is in them.
void judgeWithoutTracks(const QString& file, std::optional<CardFamily> family, ClipTestResult& result) {
    // For this family an MXF file without known tracks is no proof of damage, so the clip only
    // counts as untestable.
    if (family == CardFamily::sonyVeniceXOCN && extensionOf(file) == u"mxf")
        addUntestable(result, formatUndecodable);
    else
        addDefect(result, {u"Datei lässt sich nicht öffnen"_s, u"file cannot be opened"_s});
}

void judgePictures(const QString& file, const MediaTrack& track, const MediaTest& test,
                   ClipTestResult& result, const CancelToken* cancel) {
    // One undecodable picture is enough to leave the whole question to ffmpeg. The other verdicts
    // of MediaHelper on the pictures are then not used.
    if (ClipTester::isUndecodable(track) || test.pictures.contains(MediaVerdict::undecodable)) {
        if (const auto second = ClipTester::ffmpegTest(file, result.path, cancel)) {
            result.framesDecoded = second->framesDecoded;
            // Only the count and the reasons are taken over. Each reason from ffmpegTest stands
            // for a defect, so addDefect fits them all.
            for (const LText& reason : second->reasons) addDefect(result, reason);
        } else {
            addUntestable(result, {u"Videocodec kann nicht dekodiert werden, nur Struktur geprüft"_s,
                                   u"video codec cannot be decoded, structure checked only"_s});
        }
        return;
    }
    for (qsizetype i = 0; i < test.pictures.size() && i < qsizetype(places.size()); ++i) {
        if (test.pictures[i] == MediaVerdict::good)
            ++result.framesDecoded;
        else
            addDefect(result, text(u"%1 Bild lässt sich nicht dekodieren"_s, u"%1 frame cannot be decoded"_s,
                                   places[size_t(i)]));
    }
    // Only for a clip without any complaint so far: when a picture has failed already, a stream
    // that breaks off is no further news.
    if (result.status == ClipTestStatus::ok && test.reachesEnd == false)
        addDefect(result,
                  {u"Videostrom bricht vor dem Ende ab"_s, u"video stream breaks off before the end"_s});
}

void judgeSound(const MediaTest& test, ClipTestResult& result) {
    for (const SoundTest& sound : test.sound) {
        // Samples of all tracks add up, also those read from a track before it turned out damaged.
        result.audioSamplesRead += sound.samples;
        if (sound.verdict == MediaVerdict::damaged)
            addDefect(result, {u"Tonspur lässt sich nicht lesen"_s, u"audio track cannot be read"_s});
        if (sound.verdict == MediaVerdict::undecodable)
            addUntestable(result, {u"Toncodec kann nicht dekodiert werden, nur Struktur geprüft"_s,
                                   u"audio codec cannot be decoded, structure checked only"_s});
    }
}

}  // namespace

std::optional<ClipTestResult> ClipTester::test(const QString& file,
                                               const std::optional<QString>& relativePath,
                                               std::optional<CardFamily> family, bool fullStream,
                                               const CancelToken* cancel) {
    const QString path = relativePath.value_or(QFileInfo(file).fileName());
    // A verdict from the container or the extension saves the decoding.
    if (const auto result = examine(file, path)) return result;
    return judge(file, path, family,
                 MediaHelper::ask(file, {.test = true, .wholeStream = fullStream}, cancel), cancel);
}

std::optional<ClipTestResult> ClipTester::examine(const QString& file, const QString& relativePath) {
    ClipTestResult result{.path = relativePath};
    if (const auto problem = ContainerCheck::problem(file))
        addDefect(result, *problem);
    else if (undecodableExtensions().contains(extensionOf(file)))
        addUntestable(result, formatUndecodable);
    else
        return std::nullopt;
    // A finding only counts when the file can be read right now. Without a finding and without a
    // readable file the result is the same, none, and the caller goes on to MediaHelper.
    return isReadable(file) ? std::optional(result) : std::nullopt;
}

std::optional<ClipTestResult> ClipTester::judge(const QString& file, const QString& relativePath,
                                                std::optional<CardFamily> family,
                                                const MediaHelper::Answers& answers,
                                                const CancelToken* cancel) {
    ClipTestResult result{.path = relativePath};
    const bool isMedia = answers.facts && !answers.facts->tracks.isEmpty();
    // A file without media and a test that ran without finding a track are treated alike. Below
    // this, a test that is there has facts with at least one track.
    if (answers.outcome == MediaHelper::Answers::Outcome::noMedia || (answers.test && !isMedia)) {
        judgeWithoutTracks(file, family, result);
        return result;
    }
    // No answer to the test says nothing about the clip, so there is no verdict rather than a
    // defect.
    if (!answers.test) return std::nullopt;

    const MediaTest& test = *answers.test;
    result.durationSeconds = answers.facts->duration;
    for (const MediaTrack& track : answers.facts->tracks) {
        // The comparison adds 1 when the kind fits and 0 when not.
        result.videoTracks += track.kind == TrackKind::video;
        result.audioTracks += track.kind == TrackKind::audio;
    }
    if (result.durationSeconds && *result.durationSeconds <= 0)
        addDefect(result, {u"Dauer ist 0"_s, u"duration is zero"_s});
    // The missing end would make later pictures and sound fail as well, so this one reason is
    // enough and the rest is not judged.
    if (test.missingBytes > 0) {
        addDefect(result, text(u"Datei ist abgeschnitten (%1 Byte fehlen)"_s,
                               u"file is truncated (%1 bytes missing)"_s, test.missingBytes));
        return result;
    }
    // A clip with sound only has no pictures to judge and can still be ok.
    if (const MediaTrack* video = answers.facts->first(TrackKind::video))
        judgePictures(file, *video, test, result, cancel);
    judgeSound(test, result);
    return result;
}

// A picture counts although the tool complains: it does so about good footage too. Without picture and
// complaint, the place lies behind the last one, as in clips with longer sound. If there is no picture at
// all, the tool can't decode the clip either.
std::optional<ClipTestResult> ClipTester::ffmpegTest(const QString& file, const QString& relativePath,
                                                     const CancelToken* cancel) {
    // Both tools are needed: ffprobe for the duration from which the places are worked out, ffmpeg
    // for the pictures.
    const auto ffmpeg = Stills::ffmpegPath(), ffprobe = FFprobe::path();
    if (!ffmpeg || !ffprobe) return std::nullopt;
    // Shared by both calls. The list of formats has to stand before "-i" to apply to the input,
    // and an absolute path cannot be taken for a protocol, as "a:b.mov" could.
    const QStringList source{u"-format_whitelist"_s, QString::fromLatin1(mediaFormats), u"-i"_s,
                             QFileInfo(file).absoluteFilePath()};
    const auto told = Shell::run(*ffprobe,
                                 QStringList{u"-v"_s, u"error"_s, u"-show_entries"_s, u"format=duration"_s,
                                             u"-of"_s, u"default=nw=1:nk=1"_s} +
                                     source,
                                 std::nullopt, 60, nullptr, cancel);
    const auto duration = Numbers::real(QString::fromUtf8(told.output.value_or(QByteArray())).trimmed());
    // Without a duration there is no middle and no end to look at. A failed ffprobe ends here too,
    // since its missing output becomes an empty text.
    if (!duration || *duration <= 0) return std::nullopt;

    ClipTestResult result{.path = relativePath, .durationSeconds = duration};
    // A clip of 10 s is tested at 0, 5 and 9.8 s. One of 0.1 s gives 0, 0.05 and again 0, because
    // the last place may not become negative.
    const double times[] = {0, *duration * 0.5, std::max(0.0, *duration - 0.2)};
    bool canDecode = false;
    for (size_t i = 0; i < places.size(); ++i) {
        // Writes one line for each picture.
        const auto frame = Shell::run(
            *ffmpeg,
            QStringList{u"-v"_s, u"error"_s, u"-ss"_s, QString::number(times[i], 'f', 3)} + source +
                QStringList{u"-map"_s, u"0:v:0"_s, u"-frames:v"_s, u"1"_s, u"-f"_s, u"framecrc"_s, u"-"_s},
            std::nullopt, 120, nullptr, cancel);
        // With these two statuses the whole test ends without a result, instead of counting the
        // place as a defect.
        if (frame.status == -2 || frame.status == -4) return std::nullopt;
        // The header lines of framecrc start with "#", and a picture of stream 0 with "0,". The
        // line break before it keeps a "0," within a line from matching.
        const bool isThere = frame.output && frame.output->contains("\n0,");
        canDecode = canDecode || isThere;
        if (isThere || (frame.status == 0 && frame.error.isEmpty()))
            ++result.framesDecoded;
        else
            addDefect(result, text(u"%1 Bild lässt sich nicht dekodieren (ffmpeg)"_s,
                                   u"%1 frame cannot be decoded (ffmpeg)"_s, places[i]));
    }
    // When all three places fail, the defects noted so far are dropped with the result, and
    // judgePictures calls the clip untestable instead of defective.
    return canDecode ? std::optional(result) : std::nullopt;
}

const QSet<QString>& ClipTester::undecodableExtensions() {
    static const QSet<QString> extensions = MediaTypes::extensions(MediaUse::undecodable);
    return extensions;
}

bool ClipTester::isUndecodable(const MediaTrack& track) {
    static const QSet<QString> codes{u"xocn"_s, u"arri"_s, u"aram"_s, u"braw"_s, u"brxq"_s,
                                     u"brst"_s, u"brvn"_s, u"brs2"_s, u"brxh"_s, u"redc"_s};
    // A track without a code counts as decodable. The code is lowered first, so "ARRI" and "arri"
    // are the same.
    return track.code && codes.contains(MediaProbe::fourCC(*track.code).toLower());
}
