#pragma once

#include <deque>

#include "Engine/Conductor.h"
#include "Engine/FileCopy.h"

// The first half of a job: brings every file to every destination that still needs it.
class CopyPhase {
public:
    CopyPhase(Conductor& conductor, JobRecorder& recorder, JobState& job,
              std::function<void()> onStateChange);

    // Makes the destinations' folders, removes left-overs, and finds out which drives take part. Gives the
    // files that the job takes for copied but that a power cut has undone to be copied again.
    void prepareDestinations(bool isResumed);
    void copyFiles();
    // Forces the drives to write out what they still have in their caches.
    void flushDestinations();
    void checkSlowDestinations();

private:
    struct Prepared;
    struct Blocked {  // a folder that a drive cannot take
        QString path;
        TMError reason;
    };
    static bool isBelow(const QString& path, const QList<Blocked>& folders);

    void openCard();
    void leaveFailedDrives();
    FileCopyPtr start(const ScannedFile& file);
    QList<FileCopy::Hashes> olderVersions(const QString& relativePath) const;
    bool hasRoom() const;
    void endLine();

    Conductor& conductor;
    JobRecorder& recorder;
    JobState& job;
    const std::function<void()> onStateChange;
    const CopyContextPtr context;
    std::vector<QList<Blocked>> blocked;  // by destination
    std::deque<FileCopyPtr> line;         // the files on their way, in job order; none for files without work
};
