#pragma once

#include "History/CardRecord.h"
#include "MHL/MHLReader.h"
#include "Support/CancelToken.h"

// Replaces damaged and missing files of a card's copy from the card's other copies. A file is only replaced
// by one that has the right checksum, at its source and when it is read again from the repaired drive.
class CopyRepair {
public:
    // `folder` is the roll folder on the drive that is repaired, and `volumes` are all that are mounted.
    // Reads the folder's hash lists; without them nothing can be repaired.
    CopyRepair(const QString& folder, const VolumeInfo& drive, const CardRecord& record,
               const QList<VolumeInfo>& volumes, std::shared_ptr<CancelToken> cancel);

    // The path is relative to the folder. False when no copy could serve.
    bool repairFile(const QString& path);

private:
    struct Wanted;
    bool replace(const QString& source, const Wanted& wanted) const;

    const QString folder;
    const VolumeInfo drive;
    const QList<VolumeInfo> volumes;
    const std::shared_ptr<CancelToken> cancel;
    MHLReader::Entries expected;
    QList<VerifiedCopy> copies;  // on other drives, without those that did not answer
};
