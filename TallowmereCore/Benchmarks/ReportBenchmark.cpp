// How long it takes to make a report of a large card, and to check all copies at the end of a day.
//
//     ReportBenchmark [pdf|day]
//
// The second one needs root, for two disks below the folder for temporary files.
#include <QCoreApplication>
#include <chrono>
#include <cstdio>
#include <future>

#include "Files/RawIO.h"
#include "Hashing/Hashing.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestReports.h"
#include "MHL/MHLWriter.h"
#include "Reports/DayClose.h"
#include "Reports/ReportHTML.h"
#include "Reports/ReportPDF.h"
#include "Support/Program.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

template <class Work>
double seconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The value may be seconds or a ratio, and one equal to the limit still passes.
void print(const QString& what, double value, double limit) {
    std::printf("%-60s %6.2f, at most %.2f: %s\n", qPrintable(what), value, limit,
                value <= limit ? "reached" : "MISSED");
    std::fflush(stdout);
}

void pages() {
    const CardReport report = TestReports::card(300, true);
    std::optional<QByteArray> pdf;
    // Making the HTML counts as well as turning it into a PDF.
    const double time = seconds([&] { pdf = ReportPDF::render(ReportHTML::card(report), 60); });
    if (!pdf) throw std::runtime_error("No PDF");
    print("seconds for a PDF of 300 clips with stills", time, 5);
}

// The least that a check can do: read every file past the cache, one after the other.
void readAll(const QString& folder, int files) {
    const auto buffer = RawIO::alignedBuffer(8 << 20);
    for (int i = 0; i < files; ++i) {
        const RawIO::File file(RawIO::openRead(folder + u"/CLIP/%1.MXF"_s.arg(i)));
        // A short read ends the file. Here 256,000,000 bytes give 30 full pieces of 8 MiB and a
        // last one of 4,341,760 bytes. A file of whole pieces would end with an empty read.
        while (RawIO::readFully(file.fd(), buffer.get(), 8 << 20) == 8 << 20) {
        }
    }
}

// Builds one card with two verified copies, each with its files and an MHL generation that lists
// their hashes, and compares DayClose::check() with a plain read of both drives.
void day(qint64 speed) {
    constexpr int files = 8;
    constexpr qint64 size = 256'000'000;
    TestDrive first({.name = "FILM_A", .size = 2'500'000'000}),
        second({.name = "FILM_B", .size = 2'500'000'000});
    const SystemClock clock;
    SystemVolumeProvider volumes;
    CardRecord card{.roll = "A001"};
    for (TestDrive* drive : {&first, &second}) {
        const QString root = drive->path("A001");
        QList<MHLWriter::FileInput> listed;
        for (int i = 0; i < files; ++i) {
            const TestFile file{u"CLIP/%1.MXF"_s.arg(i), size, TestFile().modified, quint64(i)};
            TestFiles::make(root, {file});
            const QString hash =
                Hashing::hash(TestFiles::read(root + u'/' + file.path), HashAlgorithm::xxh64);
            listed << MHLWriter::FileInput{file.path,           quint64(size),
                                           file.modified,       {{HashAlgorithm::xxh64, hash}},
                                           MHLAction::original, {}};
        }
        // Written once all files of this drive exist and are hashed, as the list describes the
        // finished folder.
        MHLWriter{{}, clock, QTimeZone::utc()}.writeGeneration(root, listed, {}, "transfer");
        const VolumeInfo volume = *volumes.volumeFor(drive->path());
        card.copies << VerifiedCopy{.volumeUUID = volume.uuid,
                                    .volumeName = volume.name,
                                    .physicalIdentity = volume.physicalIdentity,
                                    .rollPath = root,
                                    .pathInVolume = "A001"};
    }
    // Data still waiting in memory would otherwise be written during the measurements, and at the
    // limited speed.
    sync();
    // Each drive holds 2.048 GB. At 200 and 400 MB/s they need 10.2 s and 5.1 s, so reading them
    // side by side takes 10.2 s. A check that took one drive after the other would need 15.4 s, a
    // ratio of 1.5, and miss the limit of 1.1. A speed of 0 sets no limit.
    if (speed > 0 && (!first.limitSpeed(speed) || !second.limitSpeed(speed * 2)))
        throw std::runtime_error("The speed of drives cannot be limited here");
    const double bare = seconds([&] {
        // The future that std::async returns waits in its destructor, so the measured block ends
        // when both drives have been read.
        const auto beside = std::async(std::launch::async, [&] { readAll(second.path("A001"), files); });
        readAll(first.path("A001"), files);
    });
    DayCloseResult result;
    const double check =
        seconds([&] { result = DayClose::check({card}, volumes.mountedVolumes(), nullptr, std::nullopt); });
    // A check that stops early would look fast, so an incomplete one has no result.
    if (!result.complete()) throw std::runtime_error("The check failed");
    std::printf("two drives, the slower one with %lld MB/s: bare read %.1f s, check %.1f s\n",
                speed / 1'000'000, bare, check);
    print("check of all copies, by the time of a bare read", check / bare, 1.1);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QString only = application.arguments().value(1);
    // Without an argument the text is empty and both parts run. Any word other than these two does
    // the same.
    if (only != "day") pages();
    if (only != "pdf") day(200'000'000);
    TestFolder::remove();
}
