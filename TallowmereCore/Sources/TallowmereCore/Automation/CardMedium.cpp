/*
 * Tells which volume is mounted at a path, by its UUID or, without one, by its device and medium
 * number, and checks within a time limit that it is still there.
 */
#include "Automation/CardMedium.h"

#include "Platform/Disks.h"
#include "Support/TimedCall.h"

namespace {

constexpr std::chrono::seconds mediumPatience(5);

}  // namespace

CardMedium CardMedium::of(const DiskInfo& disk) {
    return {disk.mountPath.value_or(QString()), disk.volumeUUID, disk.name, disk.medium};
}

CardMedium CardMedium::of(const VolumeInfo& volume) {
    const QString device = volume.bsdName.value_or(QString());
    return {volume.mountPath, volume.writtenUUID(), device, Disks::current()->medium(device)};
}

bool CardMedium::isSameAs(const CardMedium& other) const {
    if (mountPath != other.mountPath || volumeUUID != other.volumeUUID) return false;
    // A volume with a UUID may come back under another device name and is still the same.
    return volumeUUID || (device == other.device && medium == other.medium);
}

bool CardMedium::isMounted() const {
    const auto answer = callWithin(mediumPatience, [card = *this, disks = Disks::current()] {
        return disks->isMounted(card.mountPath, card.volumeUUID) &&
               (card.volumeUUID || disks->medium(card.device) == card.medium);
    });
    // No answer within five seconds counts as not mounted.
    return answer.value_or(false);
}
