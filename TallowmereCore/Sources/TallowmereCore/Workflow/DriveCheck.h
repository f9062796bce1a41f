#pragma once

#include "Automation/TallowmereContext.h"
#include "MHL/MHLVerifyResult.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// Reads everything again that the hash lists on a drive name, and compares it with them: whether the drive
// loses data, or files are missing. Nothing on the drive is changed.
//
//     const auto found = DriveCheck{.context = context, .cancel = cancel}.drive(volume);
//
// Takes hours: never on the main thread. Whatever it finds is in the history when it returns. It ends when
// the drive is ejected, and gives up one that hangs.
struct DriveCheck {
    struct Progress {
        quint64 done = 0;   // bytes
        quint64 total = 0;  // 0 until it is known
        QString folder = {};
        QList<LText> problems = {};  // so far
        bool operator==(const Progress&) const = default;
    };
    struct Result {
        QList<MHLVerifyResult> folders;  // those that were read to their end
        QList<LText> problems;           // why something could not be checked
        bool isStopped = false;

        bool isComplete() const { return !folders.isEmpty() && problems.isEmpty() && !isStopped; }
        bool hasDifferences() const;
        bool passed() const { return isComplete() && !hasDifferences(); }
        bool operator==(const Result&) const = default;
    };

    ContextPtr context;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::function<void(const Progress&)> onProgress = {};  // on the calling thread
    std::chrono::duration<double> patience{devicePatience};

    Result drive(const VolumeInfo& drive) const;
    // The folder itself is one that cannot be checked when there are no hash lists at or below it.
    Result folder(const QString& folder) const;
};
