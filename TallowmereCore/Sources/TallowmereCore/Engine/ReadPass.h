#pragma once

#include "Engine/ReadBlocks.h"

// Reads many files of one card or drive again, past every cache, and gives their checksums. Small files are
// read side by side.
class ReadPass : public std::enable_shared_from_this<ReadPass> {
public:
    struct File {
        QString relativePath;
        quint64 size = 0;
        QList<HashAlgorithm> algorithms;
    };
    // Neither: the file was not reached.
    struct Outcome {
        std::optional<ReadFileResult> read;
        std::optional<TMError> error;
    };

    ReadPass(CopyContextPtr context, CopyPlacePtr place, std::vector<File> files);

    // For whoever follows the pass closely. Set before start(); called on the reading threads.
    std::function<void(quint64 bytes)> onBlock;
    std::function<void(const Outcome&)> onFile;

    void start();
    bool isFinished() const;  // or given up
    quint64 bytesDone() const { return bytes; }
    quint64 bytesTotal() const { return total; }
    qint64 filesDone() const;
    std::optional<QString> currentFile() const;
    // What the device's cache still held could not be dropped, and was perhaps read instead of the medium.
    bool mayBeFromMemory() const { return fromMemory; }

    // In the order of the files. What an abandoned thread still finds out later is not in it.
    std::vector<Outcome> outcomes() const;
    const std::vector<File>& list() const { return files; }
    const CopyPlacePtr& place() const { return place_; }

private:
    void work();
    std::optional<size_t> next();
    void emptyCaches();

    const CopyContextPtr context;
    const CopyPlacePtr place_;
    const std::vector<File> files;
    quint64 total = 0;
    std::atomic<quint64> bytes = 0;
    std::atomic<bool> fromMemory = false;

    mutable std::mutex lock;  // guards what follows
    std::vector<Outcome> results;
    size_t taken = 0;
    qint64 done = 0;
    int workers = 0;
};
using ReadPassPtr = std::shared_ptr<ReadPass>;
