// Plans the interrupted copy of a card with 1,000 Sony clips among 20,000 files, with two drives. A bare
// program lists the card, reads the same pieces of its files and asks each drive once for the status of every
// file. Both begin with empty caches.
//
// It needs root, for the disks: images below the folder for temporary files.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QtEndian>
#include <filesystem>

#include "DiskBenchmark.h"
#include "Kit/CameraFiles.h"
#include "Kit/Command.h"
#include "Kit/TestFiles.h"
#include "Planning/CardPlanner.h"
#include "Scan/FileScanner.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

constexpr int rounds = 5;  // the best one counts, so that other programs disturb less
// A clip is two files, the MXF and its sidecar, so the card holds 2 * 1,000 + 18,000 = 20,000
// files. The first 15,000 of the scan are already on both drives.
constexpr int clips = 1'000;
constexpr int others = 18'000;
constexpr int copied = 15'000;

// With the index that cameras write at the end.
QByteArray clipBody() {
    QByteArray file = CameraFiles::mxf(QByteArray(100'000, 'x'));
    const quint64 footer = 100'000;
    // These 24 bytes and 12 zero bytes make an index of 36. Its last 12 bytes are then filled,
    // both numbers in big-endian order: 8 bytes for the place 100,000 and 4 for the index's own
    // length, 36. A reader can therefore start with the last 4 bytes of the file and find the rest
    // from there.
    QByteArray index = QByteArray::fromHex(
                           "060e2b34020501010d01020101110100"
                           "8300000c"
                           "00000001") +
                       QByteArray(12, 0);
    qToBigEndian(footer, index.data() + index.size() - 12);
    qToBigEndian(quint32(index.size()), index.data() + index.size() - 4);
    return file + index;
}

// The constructor builds the state after an interrupted copy: a full card, a partial record in the
// history and the same 15,000 files on both drives. run() then compares the real scan and plan
// with bare() on this state. The planning changes none of the files, so the rounds can repeat on
// the same disks.
class Bench {
public:
    explicit Bench(const QString& fileSystem)
        : card({.name = "CARD", .fileSystem = fileSystem, .size = 1 << 30}),
          first({.name = "FIRST", .fileSystem = fileSystem, .size = 1 << 30}),
          second({.name = "SECOND", .size = 1 << 30}) {
        std::printf("%s\n", qPrintable(fileSystem));
        const QByteArray body = clipBody();
        for (int i = 1; i <= clips; ++i) {
            const QString name = card.path(u"XDROOT/Clip/A001C%1_260301AB"_s.arg(i, 4, 10, QChar('0')));
            TestFiles::write(name + ".MXF", body);
            TestFiles::write(name + "M01.XML", CameraFiles::SonySidecar().xml());
        }
        QList<TestFile> files;
        for (int i = 0; i < others; ++i)
            files << TestFile{u"XDROOT/Sub/%1/%2.BIN"_s.arg(i / 1000).arg(i), 500};
        TestFiles::make(card.path(), files);

        // This plan is made while the history is still empty. Its volume, fingerprint and roll
        // folder go into the record, so that the later plans can recognise the card and look in
        // the folder that is filled below.
        const CardPlan begun = plan();
        history.upsert({.projectID = project.id,
                        .cardVolumeUUID = begun.cardVolumeUUID,
                        .fingerprint = begun.fingerprint,
                        .letter = begun.letter,
                        .roll = begun.roll,
                        .day = begun.day,
                        .status = CardStatus::partial,
                        .rollFolder = begun.rollComponents});
        folder = begun.rollPath();
        for (const TestDrive* drive : {&first, &second})
            for (const ScannedFile& file : begun.scan.files.first(copied))
                TestFiles::write(drive->path(folder + '/' + file.relativePath),
                                 TestFiles::read(card.path(file.relativePath)));
    }

    void run() {
        double own = 1e9, other = 1e9;
        for (int round = 0; round < rounds; ++round) {
            other = std::min(other, secondsWithoutCache([&] { bare(); }));
            own = std::min(own, secondsWithoutCache([&] {
                               // A plan that overlooks the earlier copy would do less work and
                               // look fast. The round counts only if exactly 15,000 files were
                               // matched.
                               const CardPlan plan = this->plan();
                               if (!plan.resumed || plan.resumed->matchedFiles != copied)
                                   throw std::runtime_error("It did not find the interrupted copy");
                           }));
        }
        // With 1.2 s against 0.9 s the ratio is 1.33 and the goal is reached; 1.5 itself still
        // passes.
        std::printf("  scan and plan %.2f s, bare program %.2f s   ratio %.2f, at most 1.50: %s\n", own,
                    other, own / other, own / other <= 1.5 ? "reached" : "MISSED");
    }

private:
    CardPlan plan() {
        const ScanResult scan = FileScanner().scan(card.path());
        return CardPlanner(clock).plan(card.path(), SystemVolumeProvider().volumeFor(card.path()), scan,
                                       project, history, {first.path(), second.path()});
    }

    // The disks are ejected and connected again before the clock starts, so the result holds the
    // time of the work alone.
    double secondsWithoutCache(const std::function<void()>& work) {
        for (TestDrive* drive : {&card, &first, &second}) {
            drive->eject();
            drive->connect();
        }
        runTool("sync", {});
        QFile caches("/proc/sys/vm/drop_caches");
        if (!caches.open(QIODevice::WriteOnly) || caches.write("3") != 1)
            throw std::runtime_error("Can't empty the cache");
        return secondsFor(work);
    }

    void bare() const {
        namespace fs = std::filesystem;
        const std::string root = card.path().toStdString();
        std::vector<std::string> files;
        struct stat status;
        for (const auto& entry : fs::recursive_directory_iterator(root)) {
            // lstat doesn't follow links, so links and folders drop out here. The stored path
            // keeps its leading slash, as in "/XDROOT/Sub/0/1.BIN", and can be appended directly
            // to the card's root or to a copy's folder.
            const std::string path = entry.path();
            if (lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode))
                files.push_back(path.substr(root.size()));
        }
        for (const std::string& file : files) {
            const bool isClip = file.ends_with(".MXF");
            if (!isClip && !file.ends_with("M01.XML")) continue;
            const int fd = open((root + file).c_str(), O_RDONLY);
            char buffer[4096];
            if (isClip) {
                fstat(fd, &status);
                // The three reads follow the index that clipBody() wrote: its length in the last 4
                // bytes, the whole 36 bytes, then the place 100,000 that it names. The offsets are
                // fixed because this program made the files.
                readAt(fd, buffer, 4, status.st_size - 4);
                readAt(fd, buffer, 36, status.st_size - 36);
                readAt(fd, buffer, 14, 100'000);
            } else {
                readAt(fd, buffer, sizeof buffer, 0);
            }
            close(fd);
        }
        for (const TestDrive* drive : {&first, &second}) {
            const std::string copy = drive->path(folder).toStdString();
            // The results don't matter. A quarter of the files is missing on each drive, and
            // asking for those is part of the work as well.
            for (const std::string& file : files) lstat((copy + file).c_str(), &status);
        }
    }

    static void readAt(int fd, char* buffer, size_t count, off_t place) {
        // A short read is accepted, as a sidecar may be smaller than the buffer. Nothing at all or
        // an error stops the benchmark, also after a failed open, because pread fails on -1.
        if (pread(fd, buffer, count, place) <= 0) throw std::runtime_error("Can't read the card");
    }

    TestDrive card, first, second;
    const SystemClock clock;
    Project project{"Film"};
    History history{TestFolder::unused("support") + "/history.json"};
    QString folder;
};

}  // namespace

int main(int argc, char** argv) {
    return runOnDisks(argc, argv, [] {
        // Each Bench is a temporary object, so the disks of one file system are gone before those
        // of the next are made.
        for (const char* fileSystem : {"ext4", "exfat"}) Bench(fileSystem).run();
    });
}
