/*
 * Puts ClipTester to the test with broken and with good clips. Four threads take the formats in
 * turn; for each, breakClip() makes a clip, gets the ranges from damages(), which asks
 * threePictures() where to aim, and applies them one by one through Broken, which mends the file
 * before the next. testGoodClips() follows on one thread, as many of its clips are made from
 * earlier ones. Whatever goes against expectation is counted in `unexpected`, which decides the
 * exit code.
 */
#include <QCoreApplication>
#include <QFile>
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <mutex>
#include <thread>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Stills/ClipTester.h"

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/log.h>
}

// Breaks a clip of 30 s in each format in a few hundred ways, and prints how many of them the clip test
// finds: with holes of zeros or noise that take its first, middle or last picture, and cut short. Then it
// tests good clips of unusual kinds, none of which may be called defective.
//
//   ClipDamage [WORD...]    only the formats and the good clips whose names contain one of the words
namespace {

constexpr qint64 kilobyte = 1000, megabyte = 1'000'000;

// The extension of the name tells ffmpeg which container to write, unless the options contain -f.
// The name is also what the words on the command line are compared with.
struct Format {
    QString name;
    QString options;
    QString silent = {};  // damage whose name contains this may give no sign
    QString size = u"480x272"_s;
};

// Ends with a space, so that more options can follow.
const QString h264 = u"-c:v libx264 -preset ultrafast -b:v 8M "_s;
// Ends inside the list of x265 parameters: what is added either goes on with a colon or starts a
// new option with a space.
const QString hevc = u"-c:v libx265 -preset ultrafast -b:v 8M -x265-params log-level=none:keyint=25"_s;

// Any bytes are a picture or a sound there, or nothing here can decode them.
const QString holes = u"KB"_s;

// The .braw and .CRM files are QuickTime files under another name, which is why they need -f mov.
// Where `silent` is "cut", holes must still be found, and where it is `holes`, cuts must.
const QList<Format> formats = {
    {u"prores.mov"_s, u"-c:v prores -c:a pcm_s24le"_s},
    {u"dnxhr.mov"_s, u"-c:v dnxhd -profile:v dnxhr_sq -pix_fmt yuv422p -c:a pcm_s24le"_s},
    {u"h264.mp4"_s, h264 + u"-g 25 -bf 2 -c:a aac"_s},
    {u"h264-open.mov"_s, h264 + u"-x264-params open-gop=1:keyint=12:bframes=3 -c:a pcm_s16le"_s},
    {u"h264-intra.mov"_s, h264 + u"-g 1 -b:v 20M -c:a pcm_s24le"_s},
    {u"fragmented.mp4"_s, h264 + u"-g 25 -c:a aac -movflags frag_keyframe+empty_moov+skip_trailer"_s},
    {u"hevc.mp4"_s, hevc + u" -tag:v hvc1 -c:a aac"_s, {}, u"320x180"_s},
    {u"hevc-deep.mov"_s,
     hevc + u":open-gop=1:bframes=8:b-adapt=0:b-pyramid=1:rc-lookahead=10 -tag:v hvc1"_s,
     {},
     u"320x180"_s},
    {u"xdcam-ex.mov"_s, u"-c:v mpeg2video -bf 2 -g 12 -b:v 10M -c:a pcm_s16le"_s},
    {u"mjpeg.mov"_s, u"-c:v mjpeg -q:v 3 -pix_fmt yuvj420p -c:a pcm_s16le"_s},
    {u"xdcam.mxf"_s, u"-c:v mpeg2video -bf 2 -g 12 -b:v 10M -c:a pcm_s24le"_s},
    {u"xavc-intra.mxf"_s, h264 + u"-g 1 -b:v 20M -c:a pcm_s24le"_s},
    {u"xavc-long.mxf"_s, h264 + u"-g 12 -bf 0 -c:a pcm_s24le"_s},
    {u"prores.mxf"_s, u"-c:v prores -c:a pcm_s24le"_s},
    {u"dnxhd-atom.mxf"_s, u"-c:v dnxhd -b:v 36M -pix_fmt yuv422p -an -f mxf_opatom"_s, {}, u"1920x1080"_s},
    {u"avc-intra-atom.mxf"_s,
     u"-c:v libx264 -preset ultrafast -pix_fmt yuv420p10le -x264-params avcintra-class=50:colorprim=bt709:"
     "transfer=bt709:colormatrix=bt709 -an -f mxf_opatom"_s,
     {},
     u"1440x1080"_s},
    {u"avchd.mts"_s, h264 + u"-flags +ildct+ilme -x264-params tff=1:bframes=2:keyint=12 -c:a ac3"_s,
     u"cut"_s},
    {u"mpeg2.ts"_s, u"-c:v mpeg2video -bf 2 -g 12 -b:v 10M -c:a mp2"_s, u"cut"_s},
    {u"xvid.avi"_s, u"-c:v mpeg4 -vtag XVID -b:v 8M -c:a libmp3lame"_s},
    {u"mjpeg.avi"_s, u"-c:v mjpeg -q:v 3 -pix_fmt yuvj420p -c:a pcm_s16le"_s},
    {u"dv.avi"_s, u"-c:v dvvideo -pix_fmt yuv420p -c:a pcm_s16le"_s, {}, u"720x576"_s},
    {u"h264.mkv"_s, h264 + u"-g 25 -bf 2 -c:a aac"_s},
    {u"v210.mov"_s, u"-c:v v210 -c:a pcm_s24le"_s, holes, u"192x108"_s},
    {u"no-decoder.braw"_s, u"-c:v prores -c:a pcm_s24le -f mov"_s, holes},
    {u"no-decoder.CRM"_s, u"-c:v prores -c:a pcm_s24le -f mov"_s, holes},
    {u"sound.wav"_s, u"-vn -c:a pcm_s24le -ac 4"_s, holes},
    {u"sound-rf64.wav"_s, u"-vn -c:a pcm_s24le -ac 4 -rf64 always"_s, holes},
    {u"sound.w64"_s, u"-vn -c:a pcm_s24le -ac 4"_s, holes},
    {u"sound.aiff"_s, u"-vn -c:a pcm_s24be -ac 4"_s, holes},
};

// Bytes of the file; `end` is the first one after the range.
struct Range {
    qint64 begin = 0, end = 0;
};

// Where the first, the middle and the last picture lie, or in a file without pictures the sound at these
// places.
std::vector<Range> threePictures(const QString& path) {
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, qPrintable(path), nullptr, nullptr) < 0) std::abort();
    avformat_find_stream_info(file, nullptr);
    const int best = av_find_best_stream(file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    std::map<int64_t, Range> byTime;
    AVPacket* packet = av_packet_alloc();
    for (; av_read_frame(file, packet) >= 0; av_packet_unref(packet)) {
        // Without pictures `best` is negative, and stream 0, the sound, takes their place.
        if (packet->stream_index != std::max(best, 0)) continue;
        // Packets come in the order of decoding, which differs from the order of showing when
        // there are B-frames. The map sorts them by the time they are shown; the decoding time
        // helps out where that is missing.
        const int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        byTime[time] = {packet->pos, packet->pos + packet->size};
    }
    av_packet_free(&packet);
    avformat_close_input(&file);
    const int64_t first = byTime.begin()->first, last = byTime.rbegin()->first;
    // Half of the whole length, including the duration of the last picture, taken as its distance
    // from the one before; so there must be at least two. With 750 pictures numbered from 0, it is
    // (0 + 749 + 749 - 748) / 2 = 375.
    const int64_t middle = (first + last + last - std::next(byTime.rbegin())->first) / 2;
    // upper_bound() gives the first picture after the middle, so the one before it is being shown
    // at that time.
    return {byTime.begin()->second, std::prev(byTime.upper_bound(middle))->second, byTime.rbegin()->second};
}

struct Damage {
    // The values are also the places in `found` and `tried`, so their order has to fit what
    // breakClip() prints.
    enum Kind { zeros, noise, cut } kind = zeros;
    QString what;  // for people
    Range range;
};

// At most 187 ways: for zeros and for noise, 3 pictures with 3 lengths and 9 positions each, and 3
// fixed places, makes 84; then 19 cuts. Ranges that lie wholly outside the file are left out.
std::vector<Damage> damages(const QString& path, qint64 size) {
    std::vector<Damage> all;
    const auto pictures = threePictures(path);
    const char* const names[] = {"first", "middle", "last"};
    for (const auto kind : {Damage::zeros, Damage::noise}) {
        for (size_t i = 0; i < pictures.size(); ++i) {
            const auto [begin, end] = pictures[i];
            const auto add = [&](qint64 from, qint64 length, const QString& how) {
                // Keeps the part that lies in the file. A hole of 1 MB that ends at byte 40000
                // would start at -960000 and becomes 0 to 40000; its text still tells the full
                // length.
                const Range range{std::max<qint64>(from, 0), std::min(from + length, size)};
                // Format::silent is looked up in this text. The texts of holes contain "KB" and
                // those of cuts "cut", so a change of words here changes what is excused.
                const QString where = u"%1 KB %2 the %3 picture"_s.arg(length / kilobyte).arg(how, names[i]);
                if (range.begin < range.end) all.push_back({kind, where, range});
            };
            for (const qint64 length : {megabyte, 3 * megabyte, size / 4}) {
                for (const int percent : {0, 10, 50, 90}) {
                    // Leaves part of the picture whole. In one of 100000 bytes, 10 percent is
                    // 10000: one hole starts 10000 bytes into it and runs on behind it, the other
                    // comes from before it and stops 10000 bytes short of its end.
                    const qint64 place = (end - begin) * percent / 100;
                    add(begin + place, length, u"from %1 % of"_s.arg(percent));
                    add(end - place - length, length, u"up to %1 % of"_s.arg(100 - percent));
                }
                // Puts the middle of the hole on the middle of the picture: 1 MB around a picture
                // from 5000000 to 5100000 starts at 4550000.
                add((begin + end - length) / 2, length, u"around"_s);
            }
        }
        // The start of the file, the start without its first 2000 bytes, and the end. These ranges
        // are not fitted to the file, so a clip must have at least 202000 bytes.
        for (const qint64 begin : {qint64(0), 2 * kilobyte, size - 200 * kilobyte})
            all.push_back({kind, u"200 KB from byte %1"_s.arg(begin), {begin, begin + 200 * kilobyte}});
    }
    // The range goes on to the end of the file, so that Broken keeps all that is cut off.
    for (int percent = 5; percent < 100; percent += 5)
        all.push_back({Damage::cut, u"cut at %1 %"_s.arg(percent), {size * percent / 100, size}});
    return all;
}

// Breaks the file for as long as the object lives.
class Broken {
public:
    Broken(const QString& path, const Damage& damage) : file(path), place(damage.range.begin) {
        // Unbuffered, because the clip test opens the same file by its path and has to see the
        // damage while this object still has it open.
        if (!file.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) std::abort();
        const qint64 length = damage.range.end - damage.range.begin;
        file.seek(place);
        // Held in memory until the file is mended. For a cut at 5 percent, this is nearly the
        // whole clip.
        good = file.read(length);
        if (damage.kind == Damage::cut) {
            file.resize(place);
            return;
        }
        file.seek(place);
        file.write(damage.kind == Damage::zeros ? QByteArray(length, 0) : TestFiles::content(length));
    }
    // Mends both kinds. After a cut, `place` is the end of the file, so writing there makes it as
    // long as before. Only one Broken may exist for a file at a time, or the second would keep
    // damaged bytes as good ones.
    ~Broken() {
        file.seek(place);
        file.write(good);
    }

private:
    QFile file;
    const qint64 place;
    QByteArray good;
};

// Held while a format's lines are printed, so that those of other threads do not come between
// them.
std::mutex output;
std::atomic<int> unexpected = 0;

// No verdict is not a defect. For a broken clip it therefore counts as missed, and for a whole one
// it raises no complaint.
bool isDefective(const QString& path) {
    const auto result = ClipTester::test(path);
    return result && result->status == ClipTestStatus::defective;
}

void breakClip(const Format& format) {
    // A folder for each format, so the threads never touch each other's clips.
    const TemporaryFolder folder;
    const QString path = folder.path(format.name);
    TestClips::make(
        path,
        u"-f lavfi -i testsrc2=s=%1:r=25:d=30,noise=alls=20:allf=t -f lavfi -i sine=r=48000:d=30"_s.arg(
            format.size),
        format.options);
    // Tested before anything is broken: if the whole clip is called defective already, finding the
    // damage proves nothing.
    const bool wasGood = !isDefective(path);
    int found[3] = {}, tried[3] = {};
    QStringList missed;
    int silent = 0;
    // The ranges are all worked out here, once, while the file is still whole.
    for (const Damage& damage : damages(path, QFile(path).size())) {
        // Lives for one round of the loop, so the file is whole again before the next damage.
        const Broken broken(path, damage);
        ++tried[damage.kind];
        // A miss is excused only where the format names such damage in `silent`; the others are
        // listed and make the run fail.
        if (isDefective(path))
            ++found[damage.kind];
        else if (!format.silent.isEmpty() && damage.what.contains(format.silent))
            ++silent;
        else
            missed << (damage.kind == Damage::noise ? u"noise, "_s : QString()) + damage.what;
    }
    // Taken only now, so that the threads test side by side and wait only to print.
    const std::scoped_lock lock(output);
    std::printf("%-16s zeros %3d of %3d, noise %3d of %3d, cut %2d of %2d; %d give no sign%s\n",
                qPrintable(format.name), found[0], tried[0], found[1], tried[1], found[2], tried[2], silent,
                wasGood ? "" : "; THE GOOD CLIP IS CALLED DEFECTIVE");
    for (const QString& damage : missed) std::printf("    missed: %s\n", qPrintable(damage));
    std::fflush(stdout);
    // One for each format, however many ways were missed.
    if (!wasGood || !missed.isEmpty()) ++unexpected;
}

// Good clips of unusual kinds. "@" is the folder in which they are made, one after the other.
struct GoodClip {
    QString name;
    QString options;
    QString inputs = u"-f lavfi -i testsrc2=s=640x360:r=25:d=24 -f lavfi -i sine=r=48000:d=24"_s;
    // Made even if the words on the command line do not name it.
    bool isSource = false;  // others are made from it
};

const QString openGOP = h264 + u"-x264-params open-gop=1:keyint=12:bframes=3 "_s;
const QString xdcam = u"-c:v mpeg2video -bf 2 -g 12 -b:v 10M -c:a pcm_s24le "_s;

QList<GoodClip> goodClips() {
    // The order counts: a clip may only use "@/" files that stand before it, as cover.mp4 does
    // with plain.mp4.
    QList<GoodClip> clips = {
        {u"plain.mp4"_s, h264 + u"-g 50 -bf 2"_s},
        {u"open.mov"_s, openGOP},
        {u"hevc.mp4"_s, hevc + u":bframes=4:b-pyramid=1 -tag:v hvc1"_s},
        {u"avchd.mts"_s, openGOP + u"-c:a ac3"_s},
        {u"xdcam.mxf"_s, xdcam},
        {u"refresh.mp4"_s, h264 + u"-g 50 -x264-params intra-refresh=1"_s},
        {u"no-offsets.mxf"_s, h264 + u"-g 12 -bf 2 -c:a pcm_s24le"_s},
        {u"fragmented.mp4"_s, h264 + u"-g 25 -movflags frag_keyframe+empty_moov"_s},
        {u"no-index.mp4"_s, h264 + u"-g 25 -movflags frag_keyframe+empty_moov+skip_trailer"_s},
        {u"dash.mp4"_s, h264 + u"-g 25 -movflags dash+frag_keyframe"_s},
        {u"live.mkv"_s, h264 + u"-g 25 -live 1"_s},
        {u"packed.avi"_s, u"-c:v mpeg4 -bf 2 -c:a libmp3lame"_s},
        {u"b-frames.avi"_s, h264 + u"-g 25 -bf 2 -c:a libmp3lame"_s},
        {u"cover.mp4"_s, u"-map 1:v -map 0 -c copy -c:v:0 png -disposition:v:0 attached_pic"_s,
         u"-i @/plain.mp4 -f lavfi -i color=s=320x180:r=1:d=1"_s},
        {u"slow.mp4"_s, h264 + u"-g 10"_s, u"-f lavfi -i testsrc2=s=640x360:r=1:d=40"_s},
        {u"fast.mov"_s, u"-c:v prores"_s, u"-f lavfi -i testsrc2=s=320x180:r=240:d=5"_s},
    };
    // Marks the first five entries, which have to be the same as the names in the next line. New
    // clips belong behind them.
    for (qsizetype i = 0; i < 5; ++i) clips[i].isSource = true;
    for (const char* name : {"plain.mp4", "open.mov", "hevc.mp4", "avchd.mts", "xdcam.mxf"}) {
        const QString from = u"-i @/"_s + name;
        // Copied streams can start only at a key picture. At 25 pictures a second, 0.28 s is
        // picture 7, inside a group of up to 50 in plain.mp4, so the copy also carries the
        // pictures before it.
        for (const char* start : {"0.28", "3.3", "23.1"})
            clips << GoodClip{u"trimmed-%1-%2"_s.arg(start, name), u"-map 0 -c copy"_s,
                              u"-ss %1 "_s.arg(start) + from};
        clips << GoodClip{u"trimmed-end-"_s + name, u"-map 0 -c copy -t 7.7"_s, from};
    }
    const std::pair<const char*, QString> codecs[] = {
        {"mp4", h264 + u"-bf 3"_s},       {"mov", u"-c:v prores"_s},       {"mxf", xdcam},
        {"mts", openGOP + u"-c:a ac3"_s}, {"mkv", hevc + u":bframes=4"_s}, {"avi", u"-c:v mjpeg"_s},
    };
    for (const auto& [extension, codec] : codecs) {
        // The time limit makes the sound as short as the pictures: three pictures last 3 / 25 =
        // 0.12 s.
        for (int count = codec == xdcam ? 2 : 1; count <= 5; ++count)  // ffmpeg writes no MXF of one
            clips << GoodClip{u"%1-pictures.%2"_s.arg(count).arg(extension),
                              codec + u" -frames:v %1 -t %2"_s.arg(count).arg(count / 25.0)};
        // In the mp4, the 600 pictures of 24 s are fewer than 9999 and no change of scene may add
        // a key picture, so the first is the only one.
        clips << GoodClip{u"one-key-frame."_s + extension, codec + u" -g 9999 -sc_threshold 0"_s};
        // Here the pictures stop 14 s before the sound, and in the next clip the sound stops 14 s
        // before the pictures. Neither is damage.
        clips << GoodClip{u"long-sound."_s + extension, codec,
                          u"-f lavfi -i testsrc2=s=640x360:r=25:d=10 -f lavfi -i sine=r=48000:d=24"_s};
        clips << GoodClip{u"long-picture."_s + extension, codec,
                          u"-f lavfi -i testsrc2=s=640x360:r=25:d=24 -f lavfi -i sine=r=48000:d=10"_s};
        if (codec == xdcam) continue;
        // The offset applies to the input after it: the picture starts 2 s late, lasts 22 s and
        // ends with the sound at 24 s.
        clips << GoodClip{
            u"late-picture."_s + extension, codec,
            u"-f lavfi -i sine=r=48000:d=24 -itsoffset 2 -f lavfi -i testsrc2=s=640x360:d=22"_s};
        if (codec.contains(u"jpeg")) continue;
        // Pictures are left out, and -vsync vfr keeps the gaps instead of filling them. The first
        // keeps 7 of every 50, the next two drop 14 s and 20 s in one piece, and the last drops
        // numbers 2 and 5 of every 7. The backslashes keep the commas from ending the filter. The
        // size of the list makes the names differ.
        for (const char* taken : {"between(mod(n\\,50)\\,0\\,6)", "not(between(t\\,6\\,20))",
                                  "not(between(t\\,3\\,23))", "lt(mod(n*n\\,7)\\,3)"})
            clips << GoodClip{u"variable-%1.%2"_s.arg(clips.size()).arg(extension),
                              codec + u" -vsync vfr -vf select="_s + taken};
    }
    // The clock of a transport stream has 33 bits at 90 kHz and starts again after 2^33 / 90000 =
    // 95443.7 s. The offset lets the clip begin that many seconds before, so the clock turns over
    // while it runs.
    for (const int wrap : {1, 8, 12, 20, 23})
        clips << GoodClip{
            u"wrap-%1.mts"_s.arg(wrap),
            u"-map 0 -c copy -muxdelay 0 -output_ts_offset "_s + QString::number(95443.7 - wrap),
            u"-i @/avchd.mts"_s};
    return clips;
}

void testGoodClips(const std::function<bool(const QString&)>& isWanted) {
    const TemporaryFolder folder;
    int tested = 0, good = 0;
    // Stricter than isDefective(): only the verdict ok passes. Anything else is printed with its
    // reasons, and no verdict at all counts as a failure too.
    const auto test = [&](const QString& name) {
        const auto result = ClipTester::test(folder.path(name));
        ++tested;
        if (result && result->status == ClipTestStatus::ok) {
            ++good;
            return;
        }
        std::printf("%s: ", qPrintable(name));
        for (const LText& reason : result ? result->reasons : QList<LText>())
            std::printf("%s; ", qPrintable(reason.en));
        std::printf("%s\n", result ? "" : "no verdict");
        std::fflush(stdout);
    };
    // A copy, because replace() below changes the inputs in place.
    for (GoodClip clip : goodClips()) {
        // Sources can't be skipped: other clips are made from them, and the blocks and parts
        // further down read them.
        if (!clip.isSource && !isWanted(clip.name)) continue;
        try {
            // A clip that can't be made is printed, but counts neither as tested nor as failed.
            TestClips::make(folder.path(clip.name), clip.inputs.replace(u'@', folder.path()), clip.options);
            test(clip.name);
        } catch (const std::exception& error) {
            std::printf("%s can't be made: %s\n", qPrintable(clip.name), error.what());
        }
    }
    // Some cameras append a block of their own.
    for (const char* name : {"plain.mp4", "open.mov", "hevc.mp4"}) {
        const QString path = u"block-behind-"_s + name;
        TestFiles::write(folder.path(path), TestFiles::read(folder.path(name)) + TestFiles::content(5000));
        test(path);
    }
    // A camera goes on in the next file when one is full.
    const QByteArray whole = TestFiles::read(folder.path("avchd.mts"));
    for (const int percent : {5, 20, 37, 50, 66, 81, 97}) {
        // Rounded down to whole packets of 188 bytes, so that no packet is torn. Of 1000000 bytes,
        // 5 percent is 50000, which becomes 265 * 188 = 49820. The second part may still begin in
        // the middle of a group of pictures.
        const qsizetype end = whole.size() * percent / 100 / 188 * 188;
        TestFiles::write(folder.path("part-1.mts"), whole.first(end));
        TestFiles::write(folder.path("part-2.mts"), whole.sliced(end));
        test(u"part-1.mts"_s);
        test(u"part-2.mts"_s);
    }
    std::printf("%d of %d unusual good clips pass\n", good, tested);
    // Adds one, however many clips failed.
    if (good < tested) ++unexpected;
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    av_log_set_level(AV_LOG_QUIET);
    // Without words everything is wanted; otherwise one word that occurs in the name is enough, in
    // the same capitals.
    const auto isWanted = [&](const QString& name) {
        return argc < 2 || std::any_of(argv + 1, argv + argc, [&](const char* word) {
                   return name.contains(QString::fromLocal8Bit(word));
               });
    };
    // The next format to take. Each thread raises it as it takes one, so no format is tested
    // twice, and a thread with quick formats simply takes more.
    std::atomic<qsizetype> next = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (qsizetype place = next++; place < formats.size(); place = next++)
                if (isWanted(formats[place].name)) {
                    // An exception that left the thread would end the whole program. Here the
                    // format counts as unexpected, and the thread goes on with the next.
                    try {
                        breakClip(formats[place]);
                    } catch (const std::exception& error) {
                        std::printf("%s\n", error.what());
                        ++unexpected;
                    }
                }
        });
    // Waits for the threads, so the good clips are tested alone and their lines come after those
    // of the formats.
    threads.clear();
    testGoodClips(isWanted);
    // The exit code is 1 if anything was unexpected, so a script can tell.
    return unexpected > 0;
}
