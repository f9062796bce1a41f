/*
 * Checks the copies of a set of cards against their hash lists and against each other.
 * Check::run() groups the copies by physical device and gives each device a thread, where
 * checkDevice() takes one copy after the other and examine() finds its folder, verifies it and
 * reads its latest hashes. The threads share one result and a few sets under one lock. Once they
 * have all ended, finish() sorts the findings, compares the copies of each card and derives the
 * issues. An error at one copy becomes a finding about that copy, and the other devices go on.
 */
#include "Reports/DayClose.h"

#include <errno.h>

#include <QFileInfo>
#include <map>
#include <thread>

#include "MHL/MHLReader.h"
#include "MHL/MHLVerifier.h"
#include "Platform/Disks.h"
#include "Platform/DriveReader.h"
#include "Platform/Mounts.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/Text.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeHolding.h"

namespace {

using CopyCheck = DayCloseResult::CopyCheck;

// Without its drive, a path below /media lies on the system's disk.
bool isDriveOf(const VolumeInfo& holder, const VerifiedCopy& copy) {
    return Mounts::isExternal(holder.mountPath) == Mounts::isExternal(copy.rollPath);
}

// The list of volumes was made when the check began, which may be hours ago.
bool isStillMounted(const VolumeInfo& volume) {
    // A volume that is not external counts as mounted without being asked for.
    return !Mounts::isExternal(volume.mountPath) ||
           Disks::current()->isMounted(volume.mountPath, volume.uuid);
}

LText notFound() {
    return text("Platte nicht angeschlossen oder Ordner fehlt", "drive not connected or folder missing");
}

// The volume that a copy was made on, whatever is still on it.
std::optional<VolumeInfo> volumeOf(const VerifiedCopy& copy, const QList<VolumeInfo>& volumes) {
    // Where an id was recorded, it alone decides, so the drive is also found at a new mount point,
    // and another drive at the old path is not taken for it.
    if (copy.volumeUUID) {
        const auto volume = std::ranges::find(volumes, copy.volumeUUID, &VolumeInfo::uuid);
        return volume == volumes.end() ? std::nullopt : std::optional(*volume);
    }
    const auto holder = volumeHolding(copy.rollPath, volumes);
    return holder && isDriveOf(*holder, copy) ? holder : std::nullopt;
}

QString driveKey(const VerifiedCopy& copy) {
    // Without a volume id the name has to do, so two such drives of one name share a key.
    return copy.volumeUUID.value_or(copy.volumeName);
}

QString deviceKey(const VerifiedCopy& copy) {
    // Two volumes on one disk get the same key and so one thread; read at the same time they would
    // slow each other down.
    return copy.physicalIdentity.isEmpty() ? driveKey(copy) : copy.physicalIdentity;
}

// The files on which two copies of a card disagree.
QStringList differences(const MHLReader::Entries& a, const MHLReader::Entries& b) {
    // Only algorithms that both lists have are compared. If one has A and B and the other B and C,
    // then B decides. One differing value is enough for a difference, and so is having no
    // algorithm in common, as nothing then shows that the files are equal.
    const auto isEqual = [](const MHLFileEntry& one, const MHLFileEntry& other) {
        bool isCompared = false;
        for (const MHLHashValue& hash : one.hashes) {
            const auto value = other.hash(hash.algorithm);
            if (!value) continue;
            if (*value != hash.value) return false;
            isCompared = true;
        }
        return isCompared && one.size == other.size;
    };
    QStringList paths;
    for (auto entry = a.begin(); entry != a.end(); ++entry) {
        const auto other = b.find(entry.key());
        if (other == b.end() || !isEqual(*entry, *other)) paths << entry->path;
    }
    // Files in both lists were handled above, so this adds only those that the first list lacks.
    for (auto entry = b.begin(); entry != b.end(); ++entry)
        if (!a.contains(entry.key())) paths << entry->path;
    return paths;
}

// Serves one run. Records, volumes, quickSince and progress are held by reference, so the caller's
// arguments must last until run() returns.
class Check {
public:
    // Without a token from the caller one is made, since letGo() and the threads use it unasked.
    Check(const QList<CardRecord>& records, const QList<VolumeInfo>& volumes,
          const std::shared_ptr<CancelToken>& cancel, const std::optional<Date>& quickSince,
          const std::function<void(const QString&)>& progress, std::chrono::duration<double> patience)
        : records(records),
          volumes(volumes),
          cancel(cancel ? cancel : std::make_shared<CancelToken>()),
          quickSince(quickSince),
          progress(progress),
          patience(patience) {}

    DayCloseResult run() {
        QMap<QString, QList<Work>> devices;
        std::map<QString, DriveReader> readers;  // by mount path
        std::atomic<bool> isSentAway = false;
        // The flag is set before the cancel, so whoever sees the token cancelled by this finds the
        // flag set too.
        const auto letGo = [this, &isSentAway] {
            isSentAway = true;
            cancel->cancel();
        };
        for (qsizetype record = 0; record < records.size(); ++record)
            for (const VerifiedCopy& copy : records[record].copies) {
                // That it is gone is known, and only matters where too few are left.
                if (copy.state() == CopyState::gone && records[record].driveCount() >= 2) continue;
                devices[deviceKey(copy)] << Work{record, copy};
                // One reader for each mount path, however many copies lie there. They are made
                // before the first thread starts, so a drive can be let go from the beginning.
                if (const auto volume = volumeOf(copy, volumes))
                    readers.try_emplace(volume->mountPath, volume->mountPath, letGo);
            }
        std::vector<std::thread> workers;
        // Each thread holds its own list of work; the results meet only under the lock.
        for (const QList<Work>& works : devices) workers.emplace_back([this, works] { checkDevice(works); });
        for (std::thread& worker : workers) worker.join();
        // letGo refers to isSentAway, which is declared after the readers and would be destroyed
        // before them at the end of the function. So they have to go here, and the flag is read
        // after that.
        readers.clear();
        // An eject that came when every copy was already done has cut nothing short and does not
        // count. Neither does a stop by the caller's own cancel.
        result.wasSentAway = result.isStopped && isSentAway;
        finish();
        return result;
    }

private:
    struct Work {
        // The index into records, not the roll, so two cards with the same roll stay apart.
        qsizetype record;
        VerifiedCopy copy;
    };

    void checkDevice(const QList<Work>& works) {
        // Once the device has timed out, its remaining copies fail at once. With ten copies on a
        // hanging drive, the patience would else be waited out ten times.
        bool isSilent = false;
        for (const Work& work : works) {
            if (cancel->isCancelled()) {
                const std::lock_guard guard(lock);
                result.isStopped = true;
                // A copy that was not reached gets no entry in the checks, but its drive must not
                // count as checked.
                failedDrives << driveKey(work.copy);
                continue;
            }
            const QString& roll = records[work.record].roll;
            if (progress) progress(roll + u" – "_s + work.copy.volumeName);
            CopyCheck check{.roll = roll,
                            .drive = work.copy.volumeName,
                            .record = records[work.record].id,
                            .copy = work.copy};
            std::optional<MHLReader::Entries> hashes;
            try {
                if (isSilent) throw TMError::io({}, ETIMEDOUT);
                hashes = examine(check, records[work.record]);
            } catch (const std::exception& error) {
                const auto* known = dynamic_cast<const TMError*>(&error);
                const bool isCancelled = known && known->isCancelled();
                if (isCancelled) {
                    const std::lock_guard guard(lock);
                    result.isStopped = true;
                    failedDrives << driveKey(work.copy);
                    // If the stop came while the hashes were read, the verification before it was
                    // finished, and its result is still reported.
                    if (!check.result) continue;  // nothing is known about this copy
                } else {
                    isSilent = known && known->errorNumber() == ETIMEDOUT;
                    // A drive that does not answer is there all the same. With a root the copy
                    // counts as found and failed, not as not connected.
                    if (!check.root) check.root = work.copy.rollPath;
                    check.result.reset();
                    check.problem = isSilent ? text("Platte antwortet nicht", "drive does not respond")
                                             : text("Prüfliste nicht lesbar: %1",
                                                    "Checksum list unreadable: %1", errorText(error));
                }
            }
            // Pulled meanwhile, it seems to have lost its files or its lists.
            if (const auto volume = volumeOf(work.copy, volumes);
                check.root && volume && !isStillMounted(*volume)) {
                // With the root gone the copy counts as not connected. Dropping result and hashes
                // keeps the apparent losses out of the history and out of the comparison.
                check.root.reset();
                check.result.reset();
                check.problem = notFound();
                hashes.reset();
            }
            if (check.result) check.forHistory = check.result->forHistory(check.copy.place(), check.isFull);
            // Everything one copy adds to the shared state goes in under a single lock.
            const std::lock_guard guard(lock);
            (check.passed() ? passedDrives : failedDrives) << driveKey(work.copy);
            if (check.root) foundRecords << work.record;
            if (!check.root && !check.isFolderGone) awayRecords << work.record;
            if (hashes) hashesOfCopies[work.record] << *hashes;
            result.checks << check;
        }
    }

    // Fills the check. Gives what the lists of the copy say, for the comparison with other copies.
    std::optional<MHLReader::Entries> examine(CopyCheck& check, const CardRecord& record) const {
        // The call works on its own copies of both values, so it refers to nothing here that could
        // end before it.
        const auto located = callWithin(
            patience, [copy = check.copy, volumes = volumes] { return DayClose::locate(copy, volumes); },
            cancel.get());
        // The outer optional is empty when the drive did not answer in time, the inner one when it
        // answered that the folder is not there.
        if (!located) throw TMError::io({}, ETIMEDOUT);
        if (!*located) {
            check.problem = notFound();
            const auto volume = volumeOf(check.copy, volumes);
            // Nobody can connect a drive that was erased since.
            check.isFolderGone = volume ? isStillMounted(*volume) : check.copy.state() == CopyState::gone;
            // A loss is told to the history only when the drive itself was there to be looked at.
            if (volume && check.isFolderGone)
                check.forHistory = FolderCheck{check.copy.place(), currentDate(), record.files.keys()};
            return std::nullopt;
        }
        const QString root = **located;
        check.root = root;
        // A quick check could pass over damage that is known.
        check.isFull =
            !quickSince || check.copy.state() != CopyState::proved || check.copy.verifiedAt < *quickSince;
        check.result = check.isFull ? MHLVerifier{cancel, nullptr, patience}.verify(root, false, MHLCreator())
                                    : DayClose::quickVerify(root, cancel, patience);
        // Has to come before passed() is asked below, or files that may be newer would count as
        // damage.
        check.result->leaveOut([&](const QString& path) { return record.mayBeNewer(path); });
        const auto hashes = callWhileAlive(
            patience,
            [root](Heartbeat& heart) {
                // The beat lets a long history that is still being read be told from a drive that
                // hangs.
                const auto beat = [&heart] { heart.beat(); };
                return MHLReader::latestHashes(MHLReader::fullHistory(root, beat).generations);
            },
            cancel.get());
        // Else it would pass, though nobody compares it with the other copies. Damage that was found stays.
        if (!hashes && check.result->passed()) throw TMError::io({}, ETIMEDOUT);
        return hashes;
    }

    // Runs after the threads were joined and so needs no lock. The order matters: addIssues()
    // reads the lists that are filled before it.
    void finish() {
        // The threads add their checks in whatever order they finish; sorting makes the report the
        // same each time.
        std::stable_sort(
            result.checks.begin(), result.checks.end(), [](const CopyCheck& a, const CopyCheck& b) {
                return a.roll != b.roll ? Text::precedes(a.roll, b.roll) : Text::precedes(a.drive, b.drive);
            });
        for (auto copies = hashesOfCopies.begin(); copies != hashesOfCopies.end(); ++copies) {
            const CardRecord& record = records[copies.key()];
            // A further copy lists what a stopped one has brought, and the others do not.
            const auto isExpected = [&](const QString& path) {
                return record.mayBeNewer(path) || (record.startedFiles && !record.files.contains(path));
            };
            // Each further copy is compared with the first. A card with one list has nothing to
            // compare.
            for (qsizetype other = 1; other < copies->size(); ++other)
                for (const QString& path : differences(copies->first(), copies->at(other)))
                    if (!isExpected(path)) result.crossMismatches << record.roll + u'/' + path;
        }
        // One failed copy takes its drive out, even if nine others on it have passed.
        result.drivesChecked = passedDrives - failedDrives;
        QSet<QString> away;
        for (const CopyCheck& check : result.checks)
            if (!check.root && !check.isFolderGone) away << check.drive;
        result.notConnected = away.values();
        std::sort(result.notConnected.begin(), result.notConnected.end(), Text::precedes);
        // After a stop, a card without a found copy may simply not have been reached, so none is
        // named then.
        for (qsizetype record = 0; record < records.size(); ++record)
            if (!result.isStopped && awayRecords.contains(record) && !foundRecords.contains(record))
                result.uncheckedCards << records[record].roll;
        addIssues();
    }

    void addIssues() {
        const auto add = [this](Severity severity, IssueCode code, const LText& message,
                                const std::optional<QString>& path = std::nullopt) {
            result.issues << Issue(severity, code, message, path);
        };
        // After a stop, an empty list does not mean that there are no cards.
        if (result.checks.isEmpty() && !result.isStopped)
            add(Severity::error, "dayclose-nocard",
                text("Es ist noch keine Karte kopiert.", "No card has been copied yet."));
        for (const QString& drive : result.notConnected)
            add(Severity::warning, "dayclose-offline",
                text(
                    "„%1“ ist nicht angeschlossen und wurde nicht geprüft. Später unter ‚Platten prüfen‘ nachholen.",
                    "“%1” is not connected and was not checked. Do it later under ‘Check drives’.", drive));
        if (!result.uncheckedCards.isEmpty())
            add(Severity::error, "dayclose-nocopy",
                text("Keine Kopie angeschlossen von: %1", "No copy connected for: %1",
                     result.uncheckedCards.join(u", "_s)));
        // Copies on drives that are away are left out here; the warning above covers them.
        for (const CopyCheck& check : result.checks)
            if (check.root ? !check.passed() : check.isFolderGone)
                add(Severity::error, "dayclose-mhl",
                    text("%1 auf %2: %3", "%1 on %2: %3", check.roll, check.drive, check.finding()),
                    check.root.value_or(check.copy.rollPath));
        if (!result.crossMismatches.isEmpty())
            add(Severity::error, "dayclose-cross",
                text("Platten unterscheiden sich in %1 Datei(en)", "Drives differ in %1 file(s)",
                     result.crossMismatches.size()));
    }

    const QList<CardRecord>& records;
    const QList<VolumeInfo>& volumes;
    const std::shared_ptr<CancelToken> cancel;
    const std::optional<Date>& quickSince;
    const std::function<void(const QString&)>& progress;
    const std::chrono::duration<double> patience;

    std::mutex lock;  // guards what follows while the drives are read
    DayCloseResult result;
    QSet<QString> passedDrives, failedDrives;
    QSet<qsizetype> foundRecords, awayRecords;  // with a copy that was found, or whose drive is away
    QMap<qsizetype, QList<MHLReader::Entries>> hashesOfCopies;  // by record
};

}  // namespace

DayCloseResult DayClose::check(const QList<CardRecord>& records, const QList<VolumeInfo>& volumes,
                               const std::shared_ptr<CancelToken>& cancel,
                               const std::optional<Date>& quickSince,
                               const std::function<void(const QString&)>& progress,
                               std::chrono::duration<double> patience) {
    return Check(records, volumes, cancel, quickSince, progress, patience).run();
}

std::optional<QString> DayClose::locate(const VerifiedCopy& copy, const QList<VolumeInfo>& volumes) {
    if (copy.volumeUUID && copy.pathInVolume) {
        const auto volume = std::find_if(volumes.begin(), volumes.end(), [&](const VolumeInfo& candidate) {
            return candidate.uuid == copy.volumeUUID;
        });
        // If the volume is there but the folder is not, the path from the time of the copy is
        // still tried below.
        if (volume != volumes.end()) {
            const QString folder = volume->mountPath + u'/' + *copy.pathInVolume;
            if (QFileInfo::exists(folder)) return folder;
        }
    }
    // Another drive may be mounted there by now, under the same name, or none: then it is the system's disk.
    if (const auto holder = volumeHolding(copy.rollPath, volumes)) {
        // Only two known ids can prove that it is another drive; if one is missing, the path and
        // the kind of place decide.
        const bool isAnother = copy.volumeUUID && holder->uuid && holder->uuid != copy.volumeUUID;
        if (isAnother || !isDriveOf(*holder, copy)) return std::nullopt;
    }
    return QFileInfo::exists(copy.rollPath) ? std::optional(copy.rollPath) : std::nullopt;
}

std::optional<QString> DayClose::eject(const QString& mountPath) {
    return Disks::current()->eject(mountPath, std::chrono::seconds(60));
}
