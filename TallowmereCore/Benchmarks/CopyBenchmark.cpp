// Compares the copy engine with the least time that its work can take, with a bare program that checks
// nothing, and with what a careful person does by hand: copy, copy again, and checksum all three.
//
//     CopyBenchmark [CASE]     one of the cases below, or all
//
// It needs root, for the disks: three images below the folder for temporary files. TMPDIR=/dev/shm puts them
// into memory, where no other program's disk traffic disturbs them.
#include <sys/resource.h>
#include <unistd.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <future>

#include "DiskBenchmark.h"
#include "Engine/CopyEngine.h"
#include "Engine/JobStore.h"
#include "Files/RawIO.h"
#include "Hashing/StreamingHasher.h"
#include "Kit/Command.h"
#include "Kit/TestFiles.h"
#include "Phones.h"
#include "Scan/FileScanner.h"
#include "Viewer.h"

namespace {

struct Case {
    const char* name;
    int rounds;  // the best one counts, so that other programs disturb less
    bool comparesBare;
    int files;
    qint64 fileSize;
    qint64 speed;                                  // of each disk in bytes per second; 0: as fast as it can
    enum { none, phones, viewer } company = none;  // with whom the same is compared
};

// 256 << 20 is 268,435,456 bytes, so eight such files take 2,147,483,648 bytes and fit on a disk
// of 3 GiB.
constexpr Case cases[] = {
    {"limited", 1, false, 8, 256 << 20, 200'000'000},
    {"unlimited", 5, true, 8, 256 << 20, 0},
    {"small", 1, false, 10'000, 100'000, 0},
    {"phones", 1, false, 8, 256 << 20, 200'000'000, Case::phones},  // they follow, and one plays a clip
    {"viewer", 1, false, 8, 256 << 20, 200'000'000, Case::viewer},  // a clip plays, and thumbnails load
};

class Bench {
public:
    explicit Bench(const Case& test) : test(test) {
        QList<TestFile> files;
        // A folder holds at most 1,000 files: number 2,345 becomes DCIM/2/C2345.MOV.
        for (int i = 0; i < test.files; ++i)
            files << TestFile{u"DCIM/%1/C%2.MOV"_s.arg(i / 1000).arg(i), test.fileSize, TestFile().modified,
                              quint64(i)};
        TestFiles::make(card.path(), files);
        // The limit comes after the files are made, so that filling the card isn't slowed down.
        for (TestDrive* drive : {&card, &first, &second}) {
            if (test.speed > 0 && !drive->limitSpeed(test.speed))
                throw std::runtime_error("Can't limit the speed");
        }
    }

    void run() {
        const double bytes = double(test.files) * double(test.fileSize);
        std::printf("%s: %d files of %.1f MB\n", test.name, test.files, double(test.fileSize) / 1e6);
        if (test.company == Case::phones) return comparePhones();
        if (test.company == Case::viewer) return compareViewer();
        // The first round runs here and the loop starts at 1, so 5 rounds mean five runs of the
        // engine. Engine and bare program take turns, which lets a slow spell of the machine hit
        // both.
        double own = engine();
        double other = test.comparesBare ? bare() : 0;
        for (int round = 1; round < test.rounds; ++round) {
            own = std::min(own, engine());
            if (test.comparesBare) other = std::min(other, bare());
        }
        // The time is the best of the rounds, while cardReads is what the latest run of engine()
        // left there.
        std::printf("  engine              %6.1f s   the card was read %.2f times\n", own, cardReads);
        // At the least, the bytes pass once from the card to both drives at the same time, and
        // once more when all three are read back together. For 2,147,483,648 bytes at 200,000,000
        // per second that is 21.5 s, so the engine may take 23.6 s.
        if (test.speed > 0) compare("unavoidable", 2 * bytes / double(test.speed), own, 1.1);
        if (test.comparesBare) compare("bare program", other, own, 1.2);
        compare("by hand", byHand(), own, test.speed > 0 ? 0.45 : 1);
    }

private:
    // The ratio is the engine's time divided by the other, so smaller is better: 22 s against 21.5
    // s gives 1.02 and reaches a limit of 1.10.
    static void compare(const char* what, double other, double own, double limit) {
        std::printf("  %-18s  %6.1f s   ratio %.2f, at most %.2f: %s\n", what, other, own / other, limit,
                    own / other <= limit ? "reached" : "MISSED");
        std::fflush(stdout);
    }

    void comparePhones() {
        // The clip lies beside the Copy folder, so reset() leaves it in place for both runs.
        TestFiles::make(first.path(), {{"clip.mp4", 400'000'000}});
        const double alone = engine();
        Phones phones(std::make_shared<ShootingDay>(card.path(), first.path()), 10, true);
        // At this rate the 400,000,000 bytes last 32 s, longer than the 21.5 s that two passes
        // over the card need.
        phones.play("clip.mp4", 12'500'000);  // 100 Mbit/s
        const double together = engine();
        std::printf("  %d answers, %.0f MB played\n", int(phones.answers), double(phones.played) / 1e6);
        compare("without phones", alone, together, 1.05);
    }

    void compareViewer() {
        const double alone = engine();
        // The viewer gets a disk of its own, which the engine neither reads nor writes. It is
        // declared before the viewer and so outlives it.
        const TestDrive third({.name = "THIRD", .size = 1 << 30});
        const Viewer viewer(third.path());
        const double together = engine();
        std::printf("  %.0f s of the clip played, %d pictures\n", viewer.position(), int(viewer.pictures));
        compare("without a viewer", alone, together, 1.05);
    }

    // Forgets what earlier rounds left in memory and on the drives.
    void reset() {
        for (TestDrive* drive : {&card, &first, &second}) {
            if (drive != &card) QDir(drive->path("Copy")).removeRecursively();
            // The kernel drops only pages that are already written, so each drive is flushed
            // before the cache is emptied. Otherwise data of the last round would stay in memory
            // and be written during the next one.
            runTool("sync", {"-f", drive->path()});
        }
        emptyCache();
    }

    static void emptyCache() {
        // Writing 3 drops the cached file contents as well as the cached folder entries and
        // inodes. Only root may do it.
        QFile caches("/proc/sys/vm/drop_caches");
        if (!caches.open(QIODevice::WriteOnly) || caches.write("3") != 1)
            throw std::runtime_error("Can't empty the cache");
    }

    double engine() {
        reset();
        QList<DestinationState> destinations;
        for (const TestDrive* drive : {&first, &second})
            destinations << DestinationState{.rootPath = drive->path("Copy"),
                                             .volumeName = drive->path(),
                                             .volumeMountPath = drive->path()};
        // The card is scanned here, before the timer starts, so the result covers the copy and its
        // checks but not the scan.
        JobState job(card.path(), std::nullopt, FileScanner().scan(card.path()), {HashAlgorithm::xxh64},
                     CopyMode::simultaneous, destinations);
        CopyOptions options;
        options.secondSourceRead = true;
        const quint64 before = bytesRead(card);
        const double time = secondsFor([&] {
            // Store and engine are made within the timed part, because saving the job at every
            // change of state belongs to the cost of a copy.
            JobStore store(TestFolder::path() + "/jobs");
            CopyEngine engine(options, std::make_shared<CancelToken>());
            engine.onStateChange = [&](const JobState& state) { store.save(state, false); };
            engine.run(job);
        });
        if (job.phase != JobPhase::done) throw std::runtime_error("The copy failed");
        // The share of the card that really came from its disk: 1.00 means that every byte was
        // read once, 2.00 twice. Reads answered from memory don't count.
        cardReads = double(bytesRead(card) - before) / double(job.totalBytes());
        return time;
    }

    // As the kernel counts them.
    static quint64 bytesRead(const TestDrive& drive) {
        QFile counters("/sys/class/block/" + QFileInfo(drive.disk()).fileName() + "/stat");
        if (!counters.open(QIODevice::ReadOnly)) throw std::runtime_error("Can't read the disk's counters");
        // The third field is the number of sectors read, in units of 512 bytes whatever the disk's
        // own block size: 4,194,304 sectors are 2,147,483,648 bytes. The line is padded with
        // spaces, so it is simplified before it is split.
        return counters.readAll().simplified().split(' ').value(2).toULongLong() * 512;
    }

    // The same reads and writes past the cache, and nothing else.
    double bare() {
        reset();
        return secondsFor([&] {
            for (const QString& path : files()) bareCopy(path);
            // Futures from std::async wait in their destructors. The vector goes at the end of the
            // timed work, so the time includes the slowest of the three readers.
            std::vector<std::future<void>> readers;
            for (const QString& root : {card.path(), first.path("Copy"), second.path("Copy")})
                readers.push_back(std::async(std::launch::async, [this, root] {
                    const auto buffer = RawIO::alignedBuffer(blockSize);
                    for (const QString& path : files()) {
                        const RawIO::File file(RawIO::openRead(root + '/' + path));
                        while (RawIO::readFully(file.fd(), buffer.get(), blockSize) == blockSize) continue;
                    }
                }));
        });
    }

    void bareCopy(const QString& path) {
        const RawIO::File source(RawIO::openRead(card.path(path)));
        std::vector<RawIO::File> targets;
        for (const TestDrive* drive : {&first, &second}) {
            QDir().mkpath(QFileInfo(drive->path("Copy/" + path)).path());
            targets.emplace_back(RawIO::createExclusive(drive->path("Copy/" + path)));
        }
        // Declared after targets and so destroyed first: leaving the function waits for the last
        // writes while their files are still open.
        std::vector<std::future<void>> writes;
        // One buffer is filled while the other is written. Block 1 is read during the writes of
        // block 0, and block 2 may reuse the first buffer because those writes have been waited
        // for by then.
        for (int turn = 0;; turn = 1 - turn) {
            const size_t count = RawIO::readFully(source.fd(), buffers[turn].get(), blockSize);
            // Waits for the writes of the previous block and rethrows their errors. Without it,
            // the next turn would read into a buffer that is still being written out.
            for (auto& write : writes) write.get();
            writes.clear();
            for (const RawIO::File& target : targets)
                writes.push_back(
                    std::async(std::launch::async, [&target, bytes = buffers[turn].get(), count] {
                        RawIO::writeFully(target.fd(), bytes, count);
                        if (count < blockSize) RawIO::fullSync(target.fd());
                    }));
            // A short block is the end of the file, and its writers also flush. A file of 256 MiB
            // gives 16 full blocks and then an empty one, which is there just for the flush.
            if (count < blockSize) break;
        }
    }

    // Both copies are flushed, as ejecting the drives does, and the checksums read what is on the disks.
    double byHand() {
        reset();
        return secondsFor([&] {
            for (const TestDrive* drive : {&first, &second}) {
                // Since reset() removed Copy, cp makes it the copy of DCIM itself instead of
                // putting a DCIM folder into it. That is why the checksums below start at Copy.
                runTool("cp", {"-a", card.path("DCIM"), drive->path("Copy")});
                runTool("sync", {"-f", drive->path()});
            }
            emptyCache();
            for (const QString& root : {card.path("DCIM"), first.path("Copy"), second.path("Copy")})
                checksum(root);
        });
    }

    // Like a checksum tool: one file after the other, with the system reading ahead.
    static void checksum(const QString& root) {
        QByteArray buffer(1 << 20, 0);
        QDirIterator all(root, QDir::Files, QDirIterator::Subdirectories);
        while (all.hasNext()) {
            QFile file(all.next());
            if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
                throw std::runtime_error("Can't read");
            const auto hasher = makeHasher(HashAlgorithm::xxh64);
            for (qint64 count; (count = file.read(buffer.data(), buffer.size())) > 0;)
                hasher->update(buffer.constData(), size_t(count));
            hasher->finalize();
        }
    }

    // The paths are relative to the card, so bare() can put them behind the root of the card or of
    // either copy.
    QStringList files() const {
        QStringList list;
        for (const ScannedFile& file : FileScanner().scan(card.path()).files) list << file.relativePath;
        return list;
    }

    static constexpr size_t blockSize = 16 << 20;

    const Case test;
    double cardReads = 0;
    // For the bare program: one is written while the other is read.
    const RawIO::Buffer buffers[2] = {RawIO::alignedBuffer(blockSize), RawIO::alignedBuffer(blockSize)};
    // Members are initialised in the order of their declaration, so the size has to stand before
    // the drives that use it.
    const qint64 diskSize = 3ll << 30;
    TestDrive card{{.name = "CARD", .size = diskSize}};
    TestDrive first{{.name = "FIRST", .size = diskSize}};
    TestDrive second{{.name = "SECOND", .size = diskSize}};
};

}  // namespace

int main(int argc, char** argv) {
    return runOnDisks(argc, argv, [&] {
        qputenv("XDG_DATA_HOME", (TestFolder::path() + "/data").toUtf8());
        // Each Bench is a temporary, so its drives are gone before the next case makes its own. A
        // name that matches no case runs none.
        for (const Case& test : cases)
            if (argc < 2 || QLatin1String(argv[1]) == QLatin1String(test.name)) Bench(test).run();
        struct rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        // Linux gives the peak in KiB. It is the highest of the whole process, over the cases that
        // ran, and leaves out child processes such as cp.
        std::printf("most memory used: %ld MB\n", usage.ru_maxrss / 1024);
    });
}
