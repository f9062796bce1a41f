/*
 * Makes one clip in each of three formats and has eight threads read its facts again and again, so
 * the time covers the reader and not the making of the clip. It prints wall time beside processor
 * time for each format.
 */
#include <QCoreApplication>
#include <cstdio>

#include "Kit/ProcessorTime.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Metadata/ClipMetadataReader.h"

// How long the facts of a card of 500 clips take, with the search for timecode in the sound, on eight
// threads. The processor time tells more on a busy machine.
namespace {

void readCard(const QString& root, const QString& name, const QString& options) {
    TestClips::make(root + u'/' + name,
                    "-f lavfi -i testsrc2=s=1920x1080:r=25:d=12 -f lavfi -i sine=r=48000:d=12",
                    options + " -map 0 -map 1 -map 1 -map 1 -map 1 -timecode 10:00:00:00");
    ClipRef clip;
    clip.mediaPath = name;
    const auto start = std::chrono::steady_clock::now();
    const double processor = processorTime();
    // The old value decides: 500 down to 1 pass the test, which gives exactly 500 reads however
    // the threads share them. The eight failing tests leave it at -8.
    std::atomic<int> left = 500;
    // Counts just the reads that found a timecode, so a figure below 500 shows that some came back
    // without one.
    std::atomic<int> read = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            while (left-- > 0)
                if (ClipMetadataReader::read(clip, root).fileTimecode) ++read;
        });
    // Destroying a jthread joins it, so the clock below stops after the last read.
    threads.clear();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%-10s %d clips: %5.1f s, %5.1f s of processor time\n", qPrintable(name), int(read),
                time.count(), processorTime() - processor);
    std::fflush(stdout);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const TemporaryFolder root;
    readCard(root.path(), "prores.mov", "-c:v prores_ks -c:a pcm_s24le");
    readCard(root.path(), "h264.mp4", "-c:v libx264 -preset ultrafast -c:a aac");
    readCard(root.path(), "xdcam.mxf", "-c:v mpeg2video -b:v 50M -c:a pcm_s24le");
}
