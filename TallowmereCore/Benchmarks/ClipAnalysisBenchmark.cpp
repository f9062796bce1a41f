/*
 * Compares the processor time of ClipAnalysis with that of a plain reader built on FFmpeg. For
 * each format, readCard() makes one clip and passes two ways of reading it to measure(), which
 * repeats each on four threads. readBarely() opens the file and lets decode() run over ten seconds
 * of each sound stream and three pictures. The totals of the formats add up in oursInAll and
 * bareInAll, which main() prints last.
 */
#include <QCoreApplication>
#include <cstdio>

#include "Kit/ProcessorTime.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Metadata/MediaHelper.h"
#include "Stills/ClipAnalysis.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

// What the analysis of a card of 500 clips costs, on four threads, beside a bare program that reads the same
// facts, sound and pictures in one process: at most 1.5 times as much. The processor time tells more on a
// busy machine.
namespace {

int clips = 500;  // or as many as the first argument says

// Decodes one stream from a place on, until `enough` has what it wants.
template <class Enough>
void decode(AVFormatContext* file, AVStream* stream, int64_t from, Enough enough) {
    // Each call has a decoder of its own, so no picture is left in it from the place read before.
    const AVCodec* codec = avcodec_find_decoder(stream->codecpar->codec_id);
    AVCodecContext* decoder = avcodec_alloc_context3(codec);
    avcodec_parameters_to_context(decoder, stream->codecpar);
    avcodec_open2(decoder, codec, nullptr);
    // The demuxer then hands out packets of this stream only, so the loop below need not check
    // them. It is set for each stream on every call, because the call before may have discarded
    // this one.
    for (unsigned i = 0; i < file->nb_streams; ++i)
        file->streams[i]->discard = file->streams[i] == stream ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    // Lands on a key picture at or before the place, so earlier pictures may come out first;
    // `enough` has to pass over them.
    av_seek_frame(file, stream->index, from, AVSEEK_FLAG_BACKWARD);
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();
    bool isDone = false;
    while (!isDone) {
        const bool isEnd = av_read_frame(file, packet) < 0;
        // At the end of the file a null packet makes the decoder give out the pictures it still
        // holds. The last one is often among them, so the loop ends only after they were received.
        avcodec_send_packet(decoder, isEnd ? nullptr : packet);
        av_packet_unref(packet);
        while (!isDone && avcodec_receive_frame(decoder, frame) >= 0) isDone = enough(frame);
        isDone = isDone || isEnd;
    }
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&decoder);
}

void readBarely(const QString& path) {
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, qPrintable(path), nullptr, nullptr) < 0) std::abort();
    avformat_find_stream_info(file, nullptr);
    for (unsigned i = 0; i < file->nb_streams; ++i) {
        AVStream* stream = file->streams[i];
        if (stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO) {
            // Stops after 10 s of sound. At 48000 Hz and 1024 samples a frame, that is after 469
            // frames, as 468 hold only 479232 of the 480000 samples.
            int64_t samples = 0;
            decode(file, stream, 0,
                   [&](AVFrame* frame) { return (samples += frame->nb_samples) >= 10 * frame->sample_rate; });
        }
        if (stream->codecpar->codec_type != AVMEDIA_TYPE_VIDEO) continue;
        // The time at which the last picture starts. With 25 pictures a second and a time base of
        // 1/12800, one picture lasts 512, so a stream of 153600 gives 153088.
        const int64_t end =
            stream->duration - av_rescale_q(1, av_inv_q(stream->avg_frame_rate), stream->time_base);
        for (const int64_t time : {int64_t(0), stream->duration / 2, end})
            decode(file, stream, time, [&](AVFrame* frame) {
                if (frame->best_effort_timestamp < time) return false;
                // The first and the last picture are only decoded; the middle one is also scaled,
                // as for a still.
                if (time == 0 || time == end) return true;
                std::vector<uint8_t> pixels(480 * 270 * 4);
                uint8_t* const planes[] = {pixels.data()};
                const int stride = 480 * 4;
                SwsContext* scaler =
                    sws_getContext(frame->width, frame->height, AVPixelFormat(frame->format), 480, 270,
                                   AV_PIX_FMT_RGBA, SWS_BICUBIC, nullptr, nullptr, nullptr);
                sws_scale(scaler, frame->data, frame->linesize, 0, frame->height, planes, &stride);
                sws_freeContext(scaler);
                return true;
            });
    }
    avformat_close_input(&file);
}

double measure(const std::function<void()>& readClip) {
    const double before = processorTime();
    // Shared by the threads. Each takes the value before it is lowered, so readClip runs exactly
    // `clips` times, and the counter ends at -4 because each thread looks once more.
    std::atomic<int> left = clips;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            while (left-- > 0) readClip();
        });
    // Destroying a jthread waits for its end. This has to happen before the time is read again, or
    // work still going on would be missing.
    threads.clear();
    return processorTime() - before;
}

double oursInAll = 0, bareInAll = 0;

void compare(const char* what, double ours, double bare) {
    std::printf("%-10s %6.1f s of processor time, bare %6.1f s: %.2f times\n", what, ours, bare, ours / bare);
    std::fflush(stdout);
}

void readCard(const QString& root, const QString& name, const QString& options) {
    // The card is one file that is read again and again. The sine is mapped four times, which
    // gives four sound streams beside the picture.
    TestClips::make(root + u'/' + name,
                    "-f lavfi -i testsrc2=s=1920x1080:r=25:d=12 -f lavfi -i sine=r=48000:d=12",
                    options + " -map 0 -map 1 -map 1 -map 1 -map 1 -timecode 10:00:00:00");
    ClipRef clip;
    clip.mediaPath = name;
    // Counted on four threads at once, hence atomic.
    std::atomic<int> good = 0;
    const double ours = measure([&] {
        const auto analysis = ClipAnalysis::of(clip, root, CardFamily::unknown);
        if (analysis && analysis->test.status == ClipTestStatus::ok && analysis->still) ++good;
    });
    const double bare = measure([&] { readBarely(root + u'/' + name); });
    // A clip that fails early costs little and would make the analysis look fast, so the figures
    // need this warning.
    if (good != clips) std::printf("only %d of %d clips were read\n", int(good), clips);
    compare(qPrintable(name), ours, bare);
    // Times are added up rather than ratios, so a format that takes longer weighs more in the last
    // line.
    oursInAll += ours;
    bareInAll += bare;
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    av_log_set_level(AV_LOG_QUIET);
    if (argc > 1) clips = std::atoi(argv[1]);
    const TemporaryFolder root;
    readCard(root.path(), "prores.mov", "-c:v prores_ks -c:a pcm_s24le");
    // With -g 25, the last picture can lie up to 24 pictures behind its key picture, and these
    // must be decoded first. In ProRes each picture stands alone.
    readCard(root.path(), "h264.mp4", "-c:v libx264 -preset veryfast -g 25 -c:a aac");
    readCard(root.path(), "xdcam.mxf", "-c:v mpeg2video -b:v 50M -c:a pcm_s24le");
    compare("in all", oursInAll, bareInAll);
}
