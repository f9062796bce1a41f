/*
 * Tells whether two folders are the same or one lies in the other, by drive id and place on the
 * drive if both have them, else by full path.
 */
#include "History/FolderCheck.h"

#include "Support/Paths.h"

FolderPlace FolderPlace::on(const VolumeInfo& volume, const QString& folder) {
    return {volume.uuid, Paths::below(folder, volume.mountPath), folder};
}

std::optional<QString> FolderPlace::pathBelow(const FolderPlace& other) const {
    QString own = path, others = other.path;
    if (volumeUUID && other.volumeUUID) {
        // Two drives of one name are mounted under one path, at different times.
        if (*volumeUUID != *other.volumeUUID) return std::nullopt;
        // Both get a leading slash, so that a drive's root, whose place is empty, is compared as
        // "/".
        if (pathInVolume && other.pathInVolume) {
            own = u'/' + *pathInVolume;
            others = u'/' + *other.pathInVolume;
        }
    }
    return Paths::below(own, others);
}

bool FolderPlace::isSameAs(const FolderPlace& other) const {
    const auto below = pathBelow(other);
    return below && below->isEmpty();
}
