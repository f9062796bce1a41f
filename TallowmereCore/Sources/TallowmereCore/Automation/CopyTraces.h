#pragma once

#include "Engine/JobStore.h"
#include "History/CardRecord.h"

// What the copy jobs of one card have left in its folders on the drives. `jobs` are in the order in which
// they ran. A folder is known by its drive and its place there, wherever the drive was mounted.
namespace CopyTraces {

// The copy that a job has proved on one of its drives.
VerifiedCopy verifiedCopy(const DestinationState& destination, const QString& hashList, Date verifiedAt);

// The faulty copies that this system wrote itself and may replace, as JobState::ownBadCopies for a new job.
std::optional<QMap<QString, QMap<QString, QString>>> ownBadCopies(
    const QList<JobState>& jobs, const QList<DestinationState>& destinations);

// What the card gave otherwise when it was read again, as JobState::doubtful for a new job.
std::optional<QMap<QString, QList<QString>>> doubtful(const QList<JobState>& jobs);

// The jobs that are still stored, in the order in which they ran.
QList<JobState> jobs(const CardRecord& record, const JobStore& store);

// Cameras write their index and state files again, and restore clips that they could not end. What the card
// had there before is ours to replace, as JobState::olderVersions for the next job. No other clips, photos
// and sound are among them.
std::optional<QMap<QString, QList<QMap<QString, QString>>>> olderVersions(const CardRecord& record,
                                                                          const QList<JobState>& jobs,
                                                                          const JobState& next);

// For CopyEngine::provedBefore. What was only read from the card proves nothing: under the same name, size
// and date, a drive may hold the one copy of something else.
QMap<QString, QMap<QString, QMap<QString, QString>>> provedBefore(const CardRecord& record,
                                                                  const QList<JobState>& jobs,
                                                                  const JobState& next);

// The whole paths of all that the jobs have put on these drives, where they are mounted now.
QSet<QString> written(QList<JobState> jobs, const QList<VolumeInfo>& drives);

// Small files that a job may have written on a drive just before the program ended, so that it never noted
// their checksums. They are told by their sizes and dates. Clips, photos and sound are never among them.
QList<ScannedFile> unproved(const QList<JobState>& jobs, const DestinationState& destination,
                            const JobState& next);

// The roll folders that lack one of the files or hold a wrong or unreadable one, for
// History::upsertKeepingUserEdits: no job and no further copy has verified that file there since. Files that
// failed only because the card could not be read say nothing about the folder. `between` are the copies that
// were proved after the earlier jobs and before this one.
QList<FolderPlace> refuted(const QList<JobState>& earlier, const JobState& job,
                           const QList<VerifiedCopy>& between);

}  // namespace CopyTraces
