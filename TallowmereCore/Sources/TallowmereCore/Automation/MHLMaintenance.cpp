/*
 * Reads a drive's recorded copies back against their hash lists, repairs damaged files on demand,
 * and tells which of a project's drives are due for that. A check runs as one DriveCheck, used
 * once: it walks the cards' copies on the drive and gathers its findings in result. An error or a
 * cancellation ends the walk but keeps what was found so far. When the drive passed, notePassed
 * stores the time in the history and the projects, where due looks for it.
 */
#include "Automation/MHLMaintenance.h"

#include <algorithm>
#include <cerrno>

#include "Automation/CopyRepair.h"
#include "Files/AppLog.h"
#include "MHL/MHLVerifier.h"
#include "Platform/Disks.h"
#include "Platform/DriveReader.h"
#include "Reports/DayClose.h"
#include "Support/TimedCall.h"

namespace {

class DriveCheck {
public:
    DriveCheck(const VolumeInfo& drive, const ContextPtr& context, bool repair,
               const std::shared_ptr<CancelToken>& cancel)
        : drive(drive),
          context(context),
          mayRepair(repair),
          cancel(std::make_shared<CancelToken>(cancel)),
          volumes(context->volumes->mountedVolumes()) {
        result.volumeUUID = *drive.uuid;
    }

    MHLCheckResult run() {
        // The callback cancels this check's own token, which the verifier and the repair share.
        const DriveReader reader(drive.mountPath, [cancel = cancel] { cancel->cancel(); });
        try {
            for (const CardRecord& card : context->history->cards())
                for (const VerifiedCopy& copy : copiesHere(card)) check(card, copy);
            // Reached only when no copy threw, so an early end leaves the check incomplete and the
            // drive cannot pass.
            result.isComplete = isThere() && !cancel->isCancelled();
        } catch (const TMError& error) {
            AppLog::write(u"check of “%1” ended: %2"_s.arg(drive.name, error.description()));
        }
        // Without rolls nothing was read, so the drive passes but does not become trusted again by
        // it.
        if (result.passed()) MHLMaintenance::notePassed(result.volumeUUID, *context, !result.rolls.isEmpty());
        return result;
    }

private:
    // Also those that no longer count: a repair makes them count again.
    QList<VerifiedCopy> copiesHere(const CardRecord& card) const {
        QList<VerifiedCopy> copies = card.allCopies();
        copies.removeIf([&](const VerifiedCopy& copy) { return copy.volumeUUID != drive.uuid; });
        return copies;
    }

    // Throws when there is no point in going on.
    void check(const CardRecord& card, const VerifiedCopy& copy) {
        cancel->throwIfCancelled();
        const auto located = callWithin(
            devicePatience,
            [copy, volumes = QList{drive} + volumes] { return DayClose::locate(copy, volumes); },
            cancel.get());
        // The outer optional is empty when no answer came in time, the inner one when the folder
        // was not found. A hanging drive must not count as a deleted folder.
        if (!located) throw TMError::io(u"read "_s + drive.mountPath, ETIMEDOUT);
        if (!*located) return noteLoss(card, copy);
        if (checked.contains(**located)) return;  // two cards that were one once may share a folder
        const QString folder = **located;
        checked << folder;

        auto found = verify(folder);
        // The second verification replaces the first result, so the roll can still pass after a
        // repair.
        if (found && !found->passed() && mayRepair && repair(card, folder, *found)) found = verify(folder);
        result.rolls << MHLCheckResult::Roll{card.roll, found};
    }

    // People delete old footage, so nothing is copied back. But it is said once, this copy no longer counts,
    // and later checks go by what is left. Somebody may have seen already that it is gone, without a check.
    void noteLoss(const CardRecord& card, const VerifiedCopy& copy) {
        const bool isSaid = copy.lostAt && copy.damagedAt;
        if (isSaid || card.files.isEmpty() || !card.copies.contains(copy)) return;
        // On an unplugged drive every folder would look deleted, so the check ends here before any
        // loss is noted.
        if (!isThere()) throw TMError::io(u"read "_s + drive.mountPath, ENODEV);
        context->history->noteCheck({copy.place(), context->clock->now(), card.files.keys()});
        context->history->noteLooks({{.record = card.id, .copy = copy, .isThere = false}});
        result.lost << card.roll;
        AppLog::write(u"%1 is no longer on “%2”"_s.arg(card.roll, drive.name));
    }

    // None when the folder's lists cannot be read. A drive that has gone says nothing about its files.
    std::optional<MHLVerifyResult> verify(const QString& folder) {
        try {
            MHLVerifyResult found = MHLVerifier{.cancel = cancel}.verify(folder, false, MHLCreator());
            found.leaveOut([&](const QString& path) {
                return context->history->mayBeNewer(FolderPlace::on(drive, folder), path);
            });
            // Noted after the files that may be newer are left out, so that they do not reach the
            // history as damage.
            context->history->noteCheck(found.forHistory(drive));
            return found;
        } catch (const TMError& error) {
            // These concern the whole drive or run and end the check. Another error costs just
            // this folder, whose roll then counts as failed.
            if (error.isCancelled() || error.errorNumber() == ETIMEDOUT || !isThere()) throw;
            AppLog::write(u"%1 cannot be checked: %2"_s.arg(folder, error.description()));
            return std::nullopt;
        }
    }

    // Whether anything was repaired.
    bool repair(const CardRecord& card, const QString& folder, const MHLVerifyResult& found) {
        // A file may stand in more than one list and is to be repaired once.
        QStringList damaged = found.mismatched + found.missing + found.sizeMismatch;
        damaged.removeDuplicates();
        if (damaged.isEmpty()) return false;
        CopyRepair repair(folder, drive, card, volumes, cancel);
        bool hasRepaired = false;
        for (const QString& path : std::as_const(damaged)) {
            const bool isRepaired = repair.repairFile(path);
            // Asked before the result is noted, so that a repair cut short by cancelling is not
            // listed as unrepaired.
            cancel->throwIfCancelled();
            (isRepaired ? result.repaired : result.unrepaired) << card.roll + u'/' + path;
            hasRepaired |= isRepaired;
        }
        return hasRepaired;
    }

    bool isThere() const {
        const auto answer = callWithin(devicePatience, [path = drive.mountPath, uuid = drive.uuid] {
            return Disks::current()->isMounted(path, uuid);
        });
        // No answer in time counts as gone.
        return answer.value_or(false);
    }

    const VolumeInfo drive;
    const ContextPtr context;
    const bool mayRepair;
    const std::shared_ptr<CancelToken> cancel;
    const QList<VolumeInfo> volumes;
    QSet<QString> checked;
    MHLCheckResult result;
};

}  // namespace

bool MHLCheckResult::passed() const {
    // all_of holds for an empty list, so a complete check of a drive without copies passes.
    // Repaired files do not stand in the way, as the rolls hold the result after the repair.
    return isComplete && unrepaired.isEmpty() && lost.isEmpty() &&
           std::ranges::all_of(rolls, [](const Roll& roll) { return roll.result && roll.result->passed(); });
}

QList<ProjectDestination> MHLMaintenance::due(const Project& project, const History& history, Date now) {
    // Each copy was read back when it was made: a new drive is not late on its first day.
    QMap<QString, Date> oldestCopies;
    for (const CardRecord& card : history.cards(project.id))
        for (const VerifiedCopy& copy : card.copies)
            if (copy.volumeUUID && copy.state() != CopyState::gone) {
                const Date oldest = oldestCopies.value(*copy.volumeUUID, copy.verifiedAt);
                oldestCopies[*copy.volumeUUID] = std::min(oldest, copy.verifiedAt);
            }
    const auto checks = history.data().mhlChecks;
    QList<ProjectDestination> due;
    for (const ProjectDestination& drive : project.destinations) {
        const auto copied = oldestCopies.constFind(drive.volumeUUID);
        if (copied == oldestCopies.constEnd()) continue;
        // The project's own note comes first, then the history's, then the oldest copy. A drive
        // with copies from day 1 and day 20 and no check counts from day 1: on day 31 exactly 30
        // days are over and it is not yet due, after that it is.
        const Date last = drive.lastMHLCheck.value_or(checks.value(drive.volumeUUID, *copied));
        if (now - last > std::chrono::days(reminderDays)) due << drive;
    }
    return due;
}

MHLCheckResult MHLMaintenance::check(const VolumeInfo& volume, const ContextPtr& context, bool repair,
                                     const std::shared_ptr<CancelToken>& cancel) {
    return volume.uuid ? DriveCheck(volume, context, repair, cancel).run() : MHLCheckResult();
}

void MHLMaintenance::notePassed(const QString& volumeUUID, TallowmereContext& context, bool wasRead) {
    const Date now = context.clock->now();
    context.history->update([&](HistoryData& data) { data.mhlChecks[volumeUUID] = now; });
    for (const Project& project : context.projects->projects()) {
        const auto isDrive = [&](const ProjectDestination& known) { return known.volumeUUID == volumeUUID; };
        // For projects without this drive mutate is not called at all.
        if (std::ranges::none_of(project.destinations, isDrive)) continue;
        context.projects->mutate(project.id, [&](Project& stored) {
            // Searched again in the stored project, which may have changed since the list above
            // was fetched.
            const auto known = std::ranges::find_if(stored.destinations, isDrive);
            if (known == stored.destinations.end()) return;
            known->lastMHLCheck = now;
            if (wasRead) known->untrusted = false;  // and it was read well
        });
    }
}
