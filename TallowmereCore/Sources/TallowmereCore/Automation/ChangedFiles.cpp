#include "Automation/ChangedFiles.h"

#include "Files/AppLog.h"
#include "Files/RawIO.h"
#include "History/FileDates.h"
#include "Platform/DriveReader.h"
#include "Support/WorkQueue.h"

namespace {

// The drive may have a clock of its own.
constexpr qint64 clockDifference = 60;

// Dates on exFAT and FAT go with the time zone, and are even.
bool isSameDate(qint64 a, qint64 b) {
    constexpr qint64 zoneStep = 15 * 60, widest = 26 * 60 * 60, rounding = 2;
    const qint64 difference = std::abs(a - b), beside = difference % zoneStep;
    return difference <= widest && std::min(beside, zoneStep - beside) <= rounding;
}

class CopyLook {
public:
    CopyLook(const CardRecord& record, const VerifiedCopy& copy, const VolumeInfo& drive)
        : record(record),
          proved(qint64(secondsSince1970(copy.verifiedAt))),
          folder(copy.pathInVolume ? drive.mountPath + u'/' + *copy.pathInVolume : copy.rollPath),
          reader(drive.mountPath, [cancel = cancel] { cancel->cancel(); }) {}

    QList<QString> different() {
        QList<QString> found;
        for (auto file = record.files.begin(); file != record.files.end() && !cancel->isCancelled(); ++file)
            if (isDifferent(file.key(), *file)) found << file.key();
        return found;
    }

private:
    bool isDifferent(const QString& path, quint64 size) {
        const QString hash = record.fileHashes.value(path), place = folder + u'/' + path;
        const auto now = RawIO::stat(place);
        // Who looks at sizes finds the others.
        if (hash.isEmpty() || !now || quint64(now->st_size) != size) return false;
        const qint64 date = now->st_mtim.tv_sec;
        if (date <= proved + clockDifference) return false;
        if (!dates) dates = FileDates::of(record.files, record.fileDates);
        if (!dates->contains(path) || isSameDate(date, dates->value(path))) return false;

        // Each is read once.
        static QHash<QString, qint64> same;
        if (same.value(place) == date) return false;
        constexpr qint64 blockSize = 8 << 20;
        const auto read = RawIO::hashFile(place, {HashAlgorithm::xxh64}, blockSize, cancel.get());
        if (read.value(HashAlgorithm::xxh64) != hash) return true;
        same[place] = date;
        return false;
    }

    const CardRecord& record;
    const qint64 proved;
    const QString folder;
    const std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    const DriveReader reader;
    std::optional<QMap<QString, qint64>> dates;  // of the card's files
};

}  // namespace

void ChangedFiles::find(const TallowmereContext& context) {
    const QList<VolumeInfo> drives = context.volumes->mountedVolumes();
    const QList<CardRecord> records = context.history->cards();
    for (auto record = records.crbegin(); record != records.crend(); ++record)
        for (const VerifiedCopy& copy : record->copies) {
            const auto drive = std::ranges::find_if(drives, [&](const VolumeInfo& volume) {
                return copy.volumeUUID && volume.uuid == copy.volumeUUID;
            });
            if (drive == drives.end() || copy.damagedAt || copy.lostAt) continue;
            const Date begin = currentDate();
            try {
                const QList<QString> changed = CopyLook(*record, copy, *drive).different();
                if (changed.isEmpty()) continue;
                AppLog::write(u"copy of %1 on “%2” was changed since: %3"_s.arg(record->roll, drive->name,
                                                                                changed.join(u", "_s)));
                context.history->noteCheck({copy.place(), begin, changed});
            } catch (const TMError& error) {
                if (error.isCancelled()) continue;  // the drive is being ejected
                AppLog::write(u"copy of %1 on “%2” not compared: %3"_s.arg(record->roll, drive->name,
                                                                           error.description()));
            }
        }
}

void ChangedFiles::findInBackground(const ContextPtr& context) {
    static auto* const queue = new WorkQueue(u"tallowmere.changed"_s);
    static std::atomic<bool> isUnderWay = false;
    if (isUnderWay.exchange(true)) return;
    queue->async([context] {
        find(*context);
        isUnderWay = false;
    });
}
