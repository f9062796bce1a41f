#pragma once

#include "Engine/JobRecorder.h"
#include "Engine/Writer.h"

// One file on its way from the card to the destinations that still need it. Its thread reads the card; every
// destination has a Writer of its own. Several files are on their way at once, and the run's thread records
// them in the job's order.
class FileCopy {
public:
    using Hashes = QMap<HashAlgorithm, QString>;
    struct Target {
        qsizetype destination = 0;       // in the job
        std::optional<QString> badCopy;  // the checksum of a faulty copy of our own that may lie there
        bool isDoubtful = false;         // the card itself gave it like that: it may be the only true one
    };

    // `olderVersions` are the checksums of what the card had in the file's place before.
    FileCopy(CopyContextPtr context, ScannedFile file, std::vector<Target> targets,
             QList<Hashes> olderVersions, CopyMode mode);

    void run();  // the thread

    // For the run's thread.
    bool isFinished() const;
    quint64 bytesDone() const { return bytesRead; }  // the file's share of the progress, up to its size
    // The card, or a drive, cannot be used any more.
    void loseCard(const TMError& error);
    void loseDrive(const CopyPlacePtr& drive);
    // Writes the outcome into the job. Throws what the file's thread could not deal with; a cancelled file
    // records nothing.
    void record(JobRecorder& recorder);

    const ScannedFile file;

private:
    using Entry = std::function<void(JobRecorder&)>;
    struct Part {  // one destination's part in the file
        Target target;
        WriterPtr writer;
    };

    void copy();
    Part start(const Target& target, Writer::Order order);
    QList<HashAlgorithm> algorithmsToLook() const;
    bool wasProved(qsizetype destination, const Hashes& hashes) const;
    bool isOlderVersion(const Hashes& existing) const;
    SourceRead readCard(const std::vector<Part>& parts, quint64 reads,
                        const std::optional<Hashes>& expected = {});
    void feed(const std::vector<Part>& parts, quint64 reads, SourceRead& read);
    std::optional<Hashes> readCardAgain();
    bool noteCopies(const std::vector<Part>& parts, const SourceRead& read);
    void noteExisting(const Part& part, const Hashes& hashes);
    void note(Entry entry);
    void expectCard(bool expected);

    const CopyContextPtr context;
    const std::vector<Target> targets;
    const QList<Hashes> olderVersions;
    const CopyMode mode;
    std::unique_ptr<Device::Ticket> ticket;  // for the first read: the card is read in the job's order
    std::atomic<quint64> bytesRead = 0;

    mutable std::mutex lock;  // guards what follows
    std::vector<Part> started;
    std::vector<Entry> entries;
    std::exception_ptr failure;
    bool needsCard = true;  // the card has not done its part yet
    bool finished = false;
};
using FileCopyPtr = std::shared_ptr<FileCopy>;
