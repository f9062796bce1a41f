/*
 * Finds files in proved copies that were written to after their proof. For each mounted drive with
 * an id, a DriveLook walks through the records from the last to the first, sorts files out by size
 * and date, and hashes only what is still suspicious, since that reads the whole file. What
 * differs is noted in the history as a check of that copy. A TMError ends the look at one copy
 * only; a cancelled token ends the whole drive.
 */
#include "Automation/ChangedFiles.h"

#include "Files/AppLog.h"
#include "Files/RawIO.h"
#include "History/FileDates.h"
#include "Platform/DriveReader.h"
#include "Support/WorkQueue.h"

namespace {

// The drive may have a clock of its own.
constexpr qint64 clockDifference = 60;

// All copies on one drive. Somebody may eject it meanwhile.
class DriveLook {
public:
    // The token hangs on the one from outside, so that one stops every drive, while the callback
    // of the reader stops only this one. The callback holds the token itself and not this object.
    DriveLook(const TallowmereContext& context, const VolumeInfo& drive,
              const std::shared_ptr<const CancelToken>& whole)
        : context(context),
          drive(drive),
          cancel(std::make_shared<CancelToken>(whole)),
          reader(drive.mountPath, [cancel = cancel] { cancel->cancel(); }) {}

    void run(const QList<CardRecord>& records) {
        for (auto record = records.crbegin(); record != records.crend(); ++record)
            for (const VerifiedCopy& copy : record->copies) {
                if (cancel->isCancelled()) return;
                if (copy.volumeUUID == drive.uuid && copy.state() == CopyState::proved) look(*record, copy);
            }
    }

private:
    void look(const CardRecord& record, const VerifiedCopy& copy) const {
        // The check bears the time when the look began, because hashing may take long and says
        // nothing about what is written meanwhile.
        const Date begin = currentDate();
        try {
            const QList<QString> changed = changedFiles(record, copy);
            if (changed.isEmpty()) return;
            // What the card's next copy has put there by now is as it should be.
            const auto now = context.history->record(record.id);
            // The records are a list taken at the start. If the copy has begun anew since, or is
            // no longer in the record exactly as it was, the finding is about something past and
            // is dropped.
            if (!now || now->begunAs != record.begunAs || !now->copies.contains(copy)) return;
            AppLog::write(u"copy of %1 on “%2” was changed since: %3"_s.arg(record.roll, drive.name,
                                                                            changed.join(u", "_s)));
            context.history->noteCheck({copy.place(), begin, changed});
        } catch (const TMError& error) {
            if (!error.isCancelled())
                AppLog::write(u"copy of %1 on “%2” not compared: %3"_s.arg(record.roll, drive.name,
                                                                           error.description()));
        }
    }

    QList<QString> changedFiles(const CardRecord& record, const VerifiedCopy& copy) const {
        const QString folder =
            copy.pathInVolume ? drive.mountPath + u'/' + *copy.pathInVolume : copy.rollPath;
        const qint64 proved = qint64(secondsSince1970(copy.verifiedAt));
        std::optional<QMap<QString, qint64>> dates;  // of the card's files
        QList<QString> changed;
        for (auto file = record.files.begin(); file != record.files.end(); ++file) {
            cancel->throwIfCancelled();
            const QString place = folder + u'/' + file.key();
            const auto now = RawIO::stat(place);
            // Who looks at sizes finds the others.
            if (!now || quint64(now->st_size) != *file) continue;
            const qint64 date = now->st_mtim.tv_sec;
            // With a proof at second 1000, a file dated 1060 is passed over and one dated 1061 is
            // looked at further.
            if (date <= proved + clockDifference) continue;
            if (record.mayBeNewer(file.key())) continue;
            // Worked out at most once for each copy, and only when a file with a newer date turns
            // up.
            if (!dates) dates = FileDates::of(record.files, record.fileDates);
            const auto copied = dates->constFind(file.key());
            // A file without a date from the card can't be judged and is passed over. So is one
            // whose date is off by what isZoneShift() accepts, as the same moment can read
            // differently on another drive.
            if (copied == dates->constEnd() || FileDates::isZoneShift(date - *copied)) continue;
            if (!hasContent(place, date, record.fileHashes.value(file.key()))) changed << file.key();
        }
        return changed;
    }

    // Each file is read once for each of its dates.
    bool hasContent(const QString& place, qint64 date, const QString& hash) const {
        static auto* const same = new QHash<QString, qint64>;  // it may be in use when the application ends
        // Without a stored hash there is nothing to compare, and the file counts as unchanged.
        // Only matches are remembered: a file that matched with date 5000 is not read again until
        // its date changes, while one that differs is hashed at every look.
        if (hash.isEmpty() || same->value(place) == date) return true;
        const auto read = RawIO::hashFile(place, {mainChecksum}, 8 << 20, cancel.get());
        if (read.value(mainChecksum) != hash) return false;
        same->insert(place, date);
        return true;
    }

    const TallowmereContext& context;
    const VolumeInfo drive;
    // Has to stand before reader, whose callback takes it during construction: members are
    // initialised in the order of their declaration.
    const std::shared_ptr<CancelToken> cancel;
    const DriveReader reader;
};

}  // namespace

void ChangedFiles::find(const TallowmereContext& context, const std::shared_ptr<const CancelToken>& cancel) {
    const QList<CardRecord> records = context.history->cards();
    // Copies are matched to drives by volume id, so a drive without one can't be assigned any.
    for (const VolumeInfo& drive : context.volumes->mountedVolumes())
        if (drive.uuid) DriveLook(context, drive, cancel).run(records);
}

bool ChangedFiles::findInBackground(const ContextPtr& context,
                                    const std::shared_ptr<const CancelToken>& cancel) {
    static auto* const queue = new WorkQueue(u"tallowmere.changed"_s);
    static std::atomic<bool> isUnderWay = false;
    // Asks and sets in one step, so of two callers at the same moment only one starts a search.
    if (isUnderWay.exchange(true)) return false;
    queue->async([context, cancel] {
        find(*context, cancel);
        // Cleared by the task itself once find() is through. As long as it hangs in a drive,
        // further calls return false and don't pile up in the queue.
        isUnderWay = false;
    });
    return true;
}
