/*
 * Builds a card's report again from its history record, its last job and the clips' metadata, and
 * has CardPapers write it. bringUpToDate() decides whether that is needed, and run() does it.
 * clipsOf() starts from the last report and turns to a copy on a mounted drive only when that
 * report falls short.
 */
#include "Automation/ReportRebuild.h"

#include "Automation/CardPapers.h"
#include "Metadata/ClipMetadataReader.h"
#include "Planning/CardInspector.h"
#include "Platform/DriveReader.h"
#include "Reports/DayClose.h"
#include "Reports/LocalReports.h"
#include "Stills/Stills.h"

namespace {

// Every clip of the card. What the last report does not know of them is read from a copy. None when there is
// neither.
std::optional<QList<ClipMetadata>> clipsOf(const CardRecord& record, const JobState& job,
                                           const QList<VolumeInfo>& volumes) {
    QList<ClipMetadata> known;
    if (const auto report = LocalReports::cardReport(record))
        for (const CardReport::Clip& clip : report->clips) known << clip.meta;
    // The report is enough only if it has at least clipCount clips and all were opened. With a
    // clipCount of 3 and two known clips, a copy is looked for, even if both were read.
    if (!known.isEmpty() && known.size() >= record.clipCount &&
        std::ranges::all_of(known, &ClipMetadata::wasOpened))
        return known;

    std::optional<QString> folder;
    for (const VerifiedCopy& copy : record.copies)
        if (!folder) folder = DayClose::locate(copy, volumes);
    // Without a copy an incomplete list still serves. Only a record that counts clips of which
    // none is known gives nullopt; one with a clipCount of 0 gives an empty list, and so still a
    // report.
    if (!folder) return known.isEmpty() && record.clipCount > 0 ? std::nullopt : std::optional(known);
    const auto stop = std::make_shared<CancelToken>();
    const DriveReader reader(*folder, [stop] { stop->cancel(); });
    QList<ClipMetadata> clips;
    const ScanResult card{.root = *folder, .files = job.files, .directories = job.directories};
    for (const ClipRef& clip : CardInspector::inspect(*folder, card).clips) {
        const auto before = std::ranges::find(known, clip.mediaPath, &ClipMetadata::path);
        const bool isKnown = before != known.end();
        // Once the token is cancelled no further clip is opened, but the loop goes on: known clips
        // are kept as they are and the others are merely listed, so none is missing from the
        // report.
        if (stop->isCancelled() || (isKnown && before->wasOpened())) {
            clips << (isKnown ? *before : ClipMetadataReader::listed(clip));
        } else {
            clips << ClipMetadataReader::read(clip, *folder, {.scanAudioLTC = false});
            clips.last().cameraName = record.cameraName;
            if (!clips.last().model) clips.last().model = record.model;
        }
        // What is left in the list afterwards are clips that the copy did not show; they are
        // appended at the end. The iterator is invalid from here on.
        if (isKnown) known.erase(before);
    }
    return clips + known;
}

}  // namespace

bool ReportRebuild::run(const TallowmereContext& context, const QUuid& id) {
    const auto record = context.history->record(id);
    if (!record || record->jobIDs.isEmpty() || record->status == CardStatus::copying ||
        record->isUnfinishedCopy())
        return false;
    const auto project = context.projects->project(record->projectID);
    const auto job = context.jobs->load(record->jobIDs.last());
    if (!project || !job) return false;

    const auto clips = clipsOf(*record, *job, context.volumes->mountedVolumes());
    if (!clips) return false;
    QStringList paths;
    for (const ClipMetadata& clip : *clips) paths << clip.path;
    const QString stills = Stills::cardFolder(*record, project->name, context.history->cards());
    CardPapers::write(
        context, *record,
        CardReport::build(*project, *record, *job, *clips, record->clipTests, Stills::saved(stills, paths),
                          record->stillComparisons.value_or(QList<StillComparison>()), std::nullopt,
                          context.clock->now()));
    return true;
}

void ReportRebuild::bringUpToDate(const TallowmereContext& context, const QUuid& id) {
    const auto record = context.history->record(id);
    if (!record) return;
    // A report that is due goes straight to run(), without asking catchUp().
    if (record->reportDue || !CardPapers::catchUp(context, *record)) run(context, id);
}
