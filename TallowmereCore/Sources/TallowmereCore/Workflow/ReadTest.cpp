/*
 * Measures how fast a folder's files can be read. It lists the files by size, asks the system to
 * drop what it has cached of the device, and then reads block by block until a limit is reached,
 * the files run out or the caller cancels. Listing and cache dropping come before the clock
 * starts, so they don't count towards the speed.
 */
#include "Workflow/ReadTest.h"

#include <QElapsedTimer>

#include "Files/RawIO.h"
#include "Platform/FileIO.h"
#include "Platform/FolderWalk.h"

namespace {

constexpr size_t blockSize = 8 * 1024 * 1024;
constexpr double listingSeconds = 5;

}  // namespace

QStringList ReadTest::largestFiles(const QString& folder, double seconds) {
    QElapsedTimer time;
    time.start();
    std::vector<std::pair<quint64, QString>> files;
    try {
        walkFolder(folder, [&](const FolderEntry& entry) {
            // Throwing is the way out of the walk when time is up; the catch below keeps the files
            // found so far.
            if (double(time.elapsed()) / 1000 > seconds) throw TMError::cancelled();
            if (entry.name.startsWith(u'.')) return false;
            if (entry.kind == FolderEntry::Kind::file && entry.size > 0)
                files.emplace_back(entry.size, folder + u'/' + entry.path);
            return true;
        });
    } catch (const TMError&) {
        // What was found by now is enough.
    }
    std::ranges::stable_sort(files, std::greater(), &std::pair<quint64, QString>::first);
    QStringList paths;
    for (const auto& file : files) paths << file.second;
    return paths;
}

ReadTest ReadTest::run(const QString& folder, quint64 maxBytes, double maxSeconds, const CancelToken& cancel,
                       const Progress& progress) {
    const QStringList files = largestFiles(folder, listingSeconds);
    progress(0);
    ReadTest test{.fromMemory = !FileIO::dropDeviceCache(folder, false)};
    progress(0);
    const RawIO::Buffer buffer = RawIO::alignedBuffer(blockSize);

    QElapsedTimer time;
    time.start();
    const auto elapsed = [&] { return double(time.nsecsElapsed()) / 1e9; };
    const auto isOver = [&] {
        // Looked at between blocks only, so the last block may overshoot: with maxBytes at
        // 10,000,000, a large file is read to 16,777,216.
        return cancel.isCancelled() || test.bytes >= maxBytes || elapsed() > maxSeconds;
    };
    for (const QString& path : files) {
        if (isOver()) break;
        try {
            const RawIO::File file(RawIO::openRead(path));
            while (!isOver()) {
                const size_t count = RawIO::readFully(file.fd(), buffer.get(), blockSize);
                test.bytes += count;
                // Follows whichever limit is nearer.
                progress(
                    std::min(1.0, std::max(double(test.bytes) / double(maxBytes), elapsed() / maxSeconds)));
                // A short block means the end of the file.
                if (count < blockSize) break;
            }
        } catch (const TMError& error) {
            if (error.errorNumber() != EACCES)
                ++test.errors;  // somebody else's file is no fault of the device
        }
    }
    test.seconds = elapsed();
    // Cleared only now, because the loop needs the count for its limit and the progress.
    if (test.fromMemory) test.bytes = 0;
    return test;
}
