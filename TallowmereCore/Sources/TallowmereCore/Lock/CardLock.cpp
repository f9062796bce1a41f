/*
 * Locks a card by replacing the sectors at its start, and at its end where needed, and unlocks it
 * by writing the saved ones back. A lock first stores the original sectors in a backup, then
 * unmounts the card, writes, reads back, mounts it again and compares its files with the record.
 * If a step after the first write fails, the old sectors are put back and the error says whether
 * that worked. An unlock writes only if the sectors found are the original ones or those of the
 * lock, as the backup knows them. Both try to mount the card again when writing fails.
 */
#include "Lock/CardLock.h"

#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/RawIO.h"
#include "Hashing/Hashing.h"
#include "Lock/BlockDevice.h"
#include "Lock/LockBackup.h"
#include "Platform/Disks.h"
#include "Platform/Mounts.h"
#include "Scan/FileScanner.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace CardLock {

namespace {

constexpr auto actionLimit = 60s;
// This is the limit for one mount call and also the deadline of remount, which is checked only
// between calls. So remount can take about twice as long.
constexpr auto mountLimit = 20s;

LockError ioError(const LText& text) {
    return {LockError::Kind::io, text};
}
LockError layoutError(const LText& text) {
    return {LockError::Kind::layout, text};
}

// A card in its reader. Device names are used again at once, so the medium says which card it is.
struct Card {
    QString disk;
    // Noted when the card is first looked at. isThere compares it with the medium that is under
    // the same name now, so a swapped card is noticed.
    quint64 medium = 0;

    bool isThere() const { return Disks::current()->medium(disk) == medium; }
};

// What is mounted at a volume's place now. It may have been noted hours ago.
std::optional<DiskInfo> deviceOf(const std::optional<VolumeInfo>& volume) {
    if (!volume || !volume->bsdName) return std::nullopt;
    const auto disk =
        callWithin(devicePatience, [name = *volume->bsdName] { return Disks::current()->describe(name); });
    // The outer optional is empty after a timeout, the inner one if there is no such device. The
    // mount path must match too, because the name may belong to another card by now.
    if (!disk || !*disk || (*disk)->mountPath != volume->mountPath) return std::nullopt;
    return *disk;
}

// The scan may take as long as it likes while it keeps beating. One unreadable entry voids the
// whole result, because a partial list cannot be compared with the record.
std::optional<ScanResult> scan(const QString& folder) {
    const auto found = callWhileAlive(devicePatience, [folder](Heartbeat& heart) {
        return FileScanner().scan(folder, [&heart] { heart.beat(); });
    });
    return found && found->unreadable.isEmpty() ? found : std::nullopt;
}

// --- the sectors
// ---------------------------------------------------------------------------------------------

Sectors read(BlockDevice& device) {
    // On a smaller card head and tail would overlap, and the unsigned subtraction below could wrap
    // round to a huge sector number.
    if (device.sectorCount() < quint64(headSectors + tailSectors)) return {};
    return {device.read(0, headSectors),
            device.read(device.sectorCount() - quint64(tailSectors), tailSectors)};
}

bool holds(BlockDevice& device, const Sectors& wanted) {
    const Sectors found = read(device);
    // An empty tail in wanted means that the end of the card is not part of the change, so
    // whatever is there is accepted.
    return found.head == wanted.head && (wanted.tail.isEmpty() || found.tail == wanted.tail);
}

void writeTail(BlockDevice& device, const Sectors& sectors) {
    if (!sectors.tail.isEmpty()) device.write(device.sectorCount() - quint64(tailSectors), sectors.tail);
}

// Sector 0 decides which table counts. It is written last for a lock and first for an unlock: so the card has
// a whole table at any moment, whatever happens in between.
void writeLock(BlockDevice& device, const Sectors& locked) {
    writeTail(device, locked);
    // Everything in the head from sector 1 on, in a single write. Sector 0 follows on its own.
    device.write(1, locked.head.mid(sectorSize));
    device.write(0, locked.head.first(sectorSize));
}

LockError readBackError(const LText& text) {
    // The flag says whether the original sectors are back on the card. Here they are not, or at
    // least not provably.
    return LockError::verifyFailed(text, false);
}

// A reader that fails once gets another chance.
void writeOriginal(BlockDevice& device, const Sectors& original) {
    // A read-back that does not match is thrown inside the try, so it uses up an attempt just like
    // a failed write. The second failure goes to the caller. After a timeout the second attempt
    // fails at once, because the device is not asked again.
    for (int attempt = 1;; ++attempt) {
        try {
            device.write(0, original.head.first(sectorSize));
            device.write(1, original.head.mid(sectorSize));
            writeTail(device, original);
            if (holds(device, original)) return;
            throw readBackError(text("Zurücklesen nach dem Entsperren stimmt nicht.",
                                     "Read-back after unlocking does not match."));
        } catch (const LockError&) {
            if (attempt == 2) throw;
        }
    }
}

// Opens the card for writing, if it still is the one that was looked at. A password prompt may have kept it
// waiting, and two cards of one camera can hold the same sectors.
BlockDevice openToWrite(const Card& card, const Sectors& expected, quint64 sectorCount) {
    BlockDevice device(card.disk, true);
    // These checks must follow the opening, since that is where the wait for consent happens. The
    // medium and the size are compared before any sector is read.
    if (!card.isThere() || device.sectorCount() != sectorCount || read(device) != expected)
        throw layoutError(
            text("Im Leser steckt nicht mehr die geprüfte Karte. Nichts geändert.",
                 "The card in the reader is no longer the one that was checked. Nothing changed."));
    return device;
}

// What was written counts, whether or not the system has looked at it yet.
void close(BlockDevice& device) {
    try {
        device.close();
    } catch (const LockError&) {  // it is in the log
    }
}

// --- mounting
// ------------------------------------------------------------------------------------------------

void unmount(const Card& card) {
    if (const auto failure = Disks::current()->unmount(card.disk, actionLimit))
        throw ioError(text("Karte lässt sich nicht aushängen: %1", "Cannot unmount the card: %1", *failure));
}

std::optional<QString> mountPath(const Card& card) {
    for (const DiskInfo& volume : Disks::current()->on(card.disk))
        if (volume.medium == card.medium && volume.mountPath) return volume.mountPath;
    return std::nullopt;
}

// The system needs a moment to learn of the new partition table.
std::optional<QString> remount(const Card& card) {
    const auto deadline = std::chrono::steady_clock::now() + mountLimit;
    while (card.isThere()) {
        // Asked before the deadline is checked, so a mount that ended late still counts. If the
        // system has mounted the card by itself, no mount call is needed.
        if (const auto path = mountPath(card)) return path;
        if (std::chrono::steady_clock::now() > deadline) break;
        if (Disks::current()->mount(card.disk, true, mountLimit)) std::this_thread::sleep_for(300ms);
    }
    return std::nullopt;
}

// --- locking
// -------------------------------------------------------------------------------------------------

// Copies on drives are only for the case that the support folder is lost.
QList<QString> writeCopies(const SavedCard& saved, const CardRecord& record, const QList<QString>& folders) {
    QList<QString> written;
    for (const QString& parent : folders) {
        const QString folder = backupFolder(parent, record.roll, record.id);
        const auto drive = Mounts::driveRoot(folder);
        std::optional<QString> uuid;
        // The UUID comes from the record's own copy on the same drive. It stays empty if no copy
        // of the record is there.
        for (const VerifiedCopy& copy : record.copies)
            if (drive && Mounts::driveRoot(copy.rollPath) == drive) uuid = copy.volumeUUID;
        try {
            // A folder that is too slow or fails is left out of the result, and the lock goes on
            // without it. The lambda copies all it uses, as it may still run after the wait is
            // over.
            if (callWithin(devicePatience, [=] { writeBackup(saved, folder, uuid); })) written << folder;
        } catch (const std::exception& error) {
            AppLog::write(u"card lock: no copy in %1: %2"_s.arg(folder, errorDescription(error)));
        }
    }
    return written;
}

// Puts the old sectors back after something went wrong. Gives whether that worked.
bool restore(BlockDevice& device, const Sectors& original) {
    try {
        writeOriginal(device, original);
        return true;
    } catch (const LockError&) {
        return false;
    }
}

// All that is needed to write a lock, to prove it and to undo it. An empty locked.tail means that
// the lock leaves the end of the card alone.
struct Change {
    Card card;
    quint64 sectorCount;
    Sectors original;
    Sectors locked;

    // Leaves the tail empty if the lock did not write one, so that writeOriginal neither writes
    // nor compares the end of the card.
    Sectors toRestore() const {
        return {original.head, locked.tail.isEmpty() ? QByteArray() : original.tail};
    }
    // What a full read gives after the lock. openToWrite compares both ends, so a tail that was
    // not written must be the original one here.
    Sectors afterwards() const { return {locked.head, locked.tail.isEmpty() ? original.tail : locked.tail}; }
};

void writeAndProve(BlockDevice& device, const Change& change) {
    // A failure is kept here instead of being thrown at once, because the old sectors must be put
    // back and the device closed first.
    std::optional<LText> problem;
    try {
        writeLock(device, change.locked);
        if (!holds(device, change.locked))
            problem =
                text("Zurücklesen nach dem Sperren stimmt nicht.", "Read-back after locking does not match.");
    } catch (const LockError& error) {
        problem = text("Schreiben fehlgeschlagen: %1", "Write failed: %1", error.message());
    }
    // restore runs only if there is a problem. The device is closed after it, so that the system
    // looks at the final table.
    const bool restored = problem && restore(device, change.toRestore());
    close(device);
    if (problem) throw LockError::verifyFailed(*problem, restored);
}

// Undoes a lock that was written well, but after which the card is not as it was.
bool takeBack(const Change& change) {
    try {
        unmount(change.card);
        // The card now holds the locked sectors, so those are expected, not the original ones. A
        // card that was swapped in the meantime makes this throw, and the result is false.
        BlockDevice device = openToWrite(change.card, change.afterwards(), change.sectorCount);
        const bool restored = restore(device, change.toRestore());
        close(device);
        return restored;
    } catch (const LockError& error) {
        AppLog::write(u"card lock: not taken back: "_s + error.message().en);
        return false;
    }
}

// The first, the middle and the last file.
QList<QString> sampleFiles(const CardRecord& record) {
    const QList<QString> paths = record.files.keys();
    if (paths.isEmpty()) return {};
    // With 5 files these are places 0, 2 and 4. With 2 files they are 0, 1 and 1, and with one
    // file three times 0. Repeats are always neighbours, which is what std::unique needs.
    QList<QString> samples{paths.first(), paths[paths.size() / 2], paths.last()};
    samples.erase(std::unique(samples.begin(), samples.end()), samples.end());
    return samples;
}

// Gives nothing if the file cannot be read or the reading stops making progress. problemOn then
// sees a value that differs from the recorded hash, so such a sample counts as wrong.
std::optional<QString> hashOf(const QString& file, HashAlgorithm algorithm) {
    try {
        const auto hash = callWhileAlive(devicePatience, [=](Heartbeat& heart) {
            return RawIO::hashFile(file, {algorithm}, 8 << 20, nullptr, [&heart](quint64) { heart.beat(); });
        });
        return hash ? std::optional(hash->value(algorithm)) : std::nullopt;
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// What is wrong with a card that has just been locked.
std::optional<LText> problemOn(const std::optional<QString>& path, const CardRecord& record,
                               HashAlgorithm algorithm) {
    // A card that did not come back and one that cannot be scanned whole end in the same message.
    const auto files = path ? scan(*path) : std::nullopt;
    if (!files) return text("Karte nach dem Sperren nicht eingebunden.", "Card not mounted after locking.");
    if (files->sizes() != record.files)
        return text("Dateiliste nach dem Sperren anders.", "File list differs after locking.");
    for (const QString& sample : sampleFiles(record))
        if (record.fileHashes.contains(sample) &&
            hashOf(*path + u'/' + sample, algorithm) != record.fileHashes[sample])
            return text("Stichprobe %1 hat einen anderen Hash.", "Sample %1 has a different hash.", sample);
    return std::nullopt;
}

}  // namespace

LockResult lock(const CardRecord& record, const VolumeInfo& cardVolume, const QList<QString>& reportDirs,
                HashAlgorithm hashAlgorithm, const std::shared_ptr<VolumeProvider>& volumes, Date now,
                const std::function<void(const QString&)>& beforeWriting) {
    // Asked anew, because cardVolume may be old. The conditions are checked against this answer
    // and a fresh scan.
    const auto volume = volumes->info(cardVolume.mountPath);
    const auto device = deviceOf(volume);
    if (const auto reasons = conditions(record, volume, scan(cardVolume.mountPath)); !reasons.isEmpty())
        throw LockError::notAllowed(reasons);
    if (!device) throw ioError(text("Kein Gerät zur Karte gefunden.", "No device for the card."));
    // The file system then lies directly on the disk: sdb itself is mounted, for example, and not
    // sdb1. There is no table that could be replaced.
    if (device->wholeDisk == device->name)
        throw layoutError(text("Karte hat keine Partitionstabelle.", "Card has no partition table."));

    Change change{.card = {device->wholeDisk, device->medium}};
    // Opened only for reading. Until the unmount below nothing on the card has changed, so an
    // error up to there needs no cleaning up.
    BlockDevice disk(change.card.disk, false);
    change.sectorCount = disk.sectorCount();
    change.original = read(disk);
    const Layout layout = analyse(change.original, change.sectorCount, disk.blockSize());
    disk.close();
    // Made here and not in lockedSectors, because the backup has to record the same two values
    // that go onto the card.
    const QUuid diskGUID = QUuid::createUuid(), partitionGUID = QUuid::createUuid();
    change.locked = lockedSectors(change.original.head, layout, diskGUID, partitionGUID);

    const SavedCard saved{.backup = {.recordID = record.id,
                                     .roll = record.roll,
                                     .cardVolumeUUID = volume->uuid,
                                     .layout = layout,
                                     .headSHA256 = SHA256::hex(change.original.head),
                                     .tailSHA256 = SHA256::hex(change.original.tail),
                                     .lockedHeadSHA256 = SHA256::hex(change.locked.head),
                                     .tailWritten = layout.backupGPT,
                                     .createdAt = now,
                                     .diskGUID = diskGUID,
                                     .partitionGUID = partitionGUID},
                          .sectors = change.original};
    LockResult result{.backupDir = backupFolder(AppPaths::support(), record.roll, record.id),
                      .gptBackup = layout.backupGPT};
    // The backup must exist before the first sector is written: an unlock has nothing else to
    // restore from. An error here ends the lock, while a failed copy in writeCopies does not.
    writeBackup(saved, result.backupDir, std::nullopt);
    result.backupCopies = writeCopies(saved, record, reportDirs);
    // The result is dropped; the call is here to stop the lock with an exception before the card
    // is touched.
    readBackup(result.backupDir);

    // From here on the card must be mounted again, whatever happens.
    try {
        unmount(change.card);
        // Expects exactly the sectors that were saved above. Otherwise the backup would belong to
        // another state of the card. This device also ends with the try block, before any remount.
        BlockDevice disk = openToWrite(change.card, change.original, change.sectorCount);
        // Called when the card is open and checked but still unchanged. If it throws, nothing was
        // written and the card is mounted again.
        if (beforeWriting) beforeWriting(result.backupDir);
        writeAndProve(disk, change);
    } catch (...) {
        remount(change.card);
        throw;
    }
    const auto path = remount(change.card);
    // The sectors were already proved by writeAndProve. This looks at the card as the system now
    // shows it, with its file list and some hashes.
    if (const auto problem = problemOn(path, record, hashAlgorithm)) {
        const bool restored = takeBack(change);
        // takeBack has unmounted the card, so it needs a second mount, whether or not the old
        // sectors are back.
        remount(change.card);
        throw LockError::verifyFailed(*problem, restored);
    }
    // path has a value here, because problemOn reports a missing one as a problem.
    result.mountPath = *path;
    return result;
}

std::optional<QString> unlock(const QString& backupDir, const std::optional<VolumeInfo>& cardVolume,
                              const std::optional<QString>& wholeDisk,
                              const std::shared_ptr<VolumeProvider>& volumes) {
    const SavedCard saved = readBackup(backupDir);
    Card card;
    if (wholeDisk) {
        // A disk that was named by the caller goes before the volume. Its medium is noted now, so
        // only a swap from here on is noticed.
        card = {*wholeDisk, Disks::current()->medium(*wholeDisk)};
    } else if (const auto device =
                   deviceOf(cardVolume ? volumes->info(cardVolume->mountPath) : std::nullopt)) {
        card = {device->wholeDisk, device->medium};
    } else {
        throw ioError(text("Karte nicht eingesteckt.", "Card not inserted."));
    }

    // A first look without writing: a card that needs no unlock is neither unmounted nor opened
    // for writing.
    BlockDevice disk(card.disk, false);
    if (disk.sectorCount() != saved.backup.layout.totalSectors)
        throw layoutError(
            text("Andere Kartengröße als beim Sperren.", "Card size differs from when it was locked."));
    const Sectors found = read(disk);
    disk.close();
    const Sectors original = saved.toRestore();
    // With the original head there are three cases. If the tail fits or none was saved, the work
    // is done. If it differs and the card is ours, an unlock stopped after the head, which
    // writeOriginal writes first, and is finished below. If it differs and is not ours, it stays
    // as it is.
    const bool isOurs = saved.isOurs(found);
    // Its end may still be locked. It may also be in use by a camera that formatted the card the same way.
    if (found.head == original.head && (original.tail.isEmpty() || found.tail == original.tail || !isOurs))
        return mountPath(card);
    if (!isOurs)
        throw layoutError(text(
            "Der Kartenanfang ist nicht mehr der von Vasterline gesperrte (vielleicht formatiert). Nichts geändert.",
            "The start of the card is no longer the one Vasterline locked (maybe formatted). Nothing changed."));
    try {
        unmount(card);
        // Expects what was just read, not the locked sectors, so a card that is only half unlocked
        // is accepted too.
        BlockDevice device = openToWrite(card, found, saved.backup.layout.totalSectors);
        writeOriginal(device, original);
        close(device);
    } catch (...) {
        remount(card);
        throw;
    }
    // The original sectors are on the card by now. An empty result only means that it was not
    // mounted in time or was pulled.
    return remount(card);
}

}  // namespace CardLock
