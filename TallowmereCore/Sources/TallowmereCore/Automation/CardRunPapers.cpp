/*
 * Writes what is left of a card once it is copied, and locks the card if wanted. The steps share
 * the run's record, issues and drives: a failure noted on a drive here keeps it out of later
 * report folders and of the tidying. A report has to be written before the lock and the exports,
 * since the lock passes on its folders and the exports use its card name. An attempted lock ends
 * by writing the report again, so that its outcome is in it.
 */
#include <QDir>

#include "Account/Distribution.h"
#include "Automation/CardPapers.h"
#include "Automation/CardRun.h"
#include "Engine/AppleDouble.h"
#include "Lock/CardLock.h"
#include "Projects/FolderTemplate.h"
#include "Reports/ContentList.h"
#include "Reports/LocalReports.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"

// The end of a card's way: what people get to read of it, and its lock.

QList<QString> CardRun::reportFolders() const {
    // Asked anew on each call, so a drive that was pulled between the report and the lock is no
    // longer in the list.
    QList<QString> folders;
    for (const Drive& drive : drives)
        if (!drive.failure && !isGone(drive)) folders << drive.folders.reports;
    return folders;
}

// Needs a project, which is dereferenced here. Status and due mark are saved first because the
// page is built from the record that the save reads back.
void CardRun::writeReport() {
    saveFindings([&](CardRecord& stored) {
        stored.status = status();
        stored.reportDue = context->history->nextEvent();
    });
    const CardReport page =
        CardReport::build(*project, record, job, clips.metadata, record.clipTests, clips.stills,
                          clips.comparisons, std::nullopt, context->clock->now());
    // Only drives with a noted failure are named here. One that is merely gone is just missing
    // from the report folders.
    QList<QString> silent;
    for (const Drive& drive : std::as_const(drives))
        if (drive.failure) silent << drive.volume.mountPath;
    report = CardPapers::write(*context, record, page, {reportFolders(), silent}, pipeline.patience);
    for (Drive& drive : drives) {
        // One written file inside its reports folder is enough for a drive to count as served.
        // With files only below A's folder, B gets the failure and the warning. A drive that
        // failed earlier is skipped, so a second report does not warn about it again.
        const auto isThere = [&](const QString& file) { return Paths::liesIn(file, drive.folders.reports); };
        if (drive.failure || std::ranges::any_of(report.files, isThere)) continue;
        drive.failure = u"no report could be written"_s;  // one that hangs is not waited for again and again
        issues << Issue(
            Severity::warning, "report-write",
            text(u"Auf „%1“ ließ sich der Bericht nicht schreiben. Die Platte prüfen."_s,
                 u"The report could not be written on “%1”. Check the drive."_s, drive.volume.name),
            drive.folders.reports);
    }
    // Changes nothing in the record itself; it only brings the warnings just added into the
    // history.
    saveFindings([](CardRecord&) {});
}

// The choice made for this card beats the global setting: false here means no lock even if the
// setting says true. These early returns leave no issue and write no second report.
void CardRun::lockCard() {
    const bool isWanted = options.lockCard.value_or(context->global().lockCards);
    if (!isWanted || currentDistribution() != Distribution::direct || !card.cardVolume) return;
    const auto skipped = [&](Severity severity, const LText& reason) {
        issues << Issue(severity, "lock-skipped", reason);
    };
    const auto noteLock = [&](const std::optional<Date>& lockedAt, const std::optional<Date>& unlockedAt,
                              const std::optional<QString>& savedSectors) {
        save([&](CardRecord& stored) {
            stored.lockedAt = lockedAt;
            stored.unlockedAt = unlockedAt;
            stored.lockBackupPath = savedSectors;
        });
    };
    // A copy, because each save replaces the record. Taking back therefore restores the values of
    // an earlier lock instead of emptying them.
    const CardRecord before = record;
    const auto takeBack = [&] { noteLock(before.lockedAt, before.unlockedAt, before.lockBackupPath); };
    try {
        // Without a copy made by this very run there is nothing to prove the card's present
        // content, even if earlier runs succeeded.
        if (copies.isEmpty() || !job.isCompleteSuccess()) {
            skipped(Severity::warning, {u"Nicht gesperrt: Kopie nicht vollständig geprüft."_s,
                                        u"Not locked: copy not fully verified."_s});
        } else {
            saveFindings([](CardRecord&) {});  // what was acknowledged while the report was written
            // Narrowed for the lock alone and never saved, so the history keeps its older copies
            // and files.
            CardRecord proved = record;
            proved.copies = copies;            // those of earlier runs say nothing of the card as it is now
            proved.files = card.scan.sizes();  // without those that were deleted on it since
            // Noted before the card is written to: whatever happens from then on, it can be unlocked.
            const auto beforeWriting = [&](const QString& savedSectors) {
                noteLock(context->clock->now(), std::nullopt, savedSectors);
                context->history->flush();
            };
            const auto lock = CardLock::lock(proved, *card.cardVolume, reportFolders(), mainChecksum,
                                             context->volumes, context->clock->now(), beforeWriting);
            if (!lock.gptBackup)
                issues << Issue(
                    Severity::info, "lock-no-backup-gpt",
                    text(u"Gesperrt ohne zweite GPT am Kartenende (dort war kein freier Platz)."_s,
                         u"Locked without a backup GPT at the end of the card (no free space there)."_s));
        }
    } catch (const CardLock::LockError& error) {
        // Only a failed verification that could not be restored leaves the card changed. Then the
        // noted lock and its saved sectors must stay, or it could not be unlocked. If the old
        // state was restored, the note is taken back and a warning is enough.
        const bool isChanged = error.kind() == CardLock::LockError::Kind::verifyFailed && !error.isRestored();
        if (!isChanged) takeBack();
        skipped(isChanged ? Severity::error : Severity::warning, error.message());
    } catch (const std::exception& error) {
        // Nobody says that the card is as it was. If the lock was noted already, that stays.
        skipped(Severity::warning, text(u"Nicht gesperrt: %1"_s, u"Not locked: %1"_s, errorText(error)));
    }
    writeReport();  // also a refused lock is in it
}

void CardRun::writeExports() {
    const auto folder = LocalReports::folder(record, project->name, context->history->cards());
    if (copies.isEmpty() || clips.metadata.isEmpty() || !folder) return;
    QList<ExportClip> list;
    const auto laterClips = record.laterClips.value_or(QMap<QString, QString>());
    for (const ClipMetadata& clip : std::as_const(clips.metadata)) {
        // A clip listed among the later ones has its own day. The plan's day number fits only the
        // plan's day, so for another day the project is asked.
        const QString day = laterClips.value(clip.path, plan.day);
        list << ExportClip{.meta = clip,
                           .file = copies.first().rollPath + u'/' + clip.path,
                           .roll = plan.roll,
                           .cameraName = plan.cameraName,
                           .day = day,
                           .dayNumber = day == plan.day ? plan.dayNumber : project->peekDayNumber(day),
                           .model = plan.model};
    }
    // The day number is padded to two digits: day 4 gives DT04_ and day 12 gives DT12_, followed
    // by the card name. It is the plan's day, even if some clips belong to a later one.
    ReportWriter::writeExports(
        list, {*folder}, u"DT%1_%2"_s.arg(plan.dayNumber, 2, 10, QLatin1Char('0')).arg(report.cardName));
}

void CardRun::tidy() {
    for (const Drive& drive : std::as_const(drives)) {
        if (drive.failure || isGone(drive)) continue;
        // The beat tells the waiting side that work goes on. The folders are captured by value, so
        // the work does not depend on the loop's drive. The outcome is not looked at: trouble here
        // marks no drive as failed.
        callWhileAlive(pipeline.patience,
                       [folders = QStringList{drive.folders.roll, drive.folders.reports}](Heartbeat& heart) {
                           AppleDouble::tidy(folders, [&] { heart.beat(); });
                       });
    }
}

// What lies on each drive, for when it is in a cupboard.
void CardRun::writeContentLists() {
    QMap<QUuid, QString> names;
    for (const Project& known : context->projects->projects()) names[known.id] = known.name;
    const QList<CardRecord> cards = context->history->cards();
    // Takes all destinations, also those that failed, since the lists go below the local root and
    // not onto the drives.
    for (const MountedDestination& drive : card.destinations) {
        const QString folder = u"%1/Plattenverzeichnis/%2"_s.arg(ReportWriter::localRoot(),
                                                                 FolderTemplate::sanitize(drive.volume.name));
        QDir().mkpath(folder);
        ContentList::write(folder, drive.volume.name, drive.volume.uuid, cards, names);
    }
}
