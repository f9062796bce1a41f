// How fast hash lists are written and read, drives are checked, and copies are found on a full drive.
// Makes 400,000 small files in the folder for temporary files. Checking drives needs root.

#include <QCoreApplication>
#include <QFileInfo>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <future>

#include "Hashing/Hashing.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "MHL/ExistingCopies.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLVerifier.h"
#include "MHL/MHLWriter.h"
#include "Scan/FileScanner.h"

namespace {

const SystemClock wallClock;

// Returns the wall time. The processor time is that of the whole process, summed over its threads,
// so it can exceed the wall time when the work runs in parallel.
template <class Work>
double seconds(const char* what, Work work) {
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t processor = std::clock();
    work();
    const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::printf("%-60s %7.2f s, %.2f s of processor time\n", what, time,
                double(std::clock() - processor) / CLOCKS_PER_SEC);
    std::fflush(stdout);
    return time;
}

// Returns the path of the new list. The fixed time zone makes the written times independent of the
// machine's settings.
QString writeList(const QString& root, const QList<MHLWriter::FileInput>& files) {
    return MHLWriter{{}, wallClock, QTimeZone("Europe/Berlin")}.writeGeneration(root, files, {}, "transfer");
}

void largeList() {
    const TemporaryFolder root;
    QList<MHLWriter::FileInput> files;
    // These files exist in the list alone, so this measures the handling of lists without any file
    // contents. Number 123,456 is CLIP/123/A001C123456.MXF with the made-up hash 000000000001e240.
    for (int i = 0; i < 420'000; ++i) {
        files << MHLWriter::FileInput{u"PRIVATE/M4ROOT/CLIP/%1/A001C%2.MXF"_s.arg(i / 1000).arg(i),
                                      quint64(i),
                                      dateFromSeconds(1'700'000'000 + i),
                                      {{HashAlgorithm::xxh64, u"%1"_s.arg(i, 16, 16, QChar('0'))}},
                                      MHLAction::original,
                                      wallClock.now()};
    }
    QString list;
    seconds("write a list of 420,000 files", [&] { list = writeList(root.path(), files); });
    std::printf("  %lld MB\n", QFileInfo(list).size() / 1'000'000);
    // Declared outside the timed work because folding needs what reading returned.
    QList<MHLGeneration> history;
    seconds("read it", [&] { history = MHLReader::history(root.path()); });
    seconds("fold it", [&] { MHLReader::expectedHashes(history); });
}

// Fills a drive, lists it, and lets it be no faster than a real one.
void prepare(TestDrive& drive, int count, qint64 size, qint64 speed) {
    QList<MHLWriter::FileInput> files;
    for (int i = 0; i < count; ++i) {
        const TestFile file{u"CLIP/%1"_s.arg(i), size};
        TestFiles::make(drive.path(), {file});
        files << MHLWriter::FileInput{
            file.path,
            quint64(size),
            file.modified,
            {{HashAlgorithm::md5, Hashing::hash(TestFiles::read(drive.path(file.path)), HashAlgorithm::md5)}},
            MHLAction::original,
            wallClock.now()};
    }
    writeList(drive.path(), files);
    // Writes everything out before the drive is slowed down. Otherwise the rest would go out at
    // the limited speed and compete with the reads being timed.
    sync();
    if (!drive.limitSpeed(speed)) std::printf("the speed of drives cannot be limited here\n");
}

void checkDrives() {
    if (const auto missing = TestDrive::missing()) {
        std::printf("%s\n", qPrintable(*missing));
        // Leaves just this part out, so that main() can go on with the next one.
        return;
    }
    constexpr qint64 speed = 200'000'000;
    // 1,024 MB in four large files, then 500 MB in 5,000 small ones, where the cost per file
    // weighs more. Both fit on a drive of 1,300 MB.
    for (const auto& [count, size] : {std::pair(4, 256'000'000), std::pair(5'000, 100'000)}) {
        TestDrive first({.name = "D1", .size = 1'300'000'000});
        TestDrive second({.name = "D2", .size = 1'300'000'000});
        for (TestDrive* drive : {&first, &second}) prepare(*drive, count, size, speed);
        const auto onBoth = [&](auto work) {
            const auto start = [&](const TestDrive& drive) {
                return std::async(std::launch::async, [path = drive.path(), work] { work(path); });
            };
            // Both checks are started before either is waited for, so the drives work at the same
            // time and the result is the time of the slower one.
            const auto one = start(first);
            const auto two = start(second);
            one.wait();
            two.wait();
        };
        const QString what = u"check two drives with %1 files of %2 KB each"_s.arg(count).arg(size / 1000);
        const double time = seconds(qPrintable(what), [&] {
            onBoth([](const QString& path) {
                if (!MHLVerifier().verify(path, false, {}).passed()) std::printf("the check FAILED\n");
            });
        });
        // The yardstick counts one drive, because the two run side by side: 4 * 256,000,000 bytes
        // at 200,000,000 per second take 5.12 s. A check of 5.6 s would show as 1.09.
        std::printf("  %.2f times the time that the drives need\n",
                    time / (double(count) * double(size) / speed));
    }
}

void existingCopies() {
    const TemporaryFolder disk;
    constexpr int rolls = 200;
    constexpr int filesPerRoll = 2000;
    for (int roll = 0; roll < rolls; ++roll) {
        // Ten rolls share a day: roll 57 lies in drive/Day5/A/A57.
        const QString root = disk.path(u"drive/Day%1/A/A%2"_s.arg(roll / 10).arg(roll));
        QList<TestFile> content;
        QList<MHLWriter::FileInput> files;
        for (int i = 0; i < filesPerRoll; ++i) {
            // The same names and sizes everywhere, which leaves the most to compare.
            content << TestFile{u"DCIM/%1/C%2.MP4"_s.arg(i / 1000).arg(i), 100 + i, {}, quint64(roll)};
            // The hash isn't computed from the contents but made from the number of the roll, so
            // it is the same for all files of a roll and differs between rolls. Roll 57 has
            // 0000000000000039.
            files << MHLWriter::FileInput{content.last().path,
                                          quint64(100 + i),
                                          {},
                                          {{HashAlgorithm::xxh64, u"%1"_s.arg(roll, 16, 16, QChar('0'))}},
                                          MHLAction::original,
                                          {}};
        }
        TestFiles::make(root, content);
        writeList(root, files);
        // The card gets the same content as roll 0, so there is one roll that was made from the
        // same data.
        if (roll == 0) TestFiles::make(disk.path("card"), content);
    }
    // Scanned once and outside the timing, so the figures below are for the search alone.
    const ScanResult card = FileScanner().scan(disk.path("card"));
    const auto search = [&] { ExistingCopies::check(card, disk.path("card"), {{"D", disk.path("drive")}}); };
    seconds("look for a card of 2,000 files among 200 rolls, first time", search);
    // The same search with nothing changed in between. The difference from the first shows what is
    // gained by what that one left behind.
    seconds("again", search);
    seconds("again", search);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    // Without an argument value(1) is an empty string, and then all three parts run.
    const QString only = application.arguments().value(1);
    if (only.isEmpty() || only == "list") largeList();
    if (only.isEmpty() || only == "check") checkDrives();
    if (only.isEmpty() || only == "existing") existingCopies();
}
