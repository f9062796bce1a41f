#pragma once

#include "Automation/CopyRetries.h"

// Mounts drives anew that could not write something, so that they count again: see FailedMounts. Where that
// fails, somebody has to plug them in again. Main thread.
class DriveRemounts {
public:
    // `mounted` is told of each one that is back.
    DriveRemounts(CardBoard& board, DestinationDrives& drives, CopyRetries& retries,
                  std::function<void(const DiskInfo&)> mounted);

    void start();
    void look();  // at once; it is also done again and again

private:
    struct Outcome {
        QList<DiskInfo> back, stuck;
    };
    static Outcome mountAnew(const QSet<QString>& inUse, const QList<DiskInfo>& stuckBefore);
    void finish(const Outcome& outcome);
    QSet<QString> inUse() const;

    CardBoard& board;
    DestinationDrives& drives;
    CopyRetries& retries;
    const std::function<void(const DiskInfo&)> mounted;
    QTimer timer;
    bool isLooking = false;
    QList<DiskInfo> stuck;
    std::optional<LText> note;  // that was given for them
};
