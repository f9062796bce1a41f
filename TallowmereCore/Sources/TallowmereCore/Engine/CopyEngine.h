#pragma once

#include "Engine/CopyOptions.h"
#include "Engine/CopyProgress.h"
#include "Support/CancelToken.h"
#include "Support/Clock.h"
#include "Support/TimedCall.h"

// Copies one card to all destinations of a job with a single read of the card, reads every copy back, reads
// the card a second time, and leaves the outcome in the job's state. One engine runs one job.
//
// The thread that calls run() blocks until the job ends. It never touches a card or a drive itself: other
// threads do, and one that hangs there is left behind. The calling thread alone changes the job and makes all
// callbacks.
class CopyEngine {
public:
    CopyEngine(const CopyOptions& options, std::shared_ptr<CancelToken> cancel);

    std::function<void(const CopyProgress&)> onProgress;
    // The caller's chance to save the job. It comes after every file, so look at the job and keep no copy.
    std::function<void(const JobState&)> onStateChange;
    // After each block read from the card while copying: the file, and how much of it has been read.
    std::function<void(const QString&, quint64)> afterBlockRead;
    std::shared_ptr<const Clock> clock = std::make_shared<SystemClock>();
    // The checksums, as JobState::sourceHashes, of what was proved before to lie in each destination, by its
    // root path. Where the card still has such a file, and the copy has its date but other bytes, it has
    // decayed on its drive, and is replaced.
    QMap<QString, QMap<QString, QMap<QString, QString>>> provedBefore;
    // How long a card or a drive may go without a sign of life.
    std::chrono::duration<double> patience{devicePatience};

    // Never throws: every failure ends up in the state.
    JobState run(JobState& job);

private:
    const CopyOptions options;
    const std::shared_ptr<CancelToken> cancel;
};
