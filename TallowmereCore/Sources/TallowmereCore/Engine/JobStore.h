#pragma once

#include <chrono>
#include <mutex>

#include "Engine/JobState.h"

// Keeps every copy job as one file in one folder, so that an interrupted copy is found at the next launch.
// Any thread may call it. Nothing here throws.
class JobStore {
public:
    explicit JobStore(const QString& directory);

    QString directory() const { return folder; }
    QString path(const QUuid& id) const;

    // Writes the job, but without `force` at most once a second: a copy reports a change after every file.
    // What cannot be saved is logged and shown (SaveProblems).
    void save(const JobState& job, bool force);

    std::optional<JobState> load(const QUuid& id) const;
    QList<JobState> all() const;  // oldest first
    // Those that were started and can be resumed. Files of jobs that are known to be settled are not even
    // read.
    QList<JobState> unfinished(const QSet<QUuid>& settled = {}) const;
    void remove(const QUuid& id);

private:
    QList<JobState> load(const QSet<QUuid>& without) const;

    using Moment = std::chrono::steady_clock::time_point;

    const QString folder;
    std::mutex lock;               // for saving: two writes of one file must not meet
    QMap<QUuid, Moment> nextSave;  // when it may be written again without force
};
