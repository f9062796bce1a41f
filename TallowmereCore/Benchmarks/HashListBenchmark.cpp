// How fast hash lists are written and read, drives are checked, and copies are found on a full drive.
// Needs about 10 GB in the folder for temporary files; it makes 400,000 small files there.

#include <QCoreApplication>
#include <QDir>
#include <chrono>
#include <cstdio>
#include <ctime>

#include "Engine/RawIO.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "MHL/ExistingCopies.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLVerifier.h"
#include "MHL/MHLWriter.h"
#include "Scan/FileScanner.h"

namespace {

const SystemClock wallClock;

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

QString writeList(const QString& root, const QList<MHLWriter::FileInput>& files) {
    return MHLWriter{{}, wallClock, QTimeZone("Europe/Berlin")}.writeGeneration(root, files, {}, "transfer");
}

void largeList() {
    const TemporaryFolder root;
    QList<MHLWriter::FileInput> files;
    for (int i = 0; i < 420'000; ++i) {
        files << MHLWriter::FileInput{
            QStringLiteral("PRIVATE/M4ROOT/CLIP/%1/A001C%2.MXF").arg(i / 1000).arg(i),
            quint64(i),
            dateFromSeconds(1'700'000'000 + i),
            {{HashAlgorithm::xxh64, QStringLiteral("%1").arg(i, 16, 16, QChar('0'))}},
            MHLAction::original,
            wallClock.now()};
    }
    QString list;
    seconds("write a list of 420,000 files", [&] { list = writeList(root.path(), files); });
    std::printf("  %lld MB\n", QFileInfo(list).size() / 1'000'000);
    QList<MHLGeneration> history;
    seconds("read it", [&] { history = MHLReader::history(root.path()); });
    seconds("fold it", [&] { MHLReader::expectedHashes(history); });
}

void check(const char* what, int count, qint64 size) {
    const TemporaryFolder root;
    QList<TestFile> content;
    QList<MHLWriter::FileInput> files;
    for (int i = 0; i < count; ++i) content << TestFile{QStringLiteral("%1/%2").arg(i / 1000).arg(i), size};
    TestFiles::make(root.path(), content);
    sync();
    for (const TestFile& file : content) {
        const auto hashes = RawIO::hashFile(root.path(file.path), {HashAlgorithm::xxh64}, 8 << 20);
        files << MHLWriter::FileInput{file.path, quint64(size),       file.modified,
                                      hashes,    MHLAction::original, {}};
    }
    writeList(root.path(), files);
    std::printf("%s\n", what);
    const double plain = seconds("  read without checksums, file after file", [&] {
        const RawIO::Buffer buffer = RawIO::alignedBuffer(8 << 20);
        for (const TestFile& file : content) {
            const RawIO::File open(RawIO::openRead(root.path(file.path)));
            while (RawIO::readFully(open.fd(), buffer.get(), 8 << 20) == 8 << 20) {
            }
        }
    });
    bool passed = false;
    const double checked =
        seconds("  checked", [&] { passed = MHLVerifier().verify(root.path(), false, {}).passed(); });
    std::printf("  %s, %.2f times the time of reading\n", passed ? "passed" : "FAILED", checked / plain);
}

void existingCopies() {
    const TemporaryFolder disk;
    constexpr int rolls = 200;
    constexpr int filesPerRoll = 2000;
    for (int roll = 0; roll < rolls; ++roll) {
        const QString root = disk.path(QStringLiteral("drive/Day%1/A/A%2").arg(roll / 10).arg(roll));
        QList<TestFile> content;
        QList<MHLWriter::FileInput> files;
        for (int i = 0; i < filesPerRoll; ++i) {
            // The same names and sizes everywhere, which leaves the most to compare.
            content << TestFile{
                QStringLiteral("DCIM/%1/C%2.MP4").arg(i / 1000).arg(i), 100 + i, {}, quint64(roll)};
            files << MHLWriter::FileInput{
                content.last().path,
                quint64(100 + i),
                {},
                {{HashAlgorithm::xxh64, QStringLiteral("%1").arg(roll, 16, 16, QChar('0'))}},
                MHLAction::original,
                {}};
        }
        TestFiles::make(root, content);
        writeList(root, files);
        if (roll == 0) TestFiles::make(disk.path("card"), content);
    }
    const ScanResult card = FileScanner().scan(disk.path("card"));
    const auto search = [&] { ExistingCopies::check(card, disk.path("card"), {{"D", disk.path("drive")}}); };
    seconds("look for a card of 2,000 files among 200 rolls, first time", search);
    seconds("again", search);
    seconds("again", search);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QString only = application.arguments().value(1);
    if (only.isEmpty() || only == "list") largeList();
    if (only.isEmpty() || only == "check") {
        check("4 GB in 8 files", 8, 512 << 20);
        check("1 GB in 10,000 files", 10'000, 100'000);
    }
    if (only.isEmpty() || only == "existing") existingCopies();
}
