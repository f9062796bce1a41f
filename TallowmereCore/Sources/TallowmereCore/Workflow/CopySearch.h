#pragma once

#include "History/CardRecord.h"
#include "Scan/ScanResult.h"
#include "Support/TimedCall.h"

// Looks for the copies of cards on the connected drives. A drive that does not answer counts as not
// connected, and is not asked again for each copy that should be on it. With a token, a cancel is thrown as
// TMError::cancelled.
struct CopySearch {
    QList<VolumeInfo> volumes;
    std::chrono::duration<double> patience{devicePatience};
    const CancelToken* cancel = nullptr;

    std::optional<QString> locate(const VerifiedCopy& copy) const;  // the roll folder
    std::optional<ScanResult> list(const QString& folder) const;    // none also when it cannot be opened
};
