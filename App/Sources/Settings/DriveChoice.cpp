/*
 * Turns mounted volumes into the choices of the settings page. connected() picks and sorts the
 * drives, of() words one of them for display, and excluded() works out the new exclusion list
 * after a click. They keep no state; exclusions are remembered by volume UUID.
 */
#include "Settings/DriveChoice.h"

#include "Design/Fmt.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Mounts.h"
#include "Support/ByteFormat.h"
#include "Support/Text.h"

DriveChoice DriveChoice::of(const ConnectedDrive& drive, const QList<QString>& never) {
    const VolumeInfo& volume = drive.volume;
    DriveChoice choice{.id = volume.mountPath,
                       .title = u"%1 · %2"_s.arg(volume.name, ByteFormat::string(volume.capacity)),
                       .isPossible = !drive.neverReason};
    // A reason wins over the user's exclusion, and isTicked stays false.
    if (drive.neverReason) {
        choice.caption = ui(u"Nie Ziel: %1"_s, u"Never a destination: %1"_s, *drive.neverReason);
        return choice;
    }
    choice.isTicked = !never.contains(volume.uuid.value_or(QString()));
    choice.caption =
        !choice.isTicked
            ? ui(u"Von dir ausgeschlossen, wird nie Ziel."_s, u"Excluded by you, never a destination."_s)
        : DestinationPicker::needsClick(volume)
            ? ui(u"Darf Ziel sein. Weil sie leer ist und wie eine Karte formatiert, erst nach einem Klick auf „Als Ziel nehmen“ in Heute."_s,
                 u"May be a destination. Because it is empty and formatted like a card, only after one click on “Use as destination” in Today."_s)
            : ui(u"Darf Ziel sein."_s, u"May be a destination."_s);
    return choice;
}

QList<ConnectedDrive> DriveChoice::connected(const QList<VolumeInfo>& volumes, const Reason& reason) {
    QList<ConnectedDrive> drives;
    // The reason is asked for after the filter, so volumes that are left out cost no query.
    for (const VolumeInfo& volume : volumes)
        if (!volume.isInternal && !volume.isRootFileSystem && !volume.isDiskImage &&
            Mounts::isExternal(volume.mountPath))
            drives << ConnectedDrive{volume, reason(volume)};
    // Possible drives come first, then names decide. Equal names keep the order of the volumes.
    std::stable_sort(drives.begin(), drives.end(), [](const ConnectedDrive& a, const ConnectedDrive& b) {
        if (a.neverReason.has_value() != b.neverReason.has_value()) return !a.neverReason;
        return Text::precedes(a.volume.name, b.volume.name);
    });
    return drives;
}

// Works on its own copy. From [A, B], unticking A gives [B, A] and ticking it again gives [B].
// Removing first keeps a UUID from being listed twice. Without a UUID there is nothing to remember
// the drive by.
QList<QString> DriveChoice::excluded(QList<QString> never, const VolumeInfo& volume, bool isTicked) {
    if (!volume.uuid) return never;
    never.removeAll(*volume.uuid);
    if (!isTicked) never << *volume.uuid;
    return never;
}
