/*
 * Takes one prepared card through its whole run: it opens the card's history record, makes the
 * folders, copies and verifies, writes the hash lists, notes the findings, analyses clips, writes
 * reports and ends with a status. goThrough() holds the order of the steps, and run() turns an
 * exception into an ordinary result. `job` is the state the copy engine works on, while `record`
 * is the card's history entry, changed through save(). `drives` and `job.destinations` are filled
 * side by side in makeFolders(), and later steps use one index for both. `copies` stays empty
 * until noteCopies(), and whether it is empty decides between a failed and a finished card.
 */
#include "Automation/CardRun.h"

#include <errno.h>

#include "Automation/BackupCheck.h"
#include "Automation/CopiesOnDisk.h"
#include "Automation/CopyTraces.h"
#include "Cards/MediaTypes.h"
#include "Cards/ShootDay.h"
#include "Engine/CopyEngine.h"
#include "Engine/JobRecorder.h"
#include "Files/AppLog.h"
#include "History/CardDays.h"
#include "History/FileDates.h"
#include "Metadata/ClipMetadataReader.h"
#include "Platform/FailedMounts.h"
#include "Preflight/WriteTest.h"
#include "Reports/LocalReports.h"
#include "Stills/Stills.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"

namespace {

PipelineStage stageOf(JobPhase phase) {
    switch (phase) {
        case JobPhase::verifying:
            return PipelineStage::verifying;
        case JobPhase::secondRead:
        case JobPhase::finalCheck:  // its last step: a card never seems to be copied again
            return PipelineStage::secondRead;
        default:
            return PipelineStage::copying;
    }
}

const LText disconnected{u"die Platte ist nicht mehr angeschlossen"_s, u"the drive is no longer connected"_s};

bool hasCode(const QList<Issue>& issues, IssueCode code) {
    return std::ranges::any_of(issues, [&](const Issue& issue) { return issue.is(code); });
}

QString clipName(const QList<ClipRef>& clips, const QString& path) {
    for (const ClipRef& clip : clips)
        if (clip.mediaPath == path) return clip.name;
    return Paths::name(path);
}

// Parts that are absent or empty are skipped: without a media name, vendor "X" and serial "12"
// give "X 12". The history counts mismatches under this text, so another spelling would start a
// new count. Readers that report nothing share one name and therefore one count.
QString readerName(const std::optional<VolumeInfo>& card) {
    QStringList parts;
    if (card)
        for (const auto& part : {card->deviceVendor, card->mediaName, card->deviceSerial})
            if (part && !part->isEmpty()) parts << *part;
    return parts.isEmpty() ? u"unbekannter Leser"_s : parts.join(u' ');
}

}  // namespace

// Members are initialised in the order in which the class declares them, so `context` has to be
// declared before `project` and `today`, which read from it. `project` may come out empty;
// goThrough() checks that before any step uses it.
CardRun::CardRun(const CardPipeline& pipeline, const PreparedCard& card, const PipelineOptions& options)
    : pipeline(pipeline),
      context(pipeline.context),
      card(card),
      plan(card.plan),
      options(options),
      project(context->projects->project(card.projectID)),
      today(ShootDay::today(*context->clock)),
      issues(card.plan.issues + card.preflight.issues) {}

PipelineResult CardRun::run() {
    try {
        return goThrough();
    } catch (const std::exception& error) {
        AppLog::write(u"card "_s + plan.roll + u" stopped: "_s + errorDescription(error));
        const LText message = text(u"Fehler: %1"_s, u"Error: %1"_s, errorText(error));
        issues << Issue(Severity::error, "engine", message);
        // `copies` is filled after the copy has been verified. An error before that, say in the
        // engine, fails the card. One after it, say while a report is written, leaves good copies
        // behind, so the card ends as done but partial, and the message stays among the issues.
        return copies.isEmpty() ? end(PipelineStage::failed, CardStatus::failed, message)
                                : end(PipelineStage::done, CardStatus::partial);
    }
}

PipelineResult CardRun::goThrough() {
    if (options.mountedWritable)
        issues << Issue(
            Severity::info, "mounted-writable",
            text(
                u"Karte war beschreibbar eingehängt (schreibgeschützt ging nicht). Vasterline hat nicht auf die Karte geschrieben."_s,
                u"Card was mounted writable (read-only failed). Vasterline did not write to the card."_s));
    // Comes before every way out of this function, because end() saves status and issues into the
    // record that is opened here.
    openRecord();
    if (!project)
        return end(PipelineStage::failed, CardStatus::failed, text(u"Kein Projekt"_s, u"No project"_s));
    if (card.blocking()) {
        // blocking() has to imply an error among the preflight issues, as the iterator is
        // dereferenced without a check. The first error becomes the message.
        const auto reason = std::ranges::find(card.preflight.issues, Severity::error, &Issue::severity);
        return end(PipelineStage::failed, CardStatus::failed, reason->message);
    }

    tell(PipelineStage::preflight);
    makeFolders();
    // No message is needed here: makeFolders() leaves an issue for each destination that it could
    // not use.
    if (drives.isEmpty()) return end(PipelineStage::failed, CardStatus::failed);

    tell(PipelineStage::copying);
    copy();
    // A cancelled run leaves before noteCopies(), so `copies` is still empty and the record keeps
    // its startedFiles, which tell what this run had set out to copy.
    if (pipeline.cancel->isCancelled()) return end(PipelineStage::cancelled, CardStatus::partial);

    tell(PipelineStage::mhl);
    // The next three steps depend on each other. The lists have to be written before the drives
    // are judged, so that a failed write of a list counts too. noteCopies() then skips the drives
    // marked as offline and stores the list's file with each copy.
    writeHashLists();
    leaveFailedDrives();
    noteCopies();
    noteDrives();
    if (hasCode(job.issues, "second-read-mismatch")) noteReader();
    if (options.analyseClips && !copies.isEmpty()) analyse();

    tell(PipelineStage::reports);
    writeReport();
    lockCard();
    writeExports();
    tidy();
    writeContentLists();
    return end(copies.isEmpty() ? PipelineStage::failed : PipelineStage::done, status());
}

PipelineResult CardRun::end(PipelineStage stage, CardStatus status, const std::optional<LText>& message) {
    // The record is saved before the event goes out, so a listener that looks into the history
    // finds the final status. wasStopped is cleared for every other ending, which also removes the
    // mark of an earlier cancelled run.
    saveFindings([&](CardRecord& stored) {
        stored.status = status;
        stored.wasStopped = stage == PipelineStage::cancelled ? std::optional(true) : std::nullopt;
    });
    tell(stage, std::nullopt, message);
    return {.record = record, .job = job, .reportFiles = report.files, .issues = issues + keptIssues};
}

void CardRun::tell(PipelineStage stage, const std::optional<CopyProgress>& progress,
                   const std::optional<LText>& message) const {
    if (pipeline.onEvent) pipeline.onEvent({stage, progress, message});
}

// --- the card's record -------------------------------------------------------------------------------------

void CardRun::openRecord() {
    record = plan.previous.value_or(
        CardRecord{.id = plan.recordID,
                   .projectID = card.projectID,
                   .cardVolumeUUID = plan.cardVolumeUUID,
                   .cardName = plan.cardName,
                   .kind = plan.card.kind,
                   .family = plan.card.family,
                   .model = plan.model.isEmpty() ? std::nullopt : std::optional(plan.model),
                   .serial = plan.card.serial,
                   .day = plan.day,
                   .dayNumber = plan.dayNumber});
    job = JobState(card.cardRoot, card.cardVolume ? card.cardVolume->uuid : std::nullopt, card.scan,
                   context->global().algorithms(), context->global().copyMode, {});
    // Taken from the history and before the save below, which gives the record a new begunAs.
    // Compared with that one, copies proved since the last start could no longer be told from
    // older ones.
    const CardRecord before = context->history->record(record.id).value_or(record);
    earlierJobs = CopyTraces::jobs(before, *context->jobs);
    provedSince = before.copies;
    // Keeps the copies that were proved after the previous run began. With begunAs 12, copies with
    // provedAs 9 or 12 go and one with 15 stays. save() hands the rest to CopyTraces::refuted()
    // each time.
    provedSince.removeIf([&](const VerifiedCopy& copy) { return copy.provedAs <= before.begunAs; });
    save([&](CardRecord& stored) {
        stored.cameraName = plan.cameraName;
        stored.roll = plan.roll;
        stored.letter = plan.letter;
        stored.dayNumber = plan.dayNumber;
        stored.fingerprint = plan.fingerprint;
        stored.rollFolder = plan.rollComponents;
        stored.status = CardStatus::copying;
        // What is copied is only known at the end. Until then, the earlier copies vouch for no new clip.
        stored.startedFiles = card.scan.sizes();
        stored.startedDates = FileDates::pack(FileDates::of(card.scan));
        stored.begunAs = context->history->nextEvent();
        noteDay(stored);
    });
    // Nothing has been read from the card yet, so only verdicts on files that are no longer on it
    // drop out. The others are in keptIssues from here on, so that even a run that ends early
    // saves them.
    keepVerdicts(record);
}

// A card that goes on for days belongs to each of them.
void CardRun::noteDay(CardRecord& stored) const {
    // An empty laterClips is not the same as none: once it exists, noteNewClips() enters clips in
    // it, and without it that method does nothing.
    if (CardDays(today).contain(stored)) return;
    // Where an earlier release has gone on with the card, nobody knows any more what came when.
    if (!stored.furtherDays) stored.laterClips.emplace();
    stored.furtherDays = stored.furtherDays.value_or(QList<QString>()) << today;
}

void CardRun::save(const std::function<void(CardRecord&)>& change) {
    // Starts from the stored record, not from the copy held here, so that what others changed
    // during a long copy is not overwritten. A card that is not stored yet starts from `record`.
    // Afterwards the record is read back, since the history may have kept the user's edits over
    // the values passed in.
    CardRecord next = context->history->record(record.id).value_or(record);
    const auto refuted = CopyTraces::refuted(earlierJobs, job, provedSince);
    change(next);
    context->history->upsertKeepingUserEdits(next, refuted);
    record = context->history->record(next.id).value_or(next);
}

void CardRun::saveFindings(const std::function<void(CardRecord&)>& change) {
    save([&](CardRecord& stored) {
        // The change has to run before the issues are put together: the one in noteCopies() calls
        // keepVerdicts(), which renews keptIssues. The stored list is replaced as a whole, so
        // saving several times in one run does not pile up duplicates.
        change(stored);
        stored.issues = issues + keptIssues;
    });
}

CardStatus CardRun::status() const {
    if (copies.isEmpty()) return CardStatus::failed;
    return job.isCompleteSuccess() ? CardStatus::verified : CardStatus::partial;
}

// --- copying -----------------------------------------------------------------------------------------------

void CardRun::makeFolders() {
    const PreflightOptions separate{.treatDiskImagesAsSeparateDevices =
                                        context->treatDiskImagesAsSeparateDevices()};
    for (const MountedDestination& destination : card.destinations) {
        const VolumeInfo& volume = destination.volume;
        try {
            // If this throws, neither list below gets an entry, which keeps drives[i] and
            // job.destinations[i] the same drive. The roll folder is also the destination's root
            // path, and the hash lists are looked up by either of them.
            const auto folders = JobFolders::create(plan, volume, pipeline.patience);
            drives << Drive{volume, folders};
            job.destinations << DestinationState::on(volume, folders.roll,
                                                     Preflight::physicalKey(volume, separate));
        } catch (const std::exception& error) {
            // It dropped out while the card waited for its turn.
            const auto* const failure = dynamic_cast<const TMError*>(&error);
            // ENODEV is reported as a drive that dropped out, anything else as a folder that could
            // not be made. Either way the run goes on with the remaining destinations.
            if (failure && failure->errorNumber() == ENODEV) {
                issues << JobRecorder::droppedOut(volume.name, disconnected);
                continue;
            }
            issues << Issue(Severity::error, "dest-folder",
                            text(u"Ordner auf „%1“ nicht anlegbar: %2"_s,
                                 u"cannot create folders on “%1”: %2"_s, volume.name, errorText(error)));
        }
    }
}

void CardRun::copy() {
    // The engine gets all this with the job, and `begun` is a copy of it, so it has to be complete
    // before the job is saved for the first time. findUnproved() comes last because it adds to
    // olderVersions.
    job.ownBadCopies = CopyTraces::ownBadCopies(earlierJobs, job.destinations);
    job.doubtful = CopyTraces::doubtful(earlierJobs);
    job.olderVersions = CopyTraces::olderVersions(record, earlierJobs, job);
    findUnproved();
    // After a crash, its phase tells that the copy had begun.
    JobState begun = job;
    begun.phase = JobPhase::copying;
    context->jobs->save(begun, true);
    // The job is saved before the record names it, so that the ID in the record leads to a stored
    // job.
    save([&](CardRecord& stored) { stored.jobIDs << job.id; });

    CopyOptions how;
    how.secondSourceRead = true;
    CopyEngine engine(how, pipeline.cancel);
    engine.clock = context->clock;
    engine.patience = pipeline.patience;
    engine.provedBefore = CopyTraces::provedBefore(record, earlierJobs, job);
    engine.onStateChange = [&](const JobState& state) { context->jobs->save(state, false); };
    engine.onProgress = [&](const CopyProgress& progress) { tell(stageOf(progress.phase), progress); };
    engine.run(job);
    context->jobs->save(job, true);
    // The job's issues are taken over once, here. Whoever adds one to the job later has to add it
    // to `issues` as well, as leaveFailedDrives() does.
    issues << job.issues;
}

// The program may have ended right after it wrote the card's index, which the camera has written again since.
void CardRun::findUnproved() {
    using Found = QList<std::pair<QString, QString>>;  // checksums by relative path
    for (const DestinationState& destination : std::as_const(job.destinations)) {
        const QList<ScannedFile> files = CopyTraces::unproved(earlierJobs, destination, job);
        // Works on copies of the file list, the root and the algorithm and touches no member of
        // the run. If the drive gives no answer, the result is empty and counts as nothing found.
        const auto look = [files, root = destination.rootPath, primary = job.primary()](Heartbeat& heart) {
            Found found;
            for (const ScannedFile& file : files) {
                heart.beat();
                const QString path = root + u'/' + file.relativePath;
                const auto status = RawIO::stat(path);
                // A file is taken for an earlier copy if it is a regular file of the same size and
                // its date is near enough. The drive's date is cut to whole seconds: 100.7 on the
                // card against 100 on the drive is 0.7 apart, which is then measured against
                // copyDateTolerance.
                const bool isOurs =
                    status && S_ISREG(status->st_mode) && quint64(status->st_size) == file.size &&
                    std::abs(double(status->st_mtim.tv_sec) - secondsSince1970(file.modificationDate)) <=
                        copyDateTolerance;
                if (!isOurs) continue;
                // The heartbeat goes on while a file is being hashed, so that a single long file
                // is not mistaken for a drive that hangs.
                const auto hashes =
                    RawIO::hashFile(path, {primary}, 8 << 20, nullptr, [&heart](quint64) { heart.beat(); });
                found << std::pair(file.relativePath, hashes.value(primary));
            }
            return found;
        };
        try {
            const Found found = callWhileAlive(pipeline.patience, look).value_or(Found());
            for (const auto& [path, hash] : found) {
                // The checksum is appended to what is known for this path already, so versions
                // found in the earlier jobs stay.
                if (!job.olderVersions) job.olderVersions.emplace();
                (*job.olderVersions)[path] << QMap<QString, QString>{{rawValue(job.primary()), hash}};
            }
        } catch (const TMError& error) {
            // Only the knowledge about older files is lost here, so this goes to the log and the
            // copy carries on without an issue.
            AppLog::write(
                u"older files on “%1” not read: %2"_s.arg(destination.volumeName, error.description()));
        }
    }
}

// One that hangs is there.
bool CardRun::isGone(const Drive& drive) const {
    try {
        callWithin(pipeline.patience,
                   [folder = drive.folders.roll, id = drive.id()] { VolumeFolder::require(folder, id); });
        return false;
    } catch (const std::exception&) {
        return true;
    }
}

void CardRun::writeHashLists() {
    // A drive that dropped out takes part again only if it can be written to.
    JobState listed = job;
    listed.destinations.clear();
    for (qsizetype i = 0; i < drives.size(); ++i) {
        const DestinationState& destination = job.destinations[i];
        // An empty result means that the drive can be written to, and it gets its list. It stays
        // marked as offline all the same, so noteCopies() does not count it as a copy.
        if (destination.offline)
            drives[i].failure = writeTest(drives[i].folders.reports, drives[i].id(), pipeline.patience);
        if (drives[i].failure)
            hashLists[destination.rootPath].error = LText{*drives[i].failure, *drives[i].failure};
        else
            listed.destinations << destination;
    }
    const auto written = MHLJob::write(listed, context->creator, *context->clock, pipeline.patience);
    // Drives with a failure were left out of `listed`, so the errors entered for them above are
    // not replaced by this.
    hashLists.insert(written.destinations);
    issues << written.issues;

    for (Drive& drive : drives) {
        // Holds the reason whether the write test failed or the list itself could not be written,
        // so a drive gets one issue for either. If the drive turns out to be gone, that replaces
        // the reason, as it explains the error better.
        auto reason = hashLists[drive.folders.roll].error;
        if (!reason) continue;
        if (isGone(drive)) {
            reason = disconnected;
            drive.failure = disconnected.current();
        }
        issues << Issue(Severity::error, "mhl-write",
                        text(u"Prüfliste (MHL) nicht geschrieben: %1"_s,
                             u"Checksum list (MHL) not written: %1"_s, *reason),
                        drive.folders.roll);
    }
}

// --- what the copy has shown -------------------------------------------------------------------------------

// Everything that a copy needs on its drive has been flushed by now, or somebody was told that it was not.
void CardRun::leaveFailedDrives() {
    for (qsizetype i = 0; i < drives.size(); ++i) {
        DestinationState& destination = job.destinations[i];
        const auto mount = Mounts::holding(destination.rootPath);
        // A drive that is offline already has its issue. What is left are drives that looked fine
        // to the engine but whose mount is on the list of failed ones.
        if (destination.offline || !mount || !FailedMounts::contains(*mount)) continue;
        destination.offline = true;
        destination.offlineReason = drives[i].failure = JobRecorder::couldNotWrite.current();
        const Issue issue = JobRecorder::droppedOut(destination.volumeName, JobRecorder::couldNotWrite);
        job.issues << issue;
        issues << issue;
        // One such drive makes the whole job a failed one, and it is saved again because the
        // engine has already stored its own result. noteCopies() still judges the other
        // destinations one by one.
        job.phase = JobPhase::failed;
        context->jobs->save(job, true);
    }
}

void CardRun::noteCopies() {
    // Has to come before the record is saved below: it compares the card with the checksums of the
    // earlier run, and once those are replaced by the new ones, a changed clip would pass as the
    // same.
    keepFacts();
    for (const DestinationState& destination : std::as_const(job.destinations)) {
        if (destination.offline || !job.isVerifiedOn(destination)) continue;
        copies << CopyTraces::verifiedCopy(destination, hashLists[destination.rootPath].file,
                                           context->clock->now());
    }
    if (const QStringList needed = CopiesOnDisk::neededOn(*context->history, plan.cardVolumeUUID);
        !needed.isEmpty())
        issues << Issue(
            Severity::warning, "holds-copies",
            text("Auf „%1“ liegen auch Sicherungen. Nach dem Formatieren fehlt diesen Karten eine Kopie: %2.",
                 "“%1” also holds backups. Once it is formatted, these cards lack a copy: %2.", plan.cardName,
                 needed.join(u", "_s)),
            std::nullopt, true);
    saveFindings([&](CardRecord& stored) {
        // The fields are overwritten one after the other, while the checksums, the new clips, the
        // deleted clips and the verdicts are all worked out against the earlier state.
        // keepDeleted() has to follow the new files, checksums and dates, because it adds to them.
        const CardRecord earlier = stored;
        stored.copies = copies;
        stored.secondReadDone = job.secondReadDone && !hasCode(job.issues, "second-read-mismatch");
        stored.startedFiles.reset();
        stored.startedDates.reset();
        stored.files = card.scan.sizes();
        stored.fileHashes.clear();
        // Say a file of 500 bytes was not read this time. If the record had it with 500 bytes too,
        // its old checksum stays; if it had 400, the file gets none.
        for (const ScannedFile& file : std::as_const(job.files)) {
            const QString& path = file.relativePath;
            const auto read = job.sourceHash(path);
            // Of a file that the card did not give this time, what its earlier copies were proved by holds.
            const QString hash = read                                     ? *read
                                 : earlier.files.value(path) == file.size ? earlier.fileHashes.value(path)
                                                                          : QString();
            if (!hash.isEmpty()) stored.fileHashes.insert(path, hash);
        }
        stored.fileDates = FileDates::pack(FileDates::of(card.scan));
        noteNewClips(earlier, stored);
        keepDeleted(earlier, stored);
        stored.totalBytes = job.totalBytes();
        stored.clipCount = plan.card.clips.size();
        keepVerdicts(earlier);
        noteVerdicts(stored);
        // It is still "copying": nobody shall format a card while its clips are being tested.
    });
    // An earlier one may have gone, and nobody looks at the drives while cards are copied.
    if (record.copies.size() == copies.size()) return;
    // This may change the stored record, so it is read again afterwards. Without that, later steps
    // would work with the old list of copies.
    BackupCheck::checkAndNote(record, context->volumes->mountedVolumes(), *context->history);
    record = context->history->record(record.id).value_or(record);
}

// Those that no copy had before.
void CardRun::noteNewClips(const CardRecord& earlier, CardRecord& stored) const {
    if (!stored.laterClips || copies.isEmpty()) return;
    QList<QMap<QString, quint64>> known;
    if (!earlier.copies.isEmpty()) known << earlier.files;
    for (const EarlierCopy& copy : earlier.earlierCopies.value_or(QList<EarlierCopy>())) known << copy.files;
    for (const ClipRef& clip : plan.card.clips) {
        // Path and size are looked up together. A clip that had 500 bytes in every earlier list
        // and has 700 now counts as new and gets today's date, although its name is known.
        const QMap<QString, quint64> file{{clip.mediaPath, stored.files.value(clip.mediaPath)}};
        if (std::ranges::none_of(known, [&](const auto& files) { return includes(files, file); }))
            stored.laterClips->insert(clip.mediaPath, today);
    }
}

// Those on the card that are what they were then, as far as it is known.
QSet<QString> CardRun::sameFiles(const CardRecord& earlier) const {
    QSet<QString> same;
    for (const ScannedFile& file : card.scan.files) {
        const QString before = earlier.fileHashes.value(file.relativePath);
        const auto now = job.sourceHash(file.relativePath);
        // A file drops out only if both checksums are known and differ: "a" before and "b" now. If
        // either is missing it counts as the same, which is why openRecord() can use this before
        // anything is read. Files that are no longer on the card are not in the result.
        if (before.isEmpty() || !now || before == *now) same << file.relativePath;
    }
    return same;
}

// Clips that were deleted in the camera since go on being looked for and copied further, as long as they lie
// beside the others in every folder.
void CardRun::keepDeleted(const CardRecord& earlier, CardRecord& stored) const {
    const auto holdsThem = [&](const VerifiedCopy& copy) {
        return std::ranges::any_of(earlier.copies, [&](const VerifiedCopy& before) {
            return before.place().isSameAs(copy.place()) && before.state() == CopyState::proved;
        });
    };
    // all_of is true for an empty list, hence the check for copies first. If the card was proved
    // on drives A and B and is now on both again, its deleted clips stay in the record. If it is
    // now on A and C, they go, because C does not hold them.
    if (copies.isEmpty() || !std::ranges::all_of(copies, holdsThem)) return;
    auto dates = FileDates::of(card.scan);
    const auto earlierDates = FileDates::of(earlier.files, earlier.fileDates);
    for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file) {
        // Files still on the card keep the values just noted, and of the missing ones only footage
        // is carried over.
        if (stored.files.contains(file.key()) || !MediaTypes::isFootage(file.key())) continue;
        stored.files.insert(file.key(), *file);
        dates.insert(file.key(), earlierDates.value(file.key()));
        if (const QString hash = earlier.fileHashes.value(file.key()); !hash.isEmpty())
            stored.fileHashes.insert(file.key(), hash);
    }
    stored.fileDates = FileDates::pack(dates);
}

// What an earlier run found out about a clip holds for as long as the clip is the same and nobody looks at it
// again: a card does not get safe by leaving the tests out.
void CardRun::keepVerdicts(const CardRecord& earlier) {
    // Called twice in a run: at the start, and again after the copy, when the checksums of the
    // card are known and verdicts on clips with new content drop out. keptIssues is built anew
    // from the verdicts that remain, not from the stored issues.
    const QSet<QString> same = sameFiles(earlier);
    clips.tests = earlier.clipTests;
    clips.tests.removeIf([&](const ClipTestResult& test) { return !same.contains(test.path); });
    clips.comparisons = earlier.stillComparisons.value_or(QList<StillComparison>());
    clips.comparisons.removeIf(
        [&](const StillComparison& comparison) { return !same.contains(comparison.clip); });
    keptIssues = issuesOf(clips);
}

// Every clip is in the card's report and in the lists, also one that nobody looks at this time.
void CardRun::keepFacts() {
    QMap<QString, ClipMetadata> known;
    const QSet<QString> same = sameFiles(record);
    if (const auto before = LocalReports::cardReport(record))
        for (const CardReport::Clip& clip : before->clips)
            if (same.contains(clip.meta.path)) known[clip.meta.path] = clip.meta;
    QStringList paths;
    for (const ClipRef& clip : plan.card.clips) {
        paths << clip.mediaPath;
        // Facts from the last report are used if the clip is unchanged, otherwise what the card's
        // listing gives. The camera name follows the current plan, while the model is only filled
        // in where none is known. Every clip of the plan gets an entry, and analyse() relies on
        // that.
        ClipMetadata facts = known.value(clip.mediaPath, ClipMetadataReader::listed(clip));
        facts.cameraName = plan.cameraName;
        if (!facts.model && !plan.model.isEmpty()) facts.model = plan.model;
        clips.metadata << facts;
    }
    clips.stills = Stills::saved(Stills::cardFolder(record, project->name, context->history->cards()), paths);
    // A saved picture is kept only if its clip was in the last report and is unchanged, since a
    // file of the same name could show an older clip.
    clips.stills.removeIf([&](const auto& still) { return !known.contains(still.key()); });
}

QList<Issue> CardRun::issuesOf(const ClipStage::Result& verdicts) const {
    QList<Issue> found;
    for (const ClipTestResult& test : verdicts.tests)
        if (test.status == ClipTestStatus::defective)
            found << ClipStage::defect(clipName(plan.card.clips, test.path), test);
    for (const StillComparison& comparison : verdicts.comparisons)
        if (Stills::showsDifference(comparison))
            found << ClipStage::mismatch(clipName(plan.card.clips, comparison.clip), comparison.clip);
    return found;
}

void CardRun::noteDrives() {
    for (const DestinationState& drive : std::as_const(job.destinations)) {
        // A full drive is not a faulty one, and without a UUID the drive can't be found in the
        // project.
        if ((drive.ioErrors == 0 && !drive.offline) || drive.ranFull() || !drive.volumeUUID) continue;
        context->projects->mutate(card.projectID, [&](Project& stored) {
            const auto known =
                std::ranges::find(stored.destinations, *drive.volumeUUID, &ProjectDestination::volumeUUID);
            if (known == stored.destinations.end()) return;
            known->untrusted = true;
            // A drive that dropped out without a counted error still adds 1, and one with three
            // errors adds 3.
            known->ioErrorCount += std::max<qint64>(1, drive.ioErrors);
        });
    }
}

void CardRun::noteReader() {
    const QString reader = readerName(card.cardVolume);
    // The first mismatch of a reader gives a warning, and from a count of 2 on it is an error that
    // asks for another reader.
    const qint64 count = context->history->recordReaderMismatch(reader);
    issues
        << (count >= 2
                ? Issue(
                      Severity::error, "reader-swap",
                      text(
                          u"Leser tauschen: %1 hat schon %2 Mal beim zweiten Lesen andere Daten geliefert."_s,
                          u"Swap the reader: %1 returned different data on the second read %2 times."_s,
                          reader, count),
                      std::nullopt, true)
                : Issue(
                      Severity::warning, "reader-suspect",
                      text(u"Die Karte lieferte beim zweiten Lesen andere Daten. Leser %1 ist verdächtig."_s,
                           u"The card returned different data on the second read. Reader %1 is suspect."_s,
                           reader),
                      std::nullopt, true));
    saveFindings([&](CardRecord& stored) { stored.suspectReader = reader; });
}

void CardRun::analyse() {
    const QString stills = Stills::cardFolder(record, project->name, context->history->cards());
    ClipStage stage(card, copies, options, stills, project->settings.language, pipeline.cancel);
    stage.patience = pipeline.patience;
    // It also says how many drives hold the card: nobody shall read that it is backed up when one is missing.
    stage.onProgress = [&](CopyProgress progress) {
        progress.perDestination = QList<double>(copies.size(), 1);
        tell(PipelineStage::analysing, progress);
    };
    const ClipStage::Result found = stage.run();
    issues << found.issues;

    // What was not looked at this time stays as it was.
    QSet<QString> tested;
    for (const ClipTestResult& test : std::as_const(found.tests)) tested << test.path;
    // A new test replaces the old one of the same clip. A new picture comparison replaces the old
    // one at its position, unless the old one showed a difference on another clip: if clip A
    // differed and clip B is compared now, the finding about A stays. If A had shown no
    // difference, it goes.
    clips.tests.removeIf([&](const ClipTestResult& before) { return tested.contains(before.path); });
    clips.comparisons.removeIf([&](const StillComparison& before) {
        return std::ranges::any_of(found.comparisons, [&](const StillComparison& now) {
            // With new clips on the card, its last picture is another one.
            return now.position == before.position &&
                   (now.clip == before.clip || !Stills::showsDifference(before));
        });
    });
    // Has to be computed before the new verdicts are added. Their issues came with found.issues
    // already and would otherwise be stored twice.
    keptIssues = issuesOf(clips);
    clips.tests = found.tests + clips.tests;
    clips.comparisons = found.comparisons + clips.comparisons;
    for (const ClipMetadata& clip : std::as_const(found.metadata)) {
        *std::ranges::find(clips.metadata, clip.path, &ClipMetadata::path) = clip;
        // The old pictures of a clip go even if this run made no new ones for it, so that its new
        // facts do not stand beside outdated pictures.
        clips.stills.remove(clip.path);
    }
    clips.stills.insert(found.stills);
    saveFindings([&](CardRecord& stored) { noteVerdicts(stored); });
}

void CardRun::noteVerdicts(CardRecord& stored) const {
    stored.clipTests = clips.tests;
    // No comparisons are stored as an absent value, which keepVerdicts() reads back as an empty
    // list.
    stored.stillComparisons = clips.comparisons.isEmpty() ? std::nullopt : std::optional(clips.comparisons);
}
