/*
 * Measures a drive by writing blocks to a file of its own and reading them back for comparison.
 * One Pattern serves both passes: it rebuilds block n from the same random base, so nothing that
 * was written has to be kept. Writing ends at the planned size, at the time limit or on cancel,
 * and reading then covers no more than the blocks that were written. Speeds, errors and wrong data
 * go into the caller's outcome.
 */
#include "Workflow/WriteTest.h"

#include <QDir>
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QUuid>
#include <QtEndian>

#include "Volumes/VolumeFolder.h"

namespace {

constexpr size_t blockSize = 8 * 1024 * 1024;
constexpr size_t pageSize = 4096;
constexpr quint64 mostUnflushed = 8;  // blocks
const QString prefix = u".Vasterline-Test-"_s;
const QString suffix = u".tmp"_s;

class Stopwatch {
public:
    Stopwatch() { time.start(); }
    double seconds() const { return double(time.nsecsElapsed()) / 1e9; }

private:
    QElapsedTimer time;
};

// Random bytes, in which every page of every block is marked: no two are the same.
class Pattern {
public:
    Pattern() {
        auto* words = reinterpret_cast<quint32*>(bytes.get());
        QRandomGenerator::system()->fillRange(words, blockSize / sizeof *words);
    }
    // Only the first eight bytes of each page change: the block number in the upper 32 bits, the
    // offset in the lower. The page at 8192 of block 3 starts with 3 << 32 | 8192. The pointer
    // leads to the one shared buffer, so its content holds only until the next call.
    const unsigned char* block(quint64 number) {
        for (size_t offset = 0; offset < blockSize; offset += pageSize)
            qToLittleEndian<quint64>(number << 32 | offset, bytes.get() + offset);
        return bytes.get();
    }

private:
    const RawIO::Buffer bytes = RawIO::alignedBuffer(blockSize);
};

// With the companion that a Mac makes on some file systems.
void remove(const HeldFolder& folder, const QString& name) {
    folder.removeFile(name);
    folder.removeFile(u"._"_s + name);
}

void removeLeftOvers(const HeldFolder& folder) {
    for (const QString& name : QDir(folder.heldPath()).entryList(QDir::Files | QDir::Hidden)) {
        if (!name.startsWith(prefix) || !name.endsWith(suffix)) continue;
        // Only a full UUID between prefix and suffix marks a file as one of these, so other files
        // with a similar name stay.
        const QString id = name.mid(prefix.size(), name.size() - prefix.size() - suffix.size());
        if (id.size() == 36 && !QUuid::fromString(id).isNull()) remove(folder, name);
    }
}

}  // namespace

void DeviceTest::writeAndRead(const VolumeInfo& drive, const Limits& limits, const CancelToken& cancel,
                              const Progress& progress, Outcome& outcome) {
    const QString name = prefix + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper() + suffix;
    std::optional<HeldFolder> folder;
    RawIO::File output;
    try {
        folder.emplace(VolumeFolder::make(drive.mountPath, {drive.mountPath, drive.uuid}));
        removeLeftOvers(*folder);
        output = RawIO::File(folder->createExclusive(name));
    } catch (const TMError&) {
        ++outcome.errors;
        return;
    }
    // Set up only once folder and file exist, so every later return closes the file first and then
    // removes it.
    const auto cleanUp = qScopeGuard([&] {
        output.close();
        remove(*folder, name);
    });

    Pattern pattern;
    const quint64 planned = std::max<quint64>(1, limits.bytes / blockSize);
    quint64 written = 0;
    const Stopwatch writing;
    try {
        // What the system still holds in memory is not written yet. A very slow drive gets less at once, so
        // that it is not taken for one that hangs.
        quint64 unflushed = 0, interval = 1;
        while (written < planned && !cancel.isCancelled() && writing.seconds() < limits.seconds) {
            RawIO::writeFully(output.fd(), pattern.block(written), blockSize);
            ++written;
            // The interval doubles after each flush that takes under a second, up to 8 blocks. On
            // a fast drive the flushes follow blocks 1, 3, 7, 15 and 23.
            if (++unflushed >= interval) {
                const Stopwatch flushing;
                RawIO::fullSync(output.fd());
                if (flushing.seconds() < 1) interval = std::min(2 * interval, mostUnflushed);
                unflushed = 0;
            }
            progress(0.5 * std::min(1.0, std::max(double(written) / double(planned),
                                                  writing.seconds() / limits.seconds)));
        }
    } catch (const TMError&) {
        ++outcome.errors;
    }
    // An error while writing does not end the test: the blocks completed before it are still timed
    // and read back.
    if (written == 0 || cancel.isCancelled()) return;
    try {
        RawIO::fullSync(output.fd());
        outcome.writeBytes = written * blockSize;
        outcome.writeSeconds = writing.seconds();
        progress(0.5);
        outcome.fromMemory = !FileIO::dropDeviceCache(drive.mountPath, true);
        progress(0.5);

        const RawIO::File input(folder->openRead(name));
        const RawIO::Buffer buffer = RawIO::alignedBuffer(blockSize);
        quint64 read = 0;
        double comparing = 0;
        const Stopwatch reading;
        // Runs on an exception too, so blocks read before an error still count. The time spent
        // comparing is taken off, and reads that may come from memory give no speed at all.
        const auto account = qScopeGuard([&] {
            if (outcome.fromMemory) return;
            outcome.readBytes = read * blockSize;
            outcome.readSeconds = std::max(0.0, reading.seconds() - comparing);
        });
        while (read < written && !cancel.isCancelled() && reading.seconds() < limits.seconds) {
            if (RawIO::readFully(input.fd(), buffer.get(), blockSize) != blockSize)
                throw TMError::io(u"read "_s + name, EIO);
            const Stopwatch comparison;
            if (memcmp(buffer.get(), pattern.block(read), blockSize) != 0) outcome.wrongData = true;
            comparing += comparison.seconds();
            ++read;
            progress(0.5 + 0.5 * double(read) / double(written));
        }
    } catch (const TMError&) {
        ++outcome.errors;
    }
}
