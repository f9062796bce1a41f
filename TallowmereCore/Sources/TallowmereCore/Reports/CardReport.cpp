/*
 * Gathers what is known about one backed-up card into a CardReport that can be shown without the
 * job or the project. build() fills the fields of the card first, from project, record and job,
 * and then adds clips, destinations and issues in turn. Clip data comes from separate lists that
 * are matched by path, so a missing entry leaves a gap in its row and doesn't drop the clip.
 * Durations and speed aren't stored but worked out from the times on request.
 */
#include "Reports/CardReport.h"

#include <QHash>
#include <QSet>

#include "Projects/ProjectFiles.h"
#include "Support/Paths.h"
#include "Support/Program.h"
#include "Support/TMError.h"
#include "Support/Text.h"

namespace {

// The first one with a path counts.
template <class Item, class Path>
QHash<QString, const Item*> byPath(const QList<Item>& items, Path path) {
    // Holds pointers into the list, which must neither change nor go while the index is used.
    // Looking up an unknown path gives a null pointer.
    QHash<QString, const Item*> index;
    for (const Item& item : items)
        if (!index.contains(item.*path)) index.insert(item.*path, &item);
    return index;
}

// A logo that can't be read is treated like none, so it never prevents a report.
std::optional<QByteArray> logoOf(const Project& project) {
    if (!project.logoPath) return std::nullopt;
    try {
        return ProjectFiles::logo(*project.logoPath);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

std::optional<QString> lockOf(const CardRecord& record) {
    // Unlocking wins: a card that was locked and later unlocked has both times and counts as
    // unlocked. With neither time there is no status.
    if (record.unlockedAt) return u"unlocked"_s;
    return record.lockedAt ? std::optional(u"locked"_s) : std::nullopt;
}

// Finds the copy that belongs to a destination by drive and by the last part of its path, since
// one drive can hold several copies. The first that fits gives its hash list.
std::optional<QString> hashListOf(const CardRecord& record, const DestinationState& state) {
    const QString folder = Paths::name(state.rootPath);
    for (const VerifiedCopy& copy : record.copies)
        if (copy.physicalIdentity == state.physicalIdentity && copy.rollPath.endsWith(folder))
            return copy.mhlFile;
    return std::nullopt;
}

CardReport::Destination destination(const DestinationState& state, const JobState& job,
                                    const CardRecord& record) {
    CardReport::Destination row;
    row.volumeName = state.volumeName;
    row.path = state.rootPath;
    // Counts the files of the job, not those listed for this destination. A file that never got an
    // entry here thus keeps `ok` false.
    row.totalFiles = job.files.size();
    for (const DestFileState& file : state.files) {
        switch (file.status) {
            case DestFileStatus::skippedIdentical:
            case DestFileStatus::verified:
                ++row.verifiedFiles;
                break;
            case DestFileStatus::failed:
            case DestFileStatus::verifyFailed:
            case DestFileStatus::conflict:
                ++row.failedFiles;
                break;
            // Unfinished files are neither verified nor failed. With 118 of 120 verified and 2
            // only copied there is no failure, yet `ok` stays false because 118 is not 120.
            case DestFileStatus::pending:
            case DestFileStatus::copied:
                break;
        }
    }
    row.bytesWritten = state.bytesWritten;
    row.averageSpeed = state.averageSpeed();
    row.offline = state.offline;
    row.mhlFile = hashListOf(record, state);
    row.ok = !row.offline && row.failedFiles == 0 && row.verifiedFiles == row.totalFiles;
    return row;
}

std::optional<double> between(const std::optional<Date>& start, const std::optional<Date>& end) {
    // A phase that hasn't begun or ended has no length, which is not the same as 0.
    if (!start || !end) return std::nullopt;
    return (*end - *start).count();
}

}  // namespace

std::optional<double> CardReport::copySeconds() const {
    return between(copyStarted, copyEnded);
}

std::optional<double> CardReport::copySpeed() const {
    const auto seconds = copySeconds();
    // An empty optional compares as less than 0, so this one test rules out both a missing time
    // and a division by zero. 6,000,000,000 bytes in 12 seconds give 500,000,000 per second.
    return seconds > 0 ? std::optional(double(totalBytes) / *seconds) : std::nullopt;
}

std::optional<double> CardReport::verifySeconds() const {
    return between(verifyStarted, verifyEnded);
}

CardReport CardReport::build(const Project& project, const CardRecord& record, const JobState& job,
                             const QList<ClipMetadata>& clips, const QList<ClipTestResult>& tests,
                             const QMap<QString, QByteArray>& stills,
                             const QList<StillComparison>& comparisons,
                             std::optional<ReportLanguage> language, Date now) {
    // The fields must stand in the order of their declaration. A language passed in goes before
    // that of the project, and clipCount takes the larger number, so clips without metadata still
    // count.
    CardReport report{
        .generatedAt = now,
        .generator = Program::name(),
        .language = language.value_or(project.settings.language),
        .project = project.name,
        .production = project.production,
        .dit = project.dit,
        .logoPNG = logoOf(project),
        .notes = record.notes,
        .day = record.day,
        .dayNumber = record.dayNumber,
        .cardName = record.cardName,
        .roll = record.roll,
        .cameraName = record.cameraName,
        .model = record.model,
        .serial = record.serial,
        .kind = record.kind,
        .totalBytes = job.totalBytes(),
        .fileCount = job.files.size(),
        .clipCount = std::max<qint64>(clips.size(), record.clipCount),
        .copyStarted = job.copyStarted,
        .copyEnded = job.copyEnded,
        .verifyStarted = job.verifyStarted,
        .verifyEnded = job.verifyEnded,
        .algorithms = job.algorithms,
        .secondRead = job.secondReadDone,
        .status = record.status,
        .safeToFormat = record.safeToFormat(),
        .lockStatus = lockOf(record),
        .stillComparisons = comparisons,
        .issues = job.issues,
        .recordID = record.id,
    };

    const auto testOf = byPath(tests, &ClipTestResult::path);
    const auto fileOf = byPath(job.files, &ScannedFile::relativePath);
    QSet<QString> profiles;
    for (const ClipMetadata& meta : clips) {
        Clip clip{.meta = meta};
        // Test, size, picture, hash and note are each optional here: a clip unknown to one of the
        // sources is listed without that detail.
        if (const ClipTestResult* test = testOf.value(meta.path)) clip.test = *test;
        if (const ScannedFile* file = fileOf.value(meta.path)) clip.size = file->size;
        if (const auto still = stills.find(meta.path); still != stills.end()) clip.stillJPEG = *still;
        clip.hash = job.sourceHash(meta.path);
        if (record.clipNotes && record.clipNotes->contains(meta.path))
            clip.note = record.clipNotes->value(meta.path);
        report.clips << clip;
        // An unknown length adds 0, so the sum may be too short. CardPage::duration() checks for
        // that before showing it.
        report.totalDurationSeconds += meta.durationSeconds.value_or(0);
        if (meta.colorProfile) profiles << *meta.colorProfile;
    }
    report.colorProfiles = profiles.values();
    // A set has no fixed order; sorting makes the same card give the same list each time.
    std::sort(report.colorProfiles.begin(), report.colorProfiles.end(), Text::precedes);

    for (const DestinationState& state : job.destinations)
        report.destinations << destination(state, job, record);

    for (const Issue& issue : record.issues) {
        // Starts from the issues of the job. One in the record with the same id replaces its
        // counterpart in place, and the others are appended, so no issue appears twice because
        // both sources have it.
        const auto known = std::ranges::find(report.issues, issue.id, &Issue::id);
        if (known == report.issues.end())
            report.issues << issue;
        else
            *known = issue;  // with what the user has acknowledged since
    }
    return report;
}
