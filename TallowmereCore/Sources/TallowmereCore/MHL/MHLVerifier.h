#pragma once

#include <functional>
#include <memory>

#include "MHL/MHLCreator.h"
#include "MHL/MHLVerifyResult.h"
#include "Support/TimedCall.h"

// Proves that a folder still holds what its hash lists say: every listed file is read again from the drive.
struct MHLVerifier {
    std::shared_ptr<CancelToken> cancel;
    std::function<void(quint64 done, quint64 planned)> onProgress;  // in bytes, on the calling thread
    std::chrono::duration<double> patience = devicePatience;        // with a drive that is silent

    // Returns a complete result or throws. With `writeGeneration` the outcome becomes a new list of the
    // folder; otherwise nothing is written. A drive that hangs is given up: ETIMEDOUT.
    MHLVerifyResult verify(const QString& root, bool writeGeneration, const MHLCreator& creator) const;

    struct Roots {
        QStringList folders;   // sorted by path
        QStringList unlisted;  // where more may lie: folders that could not be listed to their end
        QStringList lost;      // that are gone, while their lists are still in a report folder
    };
    // The folders with hash lists at or below a folder. One that lies in another is left out if the outer
    // lists name all its files. `onFolder` is called again and again: a sign of life, which may throw.
    static Roots mhlRoots(const QString& below, int maxDepth,
                          const std::function<void()>& onFolder = nullptr);
};
