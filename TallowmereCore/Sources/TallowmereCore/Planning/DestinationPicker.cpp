/*
 * Decides which mounted volumes a project's cards are copied to, and gives the user a reason for
 * those that are refused. What VolumeInfo already tells is checked before anything that reads the
 * disk, and those reads give up after a time limit. noteCards() and noteDrives() feed two sets of
 * volume IDs that all later checks share, so they should be called before the volumes are judged.
 * choose() filters the volumes, ranks the rest and takes the best ones that lie on different
 * physical drives.
 */
#include "Planning/DestinationPicker.h"

#include <mutex>
#include <tuple>

#include "MHL/OwnCopies.h"
#include "Planning/QuickCardCheck.h"
#include "Platform/Mounts.h"
#include "Platform/Subfolders.h"
#include "Support/TimedProbe.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

constexpr quint64 GB = 1'000'000'000;
// Also the line below which isFull() asks for no fixed reserve.
constexpr quint64 smallestDrive = 32 * GB;
constexpr quint64 largestPossibleCard = 2200 * GB;
constexpr quint64 stillEmpty = 1 * GB;
constexpr quint64 smallestReserve = 20 * GB;
// The limit holds for one question, not for one volume: choose() can wait for cardCheck() and then
// again for isForEditors().
constexpr std::chrono::seconds patience(3);

std::mutex cardLock;
// Both sets only grow while the program runs. An ID that is in both counts as a drive.
QSet<QString> cardUUIDs;  // this and the next are guarded by the lock
QSet<QString> driveUUIDs;

bool isKnownDrive(const VolumeInfo& volume) {
    const std::lock_guard guard(cardLock);
    return volume.uuid && driveUUIDs.contains(*volume.uuid);
}

// What the system and the history say of it.
std::optional<LText> knownCardReason(const VolumeInfo& volume) {
    // A disk image is not judged by its device, but the history below applies to it as well.
    if (!volume.isDiskImage && DestinationPicker::looksLikeCard(volume))
        return text(u"Karte oder Kartenleser"_s, u"card or card reader"_s);
    if (volume.uuid && DestinationPicker::isKnownCard(*volume.uuid))
        return text(u"wurde schon einmal als Karte kopiert"_s, u"was copied as a card before"_s);
    return std::nullopt;
}

// Everything that can be told without reading the disk.
std::optional<LText> knownReason(const VolumeInfo& volume, bool allowDiskImages) {
    // This has to stay the first check: choose() dereferences the ID as soon as no reason came
    // back.
    if (!volume.uuid)
        return text(u"hat keine Kennung (UUID) und ist nicht sicher wiederzuerkennen"_s,
                    u"has no volume ID and cannot be recognised safely"_s);
    if (volume.isRootFileSystem || volume.isInternal)
        return text(u"interne Platte des Macs"_s, u"the Mac's internal disk"_s);
    if (volume.isTimeMachine) return text(u"Time-Machine-Platte"_s, u"Time Machine disk"_s);
    if (const auto reason = knownCardReason(volume)) return reason;
    if (volume.isReadOnly) return text(u"schreibgeschützt"_s, u"write-protected"_s);
    // An allowed image leaves here, since the two checks below are meant for real drives. The
    // checks above still hold for it, so a write-protected image is refused.
    if (volume.isDiskImage) {
        if (!allowDiskImages) return text(u"Disk-Image"_s, u"disk image"_s);
        return std::nullopt;
    }
    if (!Mounts::isExternal(volume.mountPath))
        return text(u"kein normales Laufwerk"_s, u"not a normal drive"_s);
    if (volume.capacity < smallestDrive)
        return text(u"kleiner als 32 GB (Stick oder Karte)"_s, u"smaller than 32 GB (stick or card)"_s);
    return std::nullopt;
}

CardAnswer cardCheck(const VolumeInfo& volume, bool markersOnly) {
    return quickCardCheckWithTimeout(volume.mountPath, markersOnly, patience);
}

std::optional<LText> cameraFoldersReason(const VolumeInfo& volume) {
    // A volume noted as a drive may have camera folders at its top. Only a definite answer counts
    // here: a disk that stays silent gets no reason, and choose() deals with it separately.
    if (isKnownDrive(volume) || cardCheck(volume, true) != CardAnswer::card) return std::nullopt;
    return text(u"hat oben Kameraordner (z. B. DCIM, PRIVATE, XDROOT) und sieht aus wie eine Karte"_s,
                u"has camera folders at the top (e.g. DCIM, PRIVATE, XDROOT) and looks like a card"_s);
}

// Nothing but what this program has handed over. One that does not answer may be.
bool isForEditors(const VolumeInfo& volume) {
    // The path is copied into the call, so one that outlasts the wait does not depend on the
    // volume.
    return callWithin(patience, [path = volume.mountPath] { return OwnCopies::areOnlyForEditors(path); })
        .value_or(true);
}

}  // namespace

void DestinationPicker::noteCards(const QList<QString>& volumeUUIDs) {
    const std::lock_guard guard(cardLock);
    for (const QString& uuid : volumeUUIDs) cardUUIDs.insert(uuid);
}

void DestinationPicker::noteDrives(const QSet<QString>& volumeUUIDs) {
    const std::lock_guard guard(cardLock);
    // This overrules the history of copied cards and the search for camera folders, but not
    // looksLikeCard(): a removable volume stays refused.
    driveUUIDs += volumeUUIDs;
}

bool DestinationPicker::isKnownCard(const QString& volumeUUID) {
    const std::lock_guard guard(cardLock);
    return cardUUIDs.contains(volumeUUID) && !driveUUIDs.contains(volumeUUID);
}

bool DestinationPicker::looksLikeCard(const VolumeInfo& volume) {
    if (volume.isRemovable || volume.isBuiltInCardSlot()) return true;
    QStringList words;
    // Each of the three may be absent. If all are, the text is empty and no word matches.
    for (const auto& part : {volume.busProtocol, volume.mediaName, volume.deviceVendor})
        if (part) words << part->toLower();
    const QString device = words.join(u' ');
    constexpr const char* cardWords[] = {
        "secure digital", "sdxc",        "sdhc",      "cfexpress", "cfast",     "xqd",    "card reader",
        "cardreader",     "kartenleser", "sxs",       "prograde",  "angelbird", "delkin", "mrw-",
        "mrw g",          "pro-reader",  "atlas pro", "atlas s",   "codex"};
    return std::ranges::any_of(cardWords,
                               [&](const char* word) { return device.contains(QLatin1String(word)); });
}

std::optional<LText> DestinationPicker::cardReason(const VolumeInfo& volume) {
    // The order saves a read: the folders are only looked at when neither the device nor the
    // history has settled it.
    if (const auto reason = knownCardReason(volume)) return reason;
    return volume.isDiskImage ? std::nullopt : cameraFoldersReason(volume);
}

std::optional<LText> DestinationPicker::exclusionReason(const VolumeInfo& volume, bool allowDiskImages) {
    if (const auto reason = knownReason(volume, allowDiskImages)) return reason;
    return cameraFoldersReason(volume);
}

bool DestinationPicker::isMadeLikeCard(const VolumeInfo& volume) {
    const QString type = volume.fileSystem.toLower();
    // "fat" also covers "exfat" and "fat32".
    return !volume.isDiskImage && volume.capacity <= largestPossibleCard &&
           (type.contains(u"fat") || type.contains(u"msdos"));
}

bool DestinationPicker::needsClick(const VolumeInfo& volume) {
    // Looks like a card and holds next to nothing, so it could be a freshly formatted one: 64 GB
    // with 63.5 GB free needs the click, with 60 GB free it does not. Comparing the two sizes
    // first keeps the subtraction from going below zero.
    return isMadeLikeCard(volume) &&
           (volume.available >= volume.capacity || volume.capacity - volume.available < stillEmpty);
}

bool DestinationPicker::isBlank(const VolumeInfo& volume) {
    // Screens ask every few seconds: one that is stuck is left alone until it answers.
    static TimedProbe<bool> probe(memoryOfSilence);
    // The probe is shared by all calls and tells volumes apart by their id(). Without an answer a
    // volume does not count as blank.
    return probe
        .ask(volume.id(), patience,
             [path = volume.mountPath] {
                 const Subfolders top(path);
                 const auto isSystems = [&](const QString& name) {
                     return Subfolders::isSystems(path + u'/' + name, path);
                 };
                 // The counts differ as soon as the top level holds an entry that is not among the
                 // names. A volume with no entries at all is blank; one that could not be listed
                 // is not.
                 return std::optional(top.error == 0 && top.entries == top.names.size() &&
                                      std::ranges::all_of(top.names, isSystems));
             })
        .value_or(false);
}

bool DestinationPicker::isFull(const VolumeInfo& volume, quint64 need) {
    const auto reserve = quint64(double(volume.capacity) * 0.02);
    // Only a disk image can be so small. It would be full while it is still empty.
    const quint64 least = volume.capacity < smallestDrive ? 0 : smallestReserve;
    // Two percent always stay free, and beyond them there must be room for the larger of need and
    // least. A 1000 GB drive keeps 20 GB, so a need of 50 GB takes 70 GB available, and a need of
    // 5 GB still takes 40 GB. The first comparison guards the subtraction in the second.
    return volume.available < reserve || volume.available - reserve < std::max(need, least);
}

bool DestinationPicker::isCandidate(const VolumeInfo& volume, bool allowDiskImages,
                                    const QList<QString>& never) {
    // exclusionReason() comes last because it may have to wait for the disk.
    return volume.uuid && !never.contains(*volume.uuid) && !exclusionReason(volume, allowDiskImages);
}

bool DestinationPicker::lacksOwnID(const VolumeInfo& volume, bool allowDiskImages,
                                   const QList<QString>& never) {
    if (!volume.sharedUUID) return false;
    // knownReason() refuses a volume without an ID. The copy borrows the shared one, so that the
    // other checks can show whether the missing ID is the only obstacle.
    VolumeInfo drive = volume;
    drive.uuid = volume.sharedUUID;
    if (!isCandidate(drive, allowDiskImages, never)) return false;
    const CardAnswer answer = cardCheck(volume, false);
    // Both answers are definite. A disk that did not reply is not reported.
    return answer == CardAnswer::noCard || answer == CardAnswer::collection;
}

QList<VolumeInfo> DestinationPicker::choose(const Project& project, const QList<VolumeInfo>& volumes,
                                            const Choice& choice) {
    struct Taken {
        int rank;
        qsizetype age;  // of its connection: the latest comes first
        VolumeInfo volume;
    };
    QList<Taken> taken;
    for (const VolumeInfo& volume : volumes) {
        if (choice.exclude.contains(volume.mountPath) || knownReason(volume, choice.allowDiskImages) ||
            choice.never.contains(*volume.uuid))
            continue;
        // A drive that already belongs to the project skips the card checks below, and so is taken
        // without being read. The reasons from knownReason() still apply to it.
        const bool isOurs = std::ranges::any_of(project.destinations, [&](const ProjectDestination& drive) {
            return drive.volumeUUID == volume.uuid;
        });
        const qsizetype place = choice.fresh.lastIndexOf(*volume.uuid);
        if (!isOurs) {
            // Other volumes qualify only if they are listed in fresh. The cheap tests stand here,
            // before the ones that read the disk.
            if (place < 0 || needsClick(volume) || choice.holdClips.contains(*volume.uuid)) continue;
            // One that does not answer may be a card. It is only written to when the user has said that it is
            // a drive.
            const CardAnswer answer = cardCheck(volume, false);
            if (answer == CardAnswer::card || answer == CardAnswer::none || isForEditors(volume)) continue;
        }
        // With three entries in fresh, the last gets age 1 and the first age 3. A drive that is
        // not listed sorts behind all that are.
        const qsizetype age = place < 0 ? std::numeric_limits<qsizetype>::max() : choice.fresh.size() - place;
        const int rank = !isOurs ? 2 : choice.standIns.contains(*volume.uuid) ? 1 : 0;
        taken.append({rank, age, volume});
    }
    std::ranges::stable_sort(taken, [](const Taken& a, const Taken& b) {
        // The available space is swapped between the two sides, so at equal rank and age the
        // volume with more room wins.
        return std::tuple(a.rank, a.age, b.volume.available) < std::tuple(b.rank, b.age, a.volume.available);
    });

    QList<VolumeInfo> chosen;
    for (const Taken& candidate : std::as_const(taken)) {
        const auto sharesDrive = [&](const VolumeInfo& other) {
            return PhysicalIdentity::shareADrive(other.physicalIdentity, candidate.volume.physicalIdentity);
        };
        // Two volumes on one physical drive would be lost together, so only the better ranked is
        // taken. The result can therefore be shorter than count.
        if (chosen.size() < choice.count && std::ranges::none_of(chosen, sharesDrive))
            chosen.append(candidate.volume);
    }
    return chosen;
}
