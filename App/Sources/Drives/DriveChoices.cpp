/*
 * Sorts mounted volumes into those that can be checked and those that can take copies, and turns
 * them into choices for a picker and back. Camera cards are refused for both.
 */
#include "Drives/DriveChoices.h"

#include "Planning/DestinationPicker.h"

namespace {

// An image says nothing about the card that it was made from.
bool isCard(const VolumeInfo& volume) {
    // The second test holds for images too: one with the uuid of a known card counts as a card.
    return (!volume.isDiskImage && DestinationPicker::looksLikeCard(volume)) ||
           DestinationPicker::isKnownCard(volume.uuid.value_or(QString()));
}

bool isOnNetwork(const VolumeInfo& volume) {
    return volume.fileSystem.startsWith(u"smb"_s) || volume.fileSystem.startsWith(u"nfs"_s) ||
           volume.fileSystem.startsWith(u"afp"_s);
}

}  // namespace

bool DriveChoices::canBeChecked(const VolumeInfo& volume, bool imagesAreDrives) {
    const bool isSpecial = volume.isDiskImage || volume.isInternal || volume.isRootFileSystem;
    return (!isSpecial || (volume.isDiskImage && imagesAreDrives)) && !isCard(volume);
}

bool DriveChoices::canTakeCopies(const VolumeInfo& volume, bool imagesAreDrives) {
    // Copies must be written, so a read-only volume is out here, though it can be checked.
    if (volume.isRootFileSystem || volume.isReadOnly) return false;
    return (!volume.isInternal || (volume.isDiskImage && imagesAreDrives)) && !isCard(volume);
}

QList<Picker::Choice> DriveChoices::of(const QList<VolumeInfo>& volumes, bool marksNetwork) {
    QList<Picker::Choice> choices;
    // The mark goes into the name only; the id stays the same, and so does the choice.
    for (const VolumeInfo& volume : volumes)
        choices.append({DriveChecks::idOf(volume),
                        marksNetwork && isOnNetwork(volume) ? volume.name + u" (NAS)"_s : volume.name});
    return choices;
}

// Empty when the volume has gone since it was chosen, so callers must ask before use.
std::optional<VolumeInfo> DriveChoices::chosen(const QList<VolumeInfo>& volumes, const QString& id) {
    const auto found = std::ranges::find(volumes, id, DriveChecks::idOf);
    return found == volumes.end() ? std::nullopt : std::optional(*found);
}
