#include "Automation/BackupLook.h"

#include "Platform/Disks.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

using Kind = BackupCheck::State::Kind;

// Partitions up to this size hold no backups.
constexpr quint64 smallPartition = 1'000'000'000;

// The drives of one card may have the same name. Then none stands in the place of another.
QList<VolumeInfo> withoutOthers(const CardRecord& record, const VerifiedCopy& copy,
                                QList<VolumeInfo> volumes) {
    volumes.removeIf([&](const VolumeInfo& volume) {
        return volume.uuid != copy.volumeUUID &&
               std::ranges::any_of(record.copies, [&](const VerifiedCopy& other) {
                   return other.volumeUUID && other.volumeUUID == volume.uuid;
               });
    });
    return volumes;
}

// What the disks tell about copies that were not found.
class DisksAfterwards {
public:
    explicit DisksAfterwards(const QList<VolumeInfo>& volumes) : volumes(volumes) {}

    void correct(const CardRecord& record, qsizetype index, BackupCheck::State& state) {
        const VerifiedCopy& copy = record.copies[index];
        const auto volume = std::ranges::find_if(volumes, [&](const VolumeInfo& candidate) {
            return copy.volumeUUID && candidate.uuid == copy.volumeUUID;
        });
        if (volume == volumes.end()) {
            if (isErased(copy, withoutOthers(record, copy, volumes))) state = {.kind = Kind::replaced};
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
    bool isErased(const VerifiedCopy& copy, const QList<VolumeInfo>& others) {
        if (!copy.volumeUUID || copy.physicalIdentity.isEmpty()) return false;
        const auto drive = std::ranges::find_if(others, [&](const VolumeInfo& volume) {
            return PhysicalIdentity::shareADrive(volume.physicalIdentity, copy.physicalIdentity);
        });
        if (drive == others.end()) return false;
        if (!disks) disks = Disks::current()->all();
        return !BackupLook::mayHold(*drive, *copy.volumeUUID, *disks);
    }

    const QList<VolumeInfo>& volumes;
    QMap<QString, bool> mounted;  // by mount path
    std::optional<QList<DiskInfo>> disks;
};

}  // namespace

bool BackupLook::mayHold(const VolumeInfo& drive, const QString& volumeUUID, const QList<DiskInfo>& disks) {
    return std::ranges::any_of(disks, [&](const DiskInfo& part) {
        const bool isThere = std::ranges::any_of(
            part.physicalDisks, [&](const QString& disk) { return drive.physicalDisks.contains(disk); });
        const bool isUnknown = !part.volumeUUID && part.name != part.wholeDisk && part.size > smallPartition;
        return isThere && (isUnknown || part.volumeUUID == volumeUUID);
    });
}

QList<BackupCheck> BackupLook::at(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
                                  std::chrono::duration<double> limit) {
    const auto begin = std::chrono::steady_clock::now();
    QList<BackupCheck> checks;
    for (const CardRecord& record : cards) {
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
            const Kind kind = checks[card].copies[copy].state.kind;
            if (kind == Kind::present || kind == Kind::missing || kind == Kind::replaced)
                looks.append({record.id, record.copies[copy], kind == Kind::present});
        }
    }
    history.noteLooks(looks);
    return checks;
}
