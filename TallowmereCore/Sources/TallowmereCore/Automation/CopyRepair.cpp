/*
 * Restores single files in a roll folder from other copies of the same card, judged by the hash
 * lists in that folder. The constructor reads the lists and gathers the candidates; repairFile
 * then tries them in turn until one serves. Each attempt writes a partial file, checks its hash on
 * the way and again from the drive, keeps an edited predecessor, and only then takes over the
 * path. Timed calls get their data by value or shared pointer, so that one that is given up on
 * does not depend on this object.
 */
#include "Automation/CopyRepair.h"

#include "Files/AppLog.h"
#include "Files/PartialFiles.h"
#include "Files/SetAside.h"
#include "Files/WholeFile.h"
#include "Hashing/StreamingHasher.h"
#include "History/FileDates.h"
#include "MHL/FolderRead.h"
#include "MHL/ListedFiles.h"
#include "Platform/DriveReader.h"
#include "Reports/DayClose.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeFolder.h"

struct CopyRepair::Wanted {
    QString path;  // as the drive spells it, relative to the folder
    quint64 size = 0;
    // Its algorithm is used both while copying and when reading back, so that the results can be
    // compared.
    MHLHashValue hash;
    // Serves twice: as the date of the new file, and to tell whether the old one was edited.
    std::optional<Date> modified;
};

namespace {

// 8 MiB. Cancelling and the heartbeat take effect once per block.
constexpr size_t blockSize = 8 << 20;

// A copy that is not in its place yet. It belongs to nobody else while this lives.
struct Copied {
    HeldFolder folder;
    PartialFiles::File file;
    bool isWhole = false;

    ~Copied() {
        // An open file was not put in place, so the partial file is removed on each early return
        // or exception. Closing it after the move is what spares it.
        if (file.file.isOpen()) folder.removeFile(file.path);
    }
};
using CopiedPtr = std::shared_ptr<Copied>;

// Copies a file and works out its checksum on the way.
QString copy(const QString& source, Copied& target, HashAlgorithm algorithm, Heartbeat& heart,
             const CancelToken& cancel) {
    const RawIO::File from(RawIO::openRead(source));
    const auto hasher = makeHasher(algorithm);
    const RawIO::Buffer block = RawIO::alignedBuffer(blockSize);
    // The last block may be shorter. An empty file skips the loop and still gets the checksum of
    // no data.
    while (const size_t size = RawIO::readFully(from.fd(), block.get(), blockSize)) {
        cancel.throwIfCancelled();
        // This hashes what was read from the source. It says nothing yet about what the target has
        // stored.
        hasher->update(block.get(), size);
        RawIO::writeFully(target.file.file.fd(), block.get(), size);
        heart.beat();
    }
    return hasher->finalize();
}

// Somebody has written into the file that is replaced: nothing of that is lost. What has decayed on the drive
// still has its date.
void keepEdited(const HeldFolder& folder, const QString& path, const std::optional<Date>& copied,
                const std::function<void()>& onBlock) {
    const auto present = folder.stat(path);
    // Either the file is missing, or there is no recorded date to compare with: nothing is kept.
    if (!present || !copied) return;
    const qint64 date = present->st_mtim.tv_sec;
    // A difference that isZoneShift accepts counts as the same date, so the old file is not kept.
    if (FileDates::isZoneShift(date - qint64(secondsSince1970(*copied)))) return;
    const QString place = SetAside::placeOf(path, QString::number(date));
    folder.makeFolder(Paths::parent(place));
    // Copied rather than moved, so the path stays occupied until the new file replaces it.
    WholeFile::copy(folder.heldPath() + u'/' + path, folder, place, true, onBlock);
    AppLog::write(u"%1 in %2 was changed by somebody, kept as %3"_s.arg(path, folder.path(), place));
}

}  // namespace

CopyRepair::CopyRepair(const QString& folder, const VolumeInfo& drive, const CardRecord& record,
                       const QList<VolumeInfo>& volumes, std::shared_ptr<CancelToken> cancel)
    : folder(folder), drive(drive), volumes(volumes), cancel(std::move(cancel)) {
    // The drive under repair cannot be its own source.
    for (const VerifiedCopy& copy : record.allCopies())
        if (copy.volumeUUID != drive.uuid) copies << copy;
    try {
        const auto lists = callWhileAlive(devicePatience, [folder](Heartbeat& heart) {
            return MHLReader::fullHistory(folder, [&heart] { heart.beat(); });
        });
        // After a timeout or an error `expected` stays empty, and repairFile returns false for
        // each path.
        if (lists) expected = MHLReader::expectedHashes(lists->generations);
    } catch (const TMError& error) {
        AppLog::write(u"%1 cannot be repaired: %2"_s.arg(folder, error.description()));
    }
}

bool CopyRepair::repairFile(const QString& path) {
    const auto entry = expected.constFind(MHLReader::key(path));
    if (entry == expected.constEnd() || entry->hashes.isEmpty()) return false;
    // `number` advances only after a drive has answered. When a copy is removed, the next one
    // slides into the same index.
    for (qsizetype number = 0; number < copies.size() && !cancel->isCancelled();) {
        struct Places {
            QString source, target;
            quint64 size = 0;
        };
        const auto find = [copy = copies[number], volumes = volumes, folder = folder, path] {
            const auto root = DayClose::locate(copy, volumes);
            const auto source = root ? ListedFiles(*root).find(path) : std::nullopt;
            const auto target = ListedFiles(folder).find(path);
            // The source needs a size, the target only an entry. Empty places mean that this copy
            // cannot help, while its drive did answer.
            if (!source || !source->size || !target) return Places();
            // The folder and its slash are cut off: “/media/x/A001/Clip/1.mov” becomes
            // “Clip/1.mov” for the folder “/media/x/A001”.
            return Places{source->path, target->path.mid(folder.size() + 1), *source->size};
        };
        const auto places = callWithin(devicePatience, find, cancel.get());
        if (!places) {  // one drive that hangs is not waited for with every file
            copies.removeAt(number);
            continue;
        }
        ++number;
        if (places->source.isEmpty()) continue;
        try {
            // A wrong checksum gives false and an I/O error throws; both lead on to the next copy.
            if (replace(places->source,
                        {places->target, places->size, entry->hashes.first(), entry->lastModification}))
                return true;
        } catch (const TMError& error) {
            AppLog::write(u"%1 not repaired from %2: %3"_s.arg(path, places->source, error.description()));
        }
    }
    return false;
}

bool CopyRepair::replace(const QString& source, const Wanted& wanted) const {
    // A token of its own on top of `cancel`: the reader can stop this attempt without ending the
    // whole repair.
    const auto stop = std::make_shared<CancelToken>(cancel);
    const DriveReader reader(source, [stop] { stop->cancel(); });

    const auto copied = callWhileAlive(
        devicePatience,
        [=, folder = folder, volume = VolumeFolder::Volume{drive.mountPath, drive.uuid}](Heartbeat& heart) {
            HeldFolder place = VolumeFolder::make(folder, volume);
            place.makeFolder(Paths::parent(wanted.path));
            PartialFiles::File file = PartialFiles::create(place, wanted.path);
            // Owned before the first byte is written, so that a copy that throws leaves no partial
            // file behind.
            const auto copied = std::make_shared<Copied>(std::move(place), std::move(file));
            const QString hash = copy(source, *copied, wanted.hash.algorithm, heart, *stop);
            // Set before the sync, so that the date is written out together with the contents.
            if (wanted.modified) RawIO::setDates(copied->file.file.fd(), *wanted.modified, std::nullopt);
            RawIO::fullSync(copied->file.file.fd());
            copied->isWhole = hash == wanted.hash.value;
            return copied;
        },
        stop.get());
    if (!copied) throw TMError::io(u"copy"_s, ETIMEDOUT);
    if (!(*copied)->isWhole) return false;

    // It counts only as it lies on the drive.
    const auto found =
        FolderRead{.cancel = stop}.run(folder, {{(*copied)->file.path, wanted.size, wanted.hash.algorithm}});
    // On a mismatch the last owner of `copied` removes the partial file, and the damaged one stays
    // as it was.
    if (found.front().hash != wanted.hash.value) return false;

    // Has to be finished before putInPlace, which gives the old file's path to the new one.
    const auto isKept = callWhileAlive(
        devicePatience,
        [copied = *copied, wanted, stop](Heartbeat& heart) {
            keepEdited(copied->folder, wanted.path, wanted.modified, [&] {
                stop->throwIfCancelled();
                heart.beat();
            });
        },
        stop.get());
    if (!isKept) throw TMError::io(u"copy"_s, ETIMEDOUT);

    // If the wait ends before the call has begun, the call finds false and moves nothing after
    // failure was already reported.
    const auto isAwaited = std::make_shared<std::atomic<bool>>(true);
    const auto isInPlace = callWithin(devicePatience, [copied = *copied, path = wanted.path, isAwaited] {
        if (!*isAwaited) return;
        copied->folder.putInPlace(copied->file.path, path, true);
        // Only after the move: from here on ~Copied leaves the file alone.
        copied->file.file.close();
        // The new name is an entry in the folder, which syncing the file's contents did not cover.
        copied->folder.syncFolder(Paths::parent(path));
    });
    *isAwaited = false;
    return isInPlace.has_value();
}
