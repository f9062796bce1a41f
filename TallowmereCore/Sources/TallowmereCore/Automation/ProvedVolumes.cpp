/*
 * Decides whether a mounted volume is really the drive its UUID stands for in the records, since
 * two volumes can carry the same one. Volumes from the wrapped provider go through prove, which
 * has new ones examined by lookAtNew, look and find, and then lets decide settle equal UUIDs among
 * those mounted. A volume that turns out to be another one gets its id moved to sharedUUID.
 * Verdicts are kept in known under keyOf; lock guards known and begun, while the search for traces
 * on the disks runs outside it.
 */
#include "Automation/ProvedVolumes.h"

#include <QFile>
#include <filesystem>
#include <future>

#include "MHL/OwnCopies.h"
#include "Planning/DestinationPicker.h"
#include "Planning/QuickCardCheck.h"
#include "Platform/Disks.h"
#include "Preflight/Preflight.h"
#include "Support/Paths.h"
#include "Support/TimedProbe.h"
#include "Volumes/HeldVolumes.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

constexpr std::chrono::seconds lookPatience(5), lookMemory(300);

// Needs a volume with a UUID. The medium number is part of the key, so a device whose number
// changes counts as new and is looked at again, even at the same path.
QString keyOf(const VolumeInfo& volume) {
    const QString device = volume.bsdName.value_or(QString());
    return QStringList{volume.mountPath, *volume.uuid, device,
                       QString::number(Disks::current()->medium(device))}
        .join(u'\n');
}

// It can be mounted at several places.
bool isOneVolume(const VolumeInfo& a, const VolumeInfo& b) {
    return a.mountPath == b.mountPath || (a.bsdName && a.bsdName == b.bsdName);
}

// Some drives show a small CD beside their disk, with programs for it.
bool isOnCD(const VolumeInfo& volume) {
    return volume.physicalDisks.value(0).startsWith(QLatin1String("sr"));
}

// Serial numbers that two of these volumes share, although each has a drive of its own.
QSet<QString> sharedAtOnce(const QList<VolumeInfo>& volumes) {
    QSet<QString> shared;
    for (const VolumeInfo& a : volumes)
        for (const VolumeInfo& b : volumes) {
            // Volumes on a common physical disk, such as two partitions, rightly share its serial
            // number and prove nothing.
            const bool isOneDrive = std::ranges::any_of(
                a.physicalDisks, [&](const QString& disk) { return b.physicalDisks.contains(disk); });
            const auto serial = PhysicalIdentity::doubtfulSerial(a.physicalIdentity, b.physicalIdentity);
            if (!isOneDrive && serial && !isOnCD(a) && !isOnCD(b)) shared << *serial;
        }
    return shared;
}

// When a drive was there, by its copies.
struct Times {
    qint64 firstEvent = std::numeric_limits<qint64>::max(), lastEvent = 0;
    Date first = Date::max(), last = Date::min();
};

// An erased drive never gets its old id back. So where one is there again after another one with the same
// serial number, these are two. The clock has to agree with the order of events: copies of earlier releases
// may have got their place in it late.
QSet<QString> sharedInTurn(const QList<VolumeInfo>& volumes, const QList<CardRecord>& cards) {
    QHash<QString, Times> drives;  // by identity
    for (const CardRecord& card : cards)
        for (const VerifiedCopy& copy : card.allCopies()) {
            if (!copy.provedAs) continue;
            Times& times = drives[copy.physicalIdentity];
            times.firstEvent = std::min(times.firstEvent, *copy.provedAs);
            times.lastEvent = std::max(times.lastEvent, *copy.provedAs);
            times.first = std::min(times.first, copy.verifiedAt);
            times.last = std::max(times.last, copy.verifiedAt);
        }
    QSet<QString> shared;
    for (const VolumeInfo& volume : volumes)
        for (auto drive = drives.begin(); drive != drives.end(); ++drive) {
            const auto isBack = PhysicalIdentity::haveSameTable(volume.physicalIdentity, drive.key(),
                                                                volume.writtenUUID().value_or(QString()));
            if (!isBack.value_or(false)) continue;
            for (auto other = drives.begin(); other != drives.end(); ++other) {
                // The other has to be seen after this drive's first copy, by events and by clock.
                // If the drive starts at event 3, another last seen at 7 counts, since the drive
                // is mounted now and so is back. One last seen at 2 may be the same disk before it
                // was erased.
                if (other->lastEvent <= drive->firstEvent || other->last <= drive->first) continue;
                for (const QString& identity : {volume.physicalIdentity, drive.key()})
                    if (const auto serial = PhysicalIdentity::doubtfulSerial(identity, other.key()))
                        shared << *serial;
            }
        }
    return shared;
}

}  // namespace

ProvedVolumes::ProvedVolumes(std::shared_ptr<VolumeProvider> system, std::shared_ptr<History> history,
                             std::shared_ptr<JobStore> jobs)
    : system(std::move(system)), history(std::move(history)), jobs(std::move(jobs)) {}

QList<VolumeInfo> ProvedVolumes::mountedVolumes() {
    return prove(system->mountedVolumes());
}

std::optional<VolumeInfo> ProvedVolumes::volumeFor(const QString& path) {
    return proved(system->volumeFor(path));
}

std::optional<VolumeInfo> ProvedVolumes::info(const QString& mountPath) {
    return proved(system->info(mountPath));
}

std::optional<VolumeInfo> ProvedVolumes::proved(const std::optional<VolumeInfo>& volume) {
    if (!volume || !volume->uuid) return volume;
    // The lock is held for this question alone, as prove takes it again.
    const bool isKnown = [&] {
        const std::lock_guard guard(lock);
        return known.contains(keyOf(*volume));
    }();
    // One that is new may have the id of another one.
    QList<VolumeInfo> volumes = isKnown ? QList<VolumeInfo>() : system->mountedVolumes();
    // The given volume replaces the listed one at its path, so that it is in the list once and the
    // search below finds this one.
    volumes.removeIf([&](const VolumeInfo& other) { return other.mountPath == volume->mountPath; });
    volumes << *volume;
    const QList<VolumeInfo> listed = prove(volumes);
    const auto found = std::ranges::find(listed, volume->mountPath, &VolumeInfo::mountPath);
    return found == listed.end() ? std::nullopt : std::optional(*found);
}

QList<VolumeInfo> ProvedVolumes::prove(const QList<VolumeInfo>& mounted) {
    const auto found = lookAtNew(mounted);
    const std::lock_guard guard(lock);
    bool isAnyNew = false;
    for (const auto& [key, look] : found) {
        // Another thread may have looked at the same volume meanwhile. Its entry stays, with its
        // arrival and verdict.
        if (known.contains(key)) continue;
        // The right side is evaluated before the insertion, so the first volume gets arrival 0 and
        // the next one 1. A smaller number means seen earlier.
        known.insert(key, look)->arrival = known.size();
        isAnyNew = true;
    }
    QList<VolumeInfo> volumes;
    QStringList keys;
    for (const VolumeInfo& volume : mounted) {
        const QString key = volume.uuid ? keyOf(volume) : QString();
        // Its disk gave no answer. It is left out this time and, having no entry, is looked at
        // again at the next call.
        if (volume.uuid && !known.contains(key)) continue;
        volumes << volume;
        keys << key;
    }
    if (isAnyNew) history->noteSharedSerials(sharedAtOnce(volumes) | sharedInTurn(volumes, history->cards()));
    // Each pair is compared once. The ids stay in place until all pairs are done, because the
    // comparison needs them.
    for (qsizetype i = 0; i < volumes.size(); ++i)
        for (qsizetype j = 0; j < i; ++j)
            if (volumes[i].uuid && volumes[i].uuid == volumes[j].uuid && !isOneVolume(volumes[i], volumes[j]))
                decide(volumes[i], known[keys[i]], volumes[j], known[keys[j]]);
    // The UUID is tested first: a volume without one has an empty key, which the brackets would
    // insert into known.
    for (qsizetype i = 0; i < volumes.size(); ++i)
        if (volumes[i].uuid && known[keys[i]].isAnother)
            volumes[i].sharedUUID = std::exchange(volumes[i].uuid, std::nullopt);
    HeldVolumes::note(volumes);
    return volumes;
}

// At all of them at once: nobody waits for one after the other, or for the lock while one hangs.
QList<std::pair<QString, ProvedVolumes::Known>> ProvedVolumes::lookAtNew(const QList<VolumeInfo>& mounted) {
    std::vector<std::pair<QString, std::future<std::optional<Known>>>> looks;
    {
        // tracesOf reads and fills begun, so it is called here under the lock and not in the
        // threads. The answers are awaited after the lock is released.
        const std::lock_guard guard(lock);
        for (const VolumeInfo& volume : mounted) {
            const QString key = volume.uuid ? keyOf(volume) : QString();
            if (volume.uuid && !known.contains(key))
                looks.emplace_back(key, std::async(std::launch::async, look, volume, key, tracesOf(volume)));
        }
    }
    QList<std::pair<QString, Known>> found;
    for (auto& [key, answer] : looks)
        if (const auto look = answer.get()) found.emplace_back(key, *look);
    return found;
}

std::optional<ProvedVolumes::Known> ProvedVolumes::look(const VolumeInfo& volume, const QString& key,
                                                        const Traces& traces) {
    Known found;
    // No record names this UUID, so there is nothing to compare and the disk is not touched.
    if (traces.identities.isEmpty()) return found;
    static TimedProbe<Proof> probe(lookMemory);
    const auto proof = probe.ask(key, lookPatience, [volume, traces] { return find(volume, traces); });
    if (!proof) return std::nullopt;
    found.hasCopies = true;
    found.proof = *proof;
    found.isAnother = *proof == Proof::none;
    return found;
}

ProvedVolumes::Traces ProvedVolumes::tracesOf(const VolumeInfo& volume) {
    Traces traces;
    const auto add = [&](const std::optional<QString>& uuid, const std::optional<QString>& pathInVolume,
                         const QString& path, const QString& identity) {
        if (uuid != volume.uuid) return;
        if (!traces.identities.contains(identity)) traces.identities << identity;
        // A path in the volume is put under today's mount path: /media/x and Day1/A001 give
        // /media/x/Day1/A001. An empty one would name the root, which exists on every mounted
        // volume and proves nothing, so just the identity is kept. Without one, the recorded path
        // counts if it lies in the volume.
        if (pathInVolume ? !pathInVolume->isEmpty() : Paths::liesIn(path, volume.mountPath))
            traces.folders << (pathInVolume ? volume.mountPath + u'/' + *pathInVolume : path);
    };
    const QList<CardRecord> cards = history->cards();
    for (const CardRecord& card : cards) {
        for (const VerifiedCopy& copy : card.allCopies())
            add(copy.volumeUUID, copy.pathInVolume, copy.rollPath, copy.physicalIdentity);
        // The jobs of a card that is not verified name drives that may hold part of it without a
        // recorded copy.
        if (card.status == CardStatus::verified) continue;
        for (const QUuid& id : card.jobIDs) {
            // A loaded job is kept without its file lists, which are not needed here. One that
            // cannot be loaded is tried again next time.
            if (!begun.contains(id)) {
                const auto job = jobs->load(id);
                if (!job) continue;
                QList<DestinationState> places = job->destinations;
                for (DestinationState& place : places) place.files.clear();
                begun[id] = places;
            }
            for (const DestinationState& place : std::as_const(begun[id]))
                add(place.volumeUUID, place.pathInVolume(), place.rootPath, place.physicalIdentity);
        }
    }
    return traces;
}

// Nothing when the disk can't be read.
std::optional<ProvedVolumes::Proof> ProvedVolumes::find(const VolumeInfo& volume, const Traces& traces) {
    namespace fs = std::filesystem;
    // Links are not followed. A missing path gives not_found and a failed look gives none, which
    // keeps a deleted folder apart from a disk that cannot be read.
    const auto typeOf = [](const QString& path) {
        std::error_code error;
        return fs::symlink_status(QFile::encodeName(path).toStdString(), error).type();
    };
    if (typeOf(volume.mountPath) != fs::file_type::directory) return std::nullopt;
    for (const QString& folder : traces.folders) {
        const fs::file_type type = typeOf(folder);
        // One folder that is still there is enough. A missing one proves nothing, as footage gets
        // deleted, so the search goes on.
        if (type == fs::file_type::directory) return Proof::certain;
        if (type == fs::file_type::none) return std::nullopt;
    }
    // A copy on a disk image counts for the drive that holds the image.
    const QString drive = Preflight::physicalKey(volume, {});
    bool hasOtherTable = false, hasOtherSerial = false;
    for (const QString& before : traces.identities)
        for (const QString& now : {volume.physicalIdentity, drive}) {
            // Serial numbers are compared only where the tables cannot be. One match with any
            // earlier identity is enough; a clear mismatch is just noted, because a later pair may
            // still match.
            const auto isTable = PhysicalIdentity::haveSameTable(now, before, *volume.uuid);
            const auto isTheirs = isTable ? isTable : PhysicalIdentity::haveSameSerial(now, before);
            if (isTheirs.value_or(false)) return Proof::likely;
            (isTable ? hasOtherTable : hasOtherSerial) |= isTheirs.has_value();
        }
    // Copies on another disk of the batch are those of another computer.
    if (hasOtherTable) return Proof::none;
    if (OwnCopies::areOn(volume.mountPath)) return Proof::likely;
    if (hasOtherSerial) return Proof::none;
    // Neither tables nor serial numbers could be compared. A card is then taken for another volume
    // and anything else for the likely drive; without an answer the question stays open.
    const CardAnswer answer = quickCardCheck(volume.mountPath, false);
    if (answer == CardAnswer::none) return std::nullopt;
    return answer == CardAnswer::card ? Proof::none : Proof::likely;
}

// Two volumes have one id. Cards may keep it: their clips tell them apart, too.
void ProvedVolumes::decide(const VolumeInfo& a, Known& knownA, const VolumeInfo& b, Known& knownB) {
    // One that is already ruled out gives up the id anyway, so there is nothing left to settle.
    if (knownA.isAnother || knownB.isAnother) return;
    const auto isCard = [](const VolumeInfo& volume, Known& known) {
        if (known.hasCopies) return false;
        if (!known.isCard)
            known.isCard =
                DestinationPicker::looksLikeCard(volume) ||
                quickCardCheckWithTimeout(volume.mountPath, false, lookPatience) == CardAnswer::card;
        return *known.isCard;
    };
    if (isCard(a, knownA) && isCard(b, knownB)) return;
    // The proofs and arrivals are crossed: A wins with the greater proof, and on a tie with the
    // smaller arrival. With equal proofs and arrivals 0 for A and 2 for B, A keeps the id and B is
    // marked.
    const bool isFirst = std::pair(knownB.proof, knownA.arrival) < std::pair(knownA.proof, knownB.arrival);
    (isFirst ? knownB : knownA).isAnother = true;
}
