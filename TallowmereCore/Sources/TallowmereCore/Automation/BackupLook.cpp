/*
 * Looks at the copies of many cards in one go and then checks the bad news against the disks. The
 * first pass takes BackupCheck::state() for each copy; only after it does DisksAfterwards go over
 * those not present, telling a drive that was erased from one that is away, and a lost file from a
 * drive unplugged during the look. Answers stand at the same index as their cards, and when the
 * time is up the list is just shorter, so callers can go on from its size. The noting variant
 * passes the findings on to the history.
 */
#include "Automation/BackupLook.h"

#include "Platform/Disks.h"
#include "Volumes/HeldVolumes.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

using Kind = BackupCheck::State::Kind;

// What the disks tell about copies that were not found.
class DisksAfterwards {
public:
    // Keeps a reference to the list, which has to outlive this object. The answers about mounts
    // and disks are kept for its lifetime, so it is meant for one pass.
    explicit DisksAfterwards(const QList<VolumeInfo>& volumes) : volumes(volumes) {}

    // If the copy's volume is not connected, its state came from the record and can only turn into
    // replaced. If it is connected, only missing is doubted; damaged stays.
    void correct(const CardRecord& record, qsizetype index, BackupCheck::State& state) {
        const VerifiedCopy& copy = record.copies[index];
        const auto volume = std::ranges::find_if(volumes, [&](const VolumeInfo& candidate) {
            return copy.volumeUUID && candidate.uuid == copy.volumeUUID;
        });
        if (volume == volumes.end()) {
            if (isErased(copy, record.totalBytes)) state = {.kind = Kind::replaced};
        } else if (state.kind == Kind::missing && !isStillThere(*volume)) {
            // A drive that went meanwhile has lost nothing.
            state = BackupCheck::state(copy, record, {});
        }
    }

private:
    bool isStillThere(const VolumeInfo& volume) {
        const auto known = mounted.constFind(volume.mountPath);
        if (known != mounted.constEnd()) return *known;
        return mounted[volume.mountPath] = Disks::current()->isMounted(volume.mountPath, volume.uuid);
    }

    // Whether the drive that held the copy is connected, and the copy's volume is no longer on it.
    bool isErased(const VerifiedCopy& copy, quint64 bytes) {
        if (!copy.volumeUUID) return false;
        return std::ranges::any_of(volumes, [&](const VolumeInfo& volume) {
            // A volume too small for the card's files is no evidence that the copy was erased.
            if (volume.capacity < bytes ||
                !BackupLook::isOnDriveOf(volume, *copy.volumeUUID, copy.volumeName, copy.physicalIdentity))
                return false;
            // Fetched only when a volume on the copy's drive turns up, and then once for all
            // copies, because describing all disks is slow.
            if (!disks) disks = Disks::current()->all();
            return !BackupLook::mayHold(volume, *copy.volumeUUID, *disks, bytes);
        });
    }

    const QList<VolumeInfo>& volumes;
    QMap<QString, bool> mounted;  // by mount path
    std::optional<QList<DiskInfo>> disks;
};

}  // namespace

bool BackupLook::isOnDriveOf(const VolumeInfo& volume, const QString& formerUUID, const QString& name,
                             const QString& physicalIdentity) {
    if (volume.writtenUUID() == formerUUID) return false;  // a twin
    if (HeldVolumes::isOnDiskOf(volume, formerUUID)) return true;
    const auto sameSerial = PhysicalIdentity::haveSameSerial(volume.physicalIdentity, physicalIdentity);
    // With the same table, only a serial known to be different speaks against the drive; an
    // unknown one is accepted. Without it, the serial must be known as equal and the name must
    // match too, so an unknown serial means no.
    return PhysicalIdentity::haveSameTable(volume.physicalIdentity, physicalIdentity, formerUUID)
                   .value_or(false)
               ? sameSerial.value_or(true)
               : sameSerial.value_or(false) && volume.name == name;
}

bool BackupLook::mayHold(const VolumeInfo& drive, const QString& volumeUUID, const QList<DiskInfo>& disks,
                         quint64 bytes) {
    return std::ranges::any_of(disks, [&](const DiskInfo& part) {
        const bool isThere = std::ranges::any_of(
            part.physicalDisks, [&](const QString& disk) { return drive.physicalDisks.contains(disk); });
        // Only a partition without a known file system counts as unreadable, not the whole disk.
        // If 64 GB are asked for, an unreadable partition of 200 MB can't hold the volume, but one
        // of 1 TB may, and then the drive is not called erased.
        const bool isUnknown = !part.fileSystem && part.name != part.wholeDisk && part.size >= bytes;
        return isThere && (isUnknown || part.volumeUUID == volumeUUID);
    });
}

QList<BackupCheck> BackupLook::at(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
                                  std::chrono::duration<double> limit) {
    const auto begin = std::chrono::steady_clock::now();
    QList<BackupCheck> checks;
    for (const CardRecord& record : cards) {
        // The time is tested between cards and never before the first, so each call gets
        // somewhere, but one slow card can exceed the limit.
        if (!checks.isEmpty() && std::chrono::steady_clock::now() - begin > limit) break;
        BackupCheck check{.recordSafe = record.wasSafeToFormat(), .isLocked = record.isLocked()};
        for (const VerifiedCopy& copy : record.copies)
            check.copies << BackupCheck::Copy{.volumeUUID = copy.volumeUUID,
                                              .driveName = copy.volumeName,
                                              .physicalIdentity = copy.physicalIdentity,
                                              .copiedAt = copy.verifiedAt,
                                              .state = BackupCheck::state(copy, record, volumes)};
        checks << check;
    }
    // Must come after all looks: asked earlier, a drive that goes in the middle would still count
    // as mounted, and its files as lost.
    DisksAfterwards disks(volumes);
    for (qsizetype card = 0; card < checks.size(); ++card)
        for (qsizetype copy = 0; copy < checks[card].copies.size(); ++copy)
            if (BackupCheck::State& state = checks[card].copies[copy].state; state.kind != Kind::present)
                disks.correct(cards[card], copy, state);
    return checks;
}

QList<BackupCheck> BackupLook::atAndNote(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
                                         History& history, std::chrono::duration<double> limit) {
    const QList<BackupCheck> checks = at(cards, volumes, limit);
    QList<History::Look> looks;
    for (qsizetype card = 0; card < checks.size(); ++card) {
        const CardRecord& record = cards[card];
        for (qsizetype copy = 0; copy < record.copies.size(); ++copy) {
            // notConnected tells nothing about the copy, and damaged is not for a look at sizes to
            // confirm or lift, so neither is passed on.
            const Kind kind = checks[card].copies[copy].state.kind;
            if (kind == Kind::present || kind == Kind::missing || kind == Kind::replaced)
                looks.append({record.id, record.copies[copy], kind == Kind::present});
        }
    }
    history.noteLooks(looks);
    return checks;
}
