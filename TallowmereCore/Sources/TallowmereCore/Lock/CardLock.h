#pragma once

#include <functional>
#include <memory>

#include "Hashing/HashAlgorithm.h"
#include "History/CardRecord.h"
#include "Lock/LockError.h"
#include "Scan/ScanResult.h"
#include "Volumes/VolumeProvider.h"

// Keeps a camera from recording over a card by accident: its partition table is replaced by one that cameras
// do not know, over the same partition. Computers still read the card, and its files are not touched.
//
// The only code that writes to a camera card. It writes nothing but the sectors that a partition table takes,
// saves these first, and puts them back when anything is wrong afterwards.
//
// Blocks for up to minutes and may ask for an administrator's consent: never on the main thread. Throws
// LockError, or TMError when the saved sectors cannot be written or read. Nothing is changed in the record:
// the caller notes lockedAt, unlockedAt and lockBackupPath.
namespace CardLock {

struct LockResult {
    QString backupDir;            // with the saved sectors: for CardRecord::lockBackupPath
    QList<QString> backupCopies;  // more of them, on the drives
    bool gptBackup = false;       // there was room for the table's second copy at the end of the card
    QString mountPath;            // where the card is now
};

// Why the card may not be locked; empty when it may. `cardScan` is what lies on it now, none when it could
// not be read. Looks at every file of every copy.
QList<LText> conditions(const CardRecord& record, const std::optional<VolumeInfo>& cardVolume,
                        const std::optional<ScanResult>& cardScan);

// `reportDirs` are the report folders on the drives. `hashAlgorithm` is that of the record's fileHashes.
//
// `beforeWriting` gets the folder with the saved sectors. From then on the card may be locked, whatever
// becomes of this program: whoever notes the folder now can always unlock it. The card is as it was only if a
// LockError says so: one of another kind than verifyFailed, or with isRestored().
LockResult lock(const CardRecord& record, const VolumeInfo& cardVolume, const QList<QString>& reportDirs,
                HashAlgorithm hashAlgorithm, const std::shared_ptr<VolumeProvider>& volumes, Date now,
                const std::function<void(const QString&)>& beforeWriting = nullptr);

// Puts the saved sectors back. The card is named by its volume, or by its whole disk when it is not mounted.
// Gives where it is mounted afterwards.
std::optional<QString> unlock(const QString& backupDir, const std::optional<VolumeInfo>& cardVolume,
                              const std::optional<QString>& wholeDisk,
                              const std::shared_ptr<VolumeProvider>& volumes);

}  // namespace CardLock
