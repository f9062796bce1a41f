// Compares a proxy with what ffmpeg makes with the same settings, and a copy to two drives of 200 MB/s with
// the same copy while proxies are made beside it. It needs root, for the disks, and a machine without other
// work.
#include <QFileInfo>

#include "DiskBenchmark.h"
#include "Engine/CopyEngine.h"
#include "Kit/Command.h"
#include "Kit/ProcessorTime.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Proxies/ProxyMaker.h"
#include "Scan/FileScanner.h"

namespace {

constexpr qint64 driveSpeed = 200'000'000;

// The first time is the one under test: 10.5 s against 10 s is a ratio of 1.05 and reached, 11.2 s
// is 1.12 and missed.
void compare(const char* what, double own, double other) {
    std::printf("%-28s %6.1f s, else %6.1f s: ratio %.2f, at most 1.10: %s\n", what, own, other, own / other,
                own <= 1.1 * other ? "reached" : "MISSED");
    std::fflush(stdout);
}

void makeProxy(const QString& clip, const QString& output, const CancelToken* cancel = nullptr) {
    // All rounds write to the same name, so the result of the round before has to go first. A
    // missing file does no harm here.
    QFile::remove(output);
    ProxyMaker::make(clip, output, ProxyMaker::Size::hd, {}, cancel);
}

void compareWithFFmpeg(const TemporaryFolder& folder, const QString& clip) {
    // The line is split at its spaces after both paths are filled in, so neither path may contain
    // a space.
    const QString settings =
        u"-v error -y -nostdin -i %1 -map 0:v -map 0:a -vf yadif=deint=interlaced,scale=1920:1080:flags=bicubic:out_range=tv,format=yuv420p -c:v libx265 -preset superfast -crf 24 -x265-params log-level=none -bf 0 -g 25 -tag:v hvc1 -c:a copy %2"_s;
    qputenv("VASTERLINE_TESTS", "1");  // both with the same priority
    double own = 1e9, other = 1e9, ownWork = 1e9, otherWork = 1e9;
    for (int round = 0; round < 3; ++round) {
        const double start = processorTime();
        own = std::min(own, secondsFor([&] { makeProxy(clip, folder.path("own.mov")); }));
        // This one reading ends the proxy's share of processor time and begins ffmpeg's. The four
        // minimums are kept apart, so the best wall time and the best processor time may come from
        // different rounds.
        const double middle = processorTime();
        other = std::min(other, secondsFor([&] {
                             runTool("ffmpeg", settings.arg(clip, folder.path("other.mov")).split(u' '));
                         }));
        ownWork = std::min(ownWork, middle - start);
        otherWork = std::min(otherWork, processorTime() - middle);
    }
    qunsetenv("VASTERLINE_TESTS");
    compare("a proxy, ffmpeg", own, other);
    compare("the same in processor time", ownWork, otherWork);
    // Every round replaces both files, so these are the sizes from the last one.
    std::printf("%-28s %6.1f MB, else %.1f MB\n", "", double(QFileInfo(folder.path("own.mov")).size()) / 1e6,
                double(QFileInfo(folder.path("other.mov")).size()) / 1e6);
}

// Each call scans the card and builds a new job before the clock starts. The name gives it a
// folder of its own on the drives, so a second copy doesn't meet the files of the first. A failed
// copy throws, since its time would mean nothing.
double copy(const TestDrive& card, const QList<const TestDrive*>& drives, const QString& name) {
    QList<DestinationState> destinations;
    for (const TestDrive* drive : drives)
        destinations << DestinationState{
            .rootPath = drive->path(name), .volumeName = drive->path(), .volumeMountPath = drive->path()};
    JobState job(card.path(), std::nullopt, FileScanner().scan(card.path()), {HashAlgorithm::xxh64},
                 CopyMode::simultaneous, destinations);
    CopyOptions options;
    options.secondSourceRead = true;
    const double time = secondsFor([&] { CopyEngine(options, std::make_shared<CancelToken>()).run(job); });
    if (job.phase != JobPhase::done) throw std::runtime_error("The copy failed");
    return time;
}

// The proxies' clips lie on one of the drives, as they do after the card before.
void copyBesideProxies(const QString& clip) {
    // Each drive takes the 2 GiB of the card twice, as Alone and as Beside. That leaves about 2
    // GiB for the clip, its proxy and the file system.
    const qint64 size = 6ll << 30;
    TestDrive card{{.name = "CARD", .size = size}}, first{{.name = "FIRST", .size = size}},
        second{{.name = "SECOND", .size = size}};
    TestFiles::make(card.path(), {{u"A.MOV"_s, 1 << 30}, {u"B.MOV"_s, 1 << 30}});
    TestFiles::write(first.path("before.mov"), TestFiles::read(clip));
    // The limit comes after the test files are written, so that preparing them isn't slowed. At
    // 200 MB/s, 2 GiB then need at least 10.7 s.
    for (TestDrive* drive : {&card, &first, &second})
        if (!drive->limitSpeed(driveSpeed)) throw std::runtime_error("Can't limit the speed");

    const double alone = copy(card, {&first, &second}, u"Alone"_s);
    CancelToken cancel;
    int proxies = 0;
    std::jthread maker([&] {
        try {
            // The count rises after a finished proxy, so the one that is interrupted at the end
            // isn't included. It is read after the join and needs no atomic.
            for (;; ++proxies) makeProxy(first.path("before.mov"), first.path("proxy.mov"), &cancel);
        } catch (const ProxyMaker::ProxyError&) {
            // The copy is done.
        }
    });
    const double beside = copy(card, {&first, &second}, u"Beside"_s);
    // The maker's loop has no end of its own, so the cancel must come before the join.
    cancel.cancel();
    maker.join();
    compare("a copy beside proxies, alone", beside, alone);
    std::printf("%-28s %d proxies were finished\n", "", proxies);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    qputenv("XDG_DATA_HOME", (TestFolder::path() + "/data").toUtf8());
    {
        // The inner block makes this folder's destructor run before TestFolder::remove() clears
        // the rest.
        const TemporaryFolder folder;
        const QString clip = folder.path("clip.mov");
        TestClips::make(clip, "-f lavfi -i testsrc2=s=3840x2160:r=25:d=10 -f lavfi -i sine=r=48000:d=10",
                        "-c:v prores -c:a pcm_s24le -timecode 10:00:00:00");
        compareWithFFmpeg(folder, clip);
        // Without what the disks need, the reason is printed and the second comparison left out;
        // the first has already run.
        if (const auto missing = TestDrive::missing())
            std::printf("%s\n", qPrintable(*missing));
        else
            copyBesideProxies(clip);
    }
    TestFolder::remove();
}
