#pragma once

#include <optional>

#include "Lock/PartitionTable.h"
#include "Support/Date.h"

// The sectors that a lock replaces are kept in a folder "Kartensperre", so that the card can be unlocked.
namespace CardLock {

// "sperre.json", beside the sectors themselves.
struct Backup {
    QUuid recordID;
    QString roll;
    std::optional<QString> cardVolumeUUID;
    Layout layout;
    QString headSHA256;
    QString tailSHA256;
    std::optional<QString> lockedHeadSHA256;
    bool tailWritten = false;  // whether the lock wrote the tail too
    Date createdAt;
    // In the locked table. With them, a card is known whose unlocking stopped half-way.
    std::optional<QUuid> diskGUID;
    std::optional<QUuid> partitionGUID;

    JSON_FIELDS(Backup, recordID, roll, cardVolumeUUID, layout, headSHA256, tailSHA256, lockedHeadSHA256,
                tailWritten, createdAt, diskGUID, partitionGUID)
    bool operator==(const Backup&) const = default;
};

struct SavedCard {
    Backup backup;
    Sectors sectors;  // as they were, always with the tail

    // What an unlocked card has to hold again.
    Sectors toRestore() const { return {sectors.head, backup.tailWritten ? sectors.tail : QByteArray()}; }
    // Whether each of these sectors is the old one or the locked one.
    bool isOurs(const Sectors& found) const;
};

// Where a card's sectors are kept below the support folder or a report folder.
QString backupFolder(const QString& parent, const QString& roll, const QUuid& record);

// Throws TMError. Waits for the drive: not on the main thread.
void writeBackup(const SavedCard& card, const QString& folder, const std::optional<QString>& volumeUUID);
// Throws LockError when the sectors are not the ones that were saved, and TMError.
SavedCard readBackup(const QString& folder);

}  // namespace CardLock
