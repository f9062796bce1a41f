#pragma once

#include <QSet>

#include "Projects/Project.h"
#include "Support/LText.h"
#include "Volumes/VolumeInfo.h"

// Which mounted volumes may take backups, and which of them do when nobody chooses. Any thread; but not the
// main thread where the disk is read.
namespace DestinationPicker {

// Volumes that were copied as cards are never offered as drives again, unless they have taken backups, too:
// of two disks with the same number, one may be a camera's. Those can always be chosen by a click.
void noteCards(const QList<QString>& volumeUUIDs);
void noteDrives(const QSet<QString>& volumeUUIDs);
bool isKnownCard(const QString& volumeUUID);

// By what the system says of the device; the disk is not read.
bool looksLikeCard(const VolumeInfo& volume);

// Why the volume is taken for a card, which nothing may ever be copied to; none when it is a drive. Disk
// images are only known by having been copied. Reads the disk, for 3 s at most.
std::optional<LText> cardReason(const VolumeInfo& volume);

// Why the volume can never take backups; none when it can. Reads the disk, for 3 s at most.
std::optional<LText> exclusionReason(const VolumeInfo& volume, bool allowDiskImages);

// Whether its size and its file system are those of a card.
bool isMadeLikeCard(const VolumeInfo& volume);

// Whether it is empty and made like a card, so that the user has to confirm it first.
bool needsClick(const VolumeInfo& volume);
// Whether nothing lies on it that people would see. One that does not answer may hold something.
bool isBlank(const VolumeInfo& volume);

// Whether it lacks room for so many bytes and a reserve.
bool isFull(const VolumeInfo& volume, quint64 need);

// Whether it can be offered to the user. `never` are the volumes that the user excluded. Reads the disk.
bool isCandidate(const VolumeInfo& volume, bool allowDiskImages, const QList<QString>& never);

// Whether it could be offered if it did not have the id of another disk, and formatting it costs no clips.
bool lacksOwnID(const VolumeInfo& volume, bool allowDiskImages, const QList<QString>& never);

struct Choice {
    QList<QString> fresh;     // UUIDs of the volumes connected meanwhile, the latest last
    QSet<QString> exclude;    // mount paths
    QList<QString> never;     // UUIDs that the user excluded
    QSet<QString> standIns;   // UUIDs of the project's own that others come before
    QSet<QString> holdClips;  // UUIDs of those where nobody has copied the clips: only the user takes them
    bool allowDiskImages = false;
    qsizetype count = 2;
};

// The best drives for a project, at most one volume of each drive. A new one with clips on it may be a
// camera's, and one with a hand-over belongs to the editors: they are never among them. Reads the disks.
QList<VolumeInfo> choose(const Project& project, const QList<VolumeInfo>& volumes, const Choice& choice);

}  // namespace DestinationPicker
