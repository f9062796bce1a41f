/*
 * Finds copies that were interrupted and cleans up what they left on the drives.
 * refreshUnfinishedJobs() compares the saved jobs with the history in the background, and cards()
 * turns the result into a number of cards. A cleanup takes two steps, planCleanup() and then
 * runCleanup() with that plan; in between, noteRun() records new copies so that an outdated plan
 * is not carried out. Background work gets the context and copies of its input, not this object.
 */
#include "Model/UnfinishedCopies.h"

#include "Design/Fmt.h"
#include "History/FileDates.h"
#include "MHL/UselessLists.h"
#include "Reports/DayClose.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

namespace {

// What counts is the card, not the single job: once a card is verified or has a backup, all its
// jobs are settled, even one that broke off.
QSet<QUuid> settledJobs(const History& history) {
    QSet<QUuid> settled;
    for (const CardRecord& record : history.cards())
        if (record.status == CardStatus::verified || history.backupOf(record))
            settled += QSet<QUuid>(record.jobIDs.begin(), record.jobIDs.end());
    return settled;
}

// The program ended right after a copy had begun, before the card's record knew of it. Since then, the card
// was copied anew.
bool isBackedUp(const JobState& job, const History& history) {
    // The job's own file list stands in for the card, so the history can be asked as if the card
    // had been read again.
    const ScanResult card{.files = job.files};
    return history
        .backupOf({.volumeUUID = job.sourceVolumeUUID,
                   .name = Paths::name(job.sourceRoot),
                   .isRead = true,
                   .files = card.sizes(),
                   .fileDates = FileDates::pack(FileDates::of(card))})
        .has_value();
}

// The copies of one card, with their folders where the drives are mounted now.
struct Copies {
    QList<JobState> jobs;
    bool isDriveAway = false;

    Copies(const TallowmereContext& context, const CardRecord& record, const QList<VolumeInfo>& volumes) {
        const auto isMounted = [&](const DestinationState& destination) {
            // A destination without a volume ID cannot be looked up, so it counts as mounted.
            return !destination.volumeUUID ||
                   std::any_of(volumes.begin(), volumes.end(), [&](const VolumeInfo& volume) {
                       return volume.uuid == destination.volumeUUID;
                   });
        };
        for (const QUuid& id : record.jobIDs) {
            auto job = context.jobs->load(id);
            if (!job) continue;
            job->remap(volumes);
            // Without its drive, the path may lead to another one.
            if (job->destinations.removeIf(std::not_fn(isMounted))) isDriveAway = true;
            jobs << *job;
        }
    }
};

// Where verified copies lie, of whatever card: an interrupted copy may have been completed under a record of
// its own.
QStringList verifiedFolders(const History& history, const QList<VolumeInfo>& volumes) {
    QStringList folders;
    for (const CardRecord& record : history.cards())
        for (const VerifiedCopy& copy : record.allCopies())
            if (const auto folder = DayClose::locate(copy, volumes)) folders << *folder;
    return folders;
}

PartialCopyCleaner::Plan makePlan(const TallowmereContext& context, const CardRecord& record,
                                  const QStringList& inUse) {
    const QList<VolumeInfo> volumes = context.volumes->mountedVolumes();
    return PartialCopyCleaner::plan(Copies(context, record, volumes).jobs,
                                    verifiedFolders(*context.history, volumes) + inUse);
}

// Nobody shall be reminded of copies that the user has given up.
void settle(const TallowmereContext& context, const CardRecord& record) {
    // With a drive away, its part of the copies could not be cleaned up. The jobs then stay
    // resumable and the card is not marked as stopped.
    if (Copies(context, record, context.volumes->mountedVolumes()).isDriveAway) return;
    for (const QUuid& id : record.jobIDs) {
        auto job = context.jobs->load(id);
        if (!job || !job->isResumable()) continue;
        job->phase = JobPhase::cancelled;
        context.jobs->save(*job, true);
    }
    context.history->modify(record.id, [](CardRecord& card) { card.wasStopped = true; });
}

}  // namespace

UnfinishedCopies::UnfinishedCopies(AutomationController& controller) : controller(controller) {}

void UnfinishedCopies::refreshUnfinishedJobs() {
    // Calls during a run are merged into one more run. The first call sets this to false and
    // starts; a second and a third only set it to true, and the end of the run starts a single new
    // one, which sees the latest state.
    refreshAgain = refreshing;
    if (std::exchange(refreshing, true)) return;
    const auto list = [context = controller.context()] {
        QSet<QUuid> unfinished;
        for (const JobState& job : context->jobs->unfinished(settledJobs(*context->history)))
            if (!isBackedUp(job, *context->history)) unfinished << job.id;
        return unfinished;
    };
    inBackground(this, list, [this](const QSet<QUuid>& unfinished) {
        // This has to be cleared before the repeated call below, which would otherwise take the
        // run for unfinished and return at once.
        refreshing = false;
        if (std::exchange(jobs, unfinished) != unfinished) emit changed();
        if (refreshAgain) refreshUnfinishedJobs();
    });
}

qsizetype UnfinishedCopies::cards() const {
    if (jobs.isEmpty()) return 0;
    // Starts with all unfinished jobs, and each record takes out its own. With jobs A, B and C and
    // one record that holds A and B, the result is 1 for the record and 1 for C, so 2.
    QSet<QUuid> unknown = jobs;  // to the history
    qsizetype cards = 0;
    const QList<CardRecord> records = controller.context()->history->cards();
    for (const CardRecord& record : records) {
        bool isInterrupted = false;
        // `|=` removes every job of the record. A short-circuit would stop after the first, and
        // the others would be counted again as unknown. Jobs of hidden cards and of those being
        // copied are taken out here too, so they do not count either.
        for (const QUuid& job : record.jobIDs) isInterrupted |= unknown.remove(job);
        if (isInterrupted && record.status != CardStatus::copying && !record.isHidden()) ++cards;
    }
    return cards + unknown.size();
}

QStringList UnfinishedCopies::foldersInUse() const {
    QStringList folders;
    for (const CardItemPtr& item : controller.items())
        if (item->state().isRunning() && item->state().prepared)
            folders << item->state().prepared->targetPaths();
    return folders;
}

// Copies and plans draw from the same counter, so their numbers tell which came first. Each target
// folder keeps the number of its latest copy.
void UnfinishedCopies::noteRun(const CardState& card) {
    if (!card.prepared) return;
    ++count;
    for (const QString& folder : card.prepared->targetPaths()) copies[folder] = count;
}

void UnfinishedCopies::planCleanup(const CardRecord& record,
                                   std::function<void(const PartialCopyCleaner::Plan&)> done) {
    // The number is taken before the planning starts, so a copy that begins while the plan is
    // being made already counts as later.
    plans[record.id] = ++count;
    inBackground(
        this,
        [context = controller.context(), record, inUse = foldersInUse()] {
            return makePlan(*context, record, inUse);
        },
        std::move(done));
}

bool UnfinishedCopies::isOutdated(const CardRecord& record, const PartialCopyCleaner::Plan& plan) const {
    const QStringList inUse = foldersInUse();
    // If the plan got number 5 and a copy into one of its folders then got 6, the plan is
    // outdated. A folder without a noted copy has 0 and passes, unless a copy is running into it
    // now.
    return std::any_of(plan.folders.begin(), plan.folders.end(), [&](const QString& folder) {
        return inUse.contains(folder) || copies.value(folder) > plans.value(record.id);
    });
}

void UnfinishedCopies::runCleanup(const CardRecord& record, const PartialCopyCleaner::Plan& plan,
                                  std::function<void(const Outcome&)> done) {
    // Nothing is touched in this case. The caller gets a message and a new plan, and has to call
    // again with that one to clean up.
    if (isOutdated(record, plan))
        return planCleanup(record, [done = std::move(done)](const PartialCopyCleaner::Plan& newPlan) {
            done({ui(u"Inzwischen wurde in diese Ordner kopiert. Es wurde nichts verschoben."_s,
                     u"Something was copied into these folders meanwhile. Nothing was moved."_s),
                  newPlan});
        });

    const auto clean = [context = controller.context(), record, plan] {
        const qsizetype failures = PartialCopyCleaner::run(plan).size();
        // The job is settled only if every file could be moved. After a failure it stays
        // resumable, so the card can still be listed and cleaned up later.
        if (failures == 0) {
            for (auto folder = plan.folders.rbegin(); folder != plan.folders.rend(); ++folder)
                UselessLists::remove(*folder);
            settle(*context, record);
        }
        return failures;
    };
    // The refresh only starts here and ends in the background, so `done` may run while cards()
    // still gives the old number. No plan in the outcome means that nothing is left to confirm.
    inBackground(this, clean, [this, moved = plan.remove.size(), done = std::move(done)](qsizetype failures) {
        refreshUnfinishedJobs();
        done({failures > 0 ? ui(u"%1 Datei(en) ließen sich nicht verschieben."_s,
                                u"%1 file(s) could not be moved."_s, failures)
                           : ui(u"%1 Datei(en) im Papierkorb der Platten."_s,
                                u"%1 file(s) moved to the drives' Trash."_s, moved),
              std::nullopt});
    });
}
