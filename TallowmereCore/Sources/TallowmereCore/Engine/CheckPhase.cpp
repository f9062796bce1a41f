/*
 * Proves the copies of a job after they were written. First the drives are read back while the
 * card may be read a second time, and the checksums are compared with those of the source; at the
 * end the files and sizes on card and drives are looked at once more. Results are kept in the job
 * and problems go to the recorder, while the conductor waits for the work on the devices. A card
 * that stopped answering is remembered in cardGaveUp, which the final check relies on, so it
 * belongs after the reads.
 */
#include "Engine/CheckPhase.h"

#include "Cards/MediaTypes.h"
#include "Files/SetAside.h"
#include "Scan/FileScanner.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"

namespace {

// Where earlier copies are kept that may be the true ones, and of which files they are.
QMap<QString, QString> doubtfulCopies(const JobState& job) {
    // Keyed by place, because the final check finds a place on a drive and then needs the file it
    // belongs to.
    QMap<QString, QString> copies;
    const auto doubtful = job.doubtful.value_or(QMap<QString, QList<QString>>());
    for (auto file = doubtful.begin(); file != doubtful.end(); ++file)
        for (const QString& checksum : *file) copies[SetAside::placeOf(file.key(), checksum)] = file.key();
    return copies;
}

// The same of clips that were unfinished, and of which the card has another version now.
QMap<QString, QString> unfinishedClips(const JobState& job) {
    QMap<QString, QString> clips;
    const auto versions = job.olderVersions.value_or(QMap<QString, QList<QMap<QString, QString>>>());
    for (auto file = versions.begin(); file != versions.end(); ++file) {
        // Cameras rewrite their other files as they like, so older versions of those are not worth
        // a notice.
        if (!MediaTypes::isFootage(file.key())) continue;
        for (const QMap<QString, QString>& checksums : *file)
            for (const QString& checksum : checksums)
                clips[SetAside::placeOf(file.key(), checksum)] = file.key();
    }
    return clips;
}

}  // namespace

CheckPhase::CheckPhase(Conductor& conductor, JobRecorder& recorder, JobState& job,
                       std::function<void()> onStateChange, const Clock& clock)
    : conductor(conductor),
      recorder(recorder),
      job(job),
      onStateChange(std::move(onStateChange)),
      clock(clock),
      context(conductor.context) {}

void CheckPhase::verifyAndSecondRead() {
    // A card that hung while it was copied is not waited for again.
    if (context->card->device->isGivenUp()) cardHung();
    const bool readsCard = context->options.secondSourceRead && !cardGaveUp;
    // Started before the read-back, so that the card and the drives are read side by side.
    const ReadPassPtr card = readsCard ? startSecondRead() : nullptr;

    if (context->options.verify) {
        // Only silence after the read-back counts against the card: until then nobody waits for it.
        const Conductor::CardUnwatched unwatched(conductor);
        job.phase = JobPhase::verifying;
        job.verifyStarted = clock.now();
        const std::vector<ReadBack> readBacks = startReadBack();
        awaitReadBack(readBacks, card);
        // Reached only when every pass has ended without cancellation; awaitReadBack throws
        // otherwise.
        for (const ReadBack& readBack : readBacks) applyReadBack(readBack);
        job.verifyEnded = clock.now();
        onStateChange();
    }
    if (readsCard) {
        // The guard above has ended with its block, so from here on the card's silence counts.
        awaitSecondRead(card);
        job.phase = JobPhase::secondRead;
        if (context->card->device->isGivenUp())
            cardHung();
        else
            applySecondRead(*card);
    }
    // Comes after both reads, since each of them may add names to perhapsFromMemory.
    warnOfDoubt();
    if (readsCard) onStateChange();
}

// Of a drive or card that a program serves: its cache may not be emptied by an ordinary user, and where the
// program hides a failed read, nothing proves the bytes. One notice for each is enough.
void CheckPhase::warnOfDoubt() {
    const auto warn = [&](QList<QString> names, const QString& de, const QString& en) {
        // A name is dropped when an earlier notice has it in the English quotation marks. The
        // English texts below must therefore keep “%1” in just these marks, or the same drive is
        // reported again.
        names.removeIf([&](const QString& name) {
            return std::any_of(job.issues.begin(), job.issues.end(), [&](const Issue& issue) {
                return issue.is("read-from-memory") && issue.message.en.contains(u'“' + name + u'”');
            });
        });
        if (names.isEmpty()) return;
        // The separators close one quotation and open the next: the names A and B turn “%1” into
        // “A”, “B”.
        const LText all{names.join(u"“, „"_s), names.join(u"”, “"_s)};
        recorder.raise(Severity::warning, "read-from-memory", text(de, en, all), std::nullopt, true);
    };
    QList<QString> hiding;
    const auto hides = [](const CopyPlacePtr& place) {
        return place->folder && place->mount && Mounts::hidesReadErrors(*place->mount);
    };
    for (qsizetype i = 0; i < job.destinations.size(); ++i)
        if (hides(context->drives[size_t(i)])) hiding << job.destinations[i].volumeName;
    if (hides(context->card)) hiding << cardName();
    // Goes first: a drive named here is left out of the weaker notice that follows.
    warn(
        hiding,
        u"Auf „%1“ bleibt ein Lesefehler vielleicht unbemerkt: Das Programm, das hier exFAT liest, verschweigt ihn. Der Treiber des Systems meldet ihn."_s,
        u"A read error on “%1” may go unnoticed: the program that reads exFAT here hides it. The system's own driver reports it."_s);
    warn(
        perhapsFromMemory,
        u"Was zur Prüfung noch einmal von „%1“ gelesen wurde, kam vielleicht aus dem Arbeitsspeicher. Mit dem Treiber des Systems kommt es vom Datenträger."_s,
        u"What was read again from “%1” to check it may have come from memory. With the system's own driver it comes from the drive."_s);
}

// A folder that lies on no drive root is called by its own name.
QString CheckPhase::cardName() const {
    return Paths::name(Mounts::driveRoot(job.sourceRoot).value_or(job.sourceRoot));
}

// --- the copies --------------------------------------------------------------------------------------------

std::vector<CheckPhase::ReadBack> CheckPhase::startReadBack() {
    std::vector<ReadBack> readBacks;
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        const CopyPlacePtr& drive = context->drives[size_t(i)];
        // Copies on a drive that has gone stay what they are: written, and still to be checked.
        if (!drive->folder || drive->isGone || drive->hasFailed() || drive->device->isGivenUp()) continue;
        std::vector<ReadPass::File> files;
        for (const ScannedFile& file : job.files) {
            // A copy that failed an earlier check is read again and may still turn out right.
            const DestFileStatus status = job.destinations[i].status(file.relativePath);
            if (status != DestFileStatus::copied && status != DestFileStatus::skippedIdentical &&
                status != DestFileStatus::verifyFailed)
                continue;
            // The primary algorithm must stay first, because judge keeps the first checksum as the
            // verified one. The others are worth computing only where the source has a checksum to
            // compare with.
            QList<HashAlgorithm> algorithms{job.primary()};
            for (const HashAlgorithm algorithm : job.algorithms)
                if (!algorithms.contains(algorithm) && job.sourceHash(file.relativePath, algorithm))
                    algorithms << algorithm;
            files.push_back({file.relativePath, file.size, algorithms});
        }
        // The index goes along because drives may be left out: if the second of three has gone,
        // the list holds the destinations 0 and 2.
        readBacks.push_back({i, std::make_shared<ReadPass>(context, drive, std::move(files))});
        readBacks.back().pass->start();
    }
    return readBacks;
}

void CheckPhase::awaitReadBack(const std::vector<ReadBack>& readBacks, const ReadPassPtr& card) {
    quint64 total = 0;
    qint64 files = 0;
    for (const ReadBack& readBack : readBacks) {
        total += readBack.pass->bytesTotal();
        files += qint64(readBack.pass->list().size());
    }
    const Conductor::Phase phase(conductor, JobPhase::verifying, total, files, [&](CopyProgress& progress) {
        progress.bytesDone = 0;
        // Drives without a pass, or with nothing to read, stay at 1.0 and so show as done.
        progress.perDestination = QList<double>(job.destinations.size(), 1.0);
        for (const auto& [destination, pass] : readBacks) {
            progress.bytesDone += pass->bytesDone();
            if (pass->bytesTotal() > 0)
                progress.perDestination[destination] = double(pass->bytesDone()) / double(pass->bytesTotal());
            if (!pass->isFinished()) progress.currentFile = pass->currentFile();
        }
        if (!card) return;
        // The second read runs at the same time and is counted apart from the drives' bytes.
        progress.cardBytesDone = card->bytesDone();
        progress.cardBytesTotal = card->bytesTotal();
    });
    conductor.await([&] {
        qint64 done = 0;
        bool finished = true;
        for (const ReadBack& readBack : readBacks) {
            done += readBack.pass->filesDone();
            finished = finished && readBack.pass->isFinished();
        }
        // The condition is asked again and again while waiting; a report goes out from here only
        // when the number of finished files has changed.
        if (done != conductor.progress.filesDone) {
            conductor.progress.filesDone = done;
            conductor.report(true);
        }
        // True at once when no drive can be read.
        return finished;
    });
    // The wait may have ended early, and half a read-back must not be judged.
    if (context->isCancelled()) throw TMError::cancelled();
}

void CheckPhase::applyReadBack(const ReadBack& readBack) {
    const std::vector<ReadPass::File>& files = readBack.pass->list();
    const std::vector<ReadPass::Outcome> outcomes = readBack.pass->outcomes();
    if (readBack.pass->mayBeFromMemory())
        perhapsFromMemory << job.destinations[readBack.destination].volumeName;
    // Files that were read get their verdict before the first failure is registered.
    for (size_t i = 0; i < files.size(); ++i)
        if (outcomes[i].read) judge(readBack.destination, files[i], *outcomes[i].read);
    for (size_t i = 0; i < files.size(); ++i) {
        if (outcomes[i].read) continue;
        // A file with neither a result nor an error is put down to the silence of the device.
        const TMError error = outcomes[i].error.value_or(context->silenceError());
        const QString& path = files[i].relativePath;
        DestFileState& copy = job.destinations[readBack.destination].files[path];
        // The new state is built completely before it replaces the old one, so ownBadCopy and
        // ownWrite still come from the earlier state.
        copy = {DestFileStatus::verifyFailed, copy.ownBadCopy(), error.description(), copy.ownWrite};
        recorder.registerDestError(readBack.destination, error, path);
    }
}

void CheckPhase::judge(qsizetype destination, const ReadPass::File& file, const ReadFileResult& read) {
    // A copy is right only if its size and every requested checksum agree. A missing checksum of
    // the source equals nothing, so such a copy is not verified.
    bool isRight = read.size == file.size;
    for (const HashAlgorithm algorithm : file.algorithms)
        isRight = isRight && job.sourceHash(file.relativePath, algorithm) == read.hashes.value(algorithm);
    DestFileState& copy = job.destinations[destination].files[file.relativePath];
    // Kept for a wrong copy too, as what was really found on the drive.
    copy.verifiedHash = read.hashes.value(file.algorithms.first());
    copy.message = isRight ? std::nullopt : std::optional(u"hash mismatch"_s);
    // The status of a differing copy is not set here; that is left to the recorder.
    if (isRight)
        copy.status = DestFileStatus::verified;
    else
        recorder.copyDiffers(destination, file.relativePath);
}

// --- the card ----------------------------------------------------------------------------------------------

// Of a file that never arrived anywhere there may be none.
bool CheckPhase::hasAllChecksums() const {
    return std::all_of(job.files.begin(), job.files.end(),
                       [&](const ScannedFile& file) { return job.sourceHash(file.relativePath); });
}

ReadPassPtr CheckPhase::startSecondRead() {
    std::vector<ReadPass::File> files;
    for (const ScannedFile& file : job.files)
        if (job.sourceHash(file.relativePath))  // else there is nothing to compare
            files.push_back({file.relativePath, file.size, {job.primary()}});
    const auto pass = std::make_shared<ReadPass>(context, context->card, std::move(files));
    pass->start();
    return pass;
}

void CheckPhase::awaitSecondRead(const ReadPassPtr& pass) {
    // Only the card is still being read, so the same numbers serve the whole phase and the card's
    // own display.
    const auto count = [&](CopyProgress& progress) {
        progress.bytesDone = pass->bytesDone();
        progress.filesDone = pass->filesDone();
        progress.currentFile = pass->currentFile();
        progress.cardBytesDone = progress.bytesDone;
        progress.cardBytesTotal = pass->bytesTotal();
    };
    const Conductor::Phase phase(conductor, JobPhase::secondRead, pass->bytesTotal(),
                                 qint64(pass->list().size()), count);
    // The card may have been quiet while nobody watched it, and that time must not count against
    // it now.
    context->card->device->signOfLife();
    conductor.await([&] { return pass->isFinished(); });
    conductor.report(true);  // how far it came
    if (context->isCancelled()) throw TMError::cancelled();
}

void CheckPhase::applySecondRead(const ReadPass& pass) {
    const std::vector<ReadPass::Outcome> outcomes = pass.outcomes();
    if (pass.mayBeFromMemory()) perhapsFromMemory << cardName();
    // Files without a checksum of the source were left out of the pass, so the second read can be
    // complete only if there are none. Any file that fails or differs below takes it back.
    job.secondReadDone = hasAllChecksums();
    for (size_t i = 0; i < outcomes.size(); ++i) {
        const QString& path = pass.list()[i].relativePath;
        if (!outcomes[i].read) {
            // As with the drives, a file without result and error counts as one for which the
            // device stayed silent.
            const TMError error = outcomes[i].error.value_or(context->silenceError());
            recorder.raise(Severity::error, "second-read",
                           text("Zweites Lesen fehlgeschlagen: %1: %2", "Second read failed: %1: %2", path,
                                error.text()),
                           path);
            job.secondReadDone = false;
            continue;
        }
        const QString hash = outcomes[i].read->hashes.value(job.primary());
        // Stored before the comparison, so the job also shows a checksum that differs.
        job.secondReadHashes[path] = hash;
        if (job.sourceHash(path) == hash) continue;
        job.secondReadDone = false;
        recorder.raise(
            Severity::error, "second-read-mismatch",
            text(
                "Beim zweiten Lesen lieferte die Karte für %1 andere Daten. Karte und Kartenleser gelten als verdächtig.",
                "The second read returned different data for %1. Card and reader are suspect.", path),
            path, true);
        // Two reads of the card disagree and nothing tells which was right, so a copy that matches
        // the first one proves nothing any more.
        recorder.copiesUnproved(path);
    }
}

void CheckPhase::cardHung() {
    // Keeps the final check from scanning the card, so the notice below is not raised a second
    // time there.
    cardGaveUp = true;
    job.secondReadDone = false;
    const qint64 seconds = qRound64(context->patience.count());
    const LText message =
        hasAllChecksums()
            ? text(
                  "Kopien geprüft, Karte nicht bestätigt: Die Karte antwortet beim zweiten Lesen seit %1 s nicht mehr. Karte abziehen, Kartenleser prüfen und die Karte nicht formatieren.",
                  "Copies verified, card not confirmed: the card stopped answering during the second read (%1 s). Pull the card, check the reader and do not format the card.",
                  seconds)
            : text(
                  "Karte nicht bestätigt: Die Karte antwortet seit %1 s nicht mehr. Karte abziehen, Kartenleser prüfen und die Karte nicht formatieren.",
                  "Card not confirmed: the card stopped answering (%1 s). Pull the card, check the reader and do not format the card.",
                  seconds);
    recorder.raise(Severity::warning, "second-read-hung", message, std::nullopt, true);
}

// --- the end -----------------------------------------------------------------------------------------------

void CheckPhase::finalCheck() {
    job.phase = JobPhase::finalCheck;
    const Conductor::Phase phase(conductor, JobPhase::finalCheck);
    // A card that gave up has its warning already and is not asked again; the result then rests on
    // the copies alone.
    const bool cardIsFine = cardGaveUp || cardIsUnchanged();
    // The copies stand first so that they are looked at in any case. The other way round, a
    // changed card would end the expression and leave missing copies unnoticed.
    job.finalCheckPassed = copiesAreComplete() && cardIsFine;
    // A cancelled look may have passed over files, so its result is not announced.
    if (context->isCancelled()) throw TMError::cancelled();
    onStateChange();
}

// Compares paths and sizes with what the job knows; the content of the files is not read here.
bool CheckPhase::cardIsUnchanged() {
    const CopyPlacePtr& card = context->card;
    // The task has its own copies of the place and the root, because it may still hang in the
    // device when this method has returned.
    auto listing = conductor.send(card, [card, root = job.sourceRoot] {
        const Device::Use use(*card->device);
        ScanResult scan = FileScanner().scan(root, [&] { card->device->signOfLife(); });
        // Where a card was mounted, an empty folder may have come to light. And a file system that runs as a
        // program may go on without its device, from memory and with made-up bytes.
        if (!card->isPresent()) scan.unreadable << u"."_s;
        return scan;
    });
    if (!conductor.await(card, listing)) {
        cardHung();
        return false;
    }
    // Asked for only after a successful wait, since get would block on a card that hangs.
    const ScanResult scan = listing.get();
    // The dot is the root itself, put there by the task above when the card is no longer present.
    if (scan.unreadable.contains(u"."_s)) {
        cardGone();
        return false;
    }
    QMap<QString, quint64> expected;
    QMap<QString, quint64> found;
    for (const ScannedFile& file : job.files) expected[file.relativePath] = file.size;
    // The slash keeps a left-out folder "A" from covering "AB/clip.mov".
    const auto isLeftOut = [&](const QString& path) {
        return std::ranges::any_of(job.skippedOnSource,
                                   [&](const QString& folder) { return path.startsWith(folder + u'/'); });
    };
    // A file in a left-out folder is no change, unless the job has it in its list.
    for (const ScannedFile& file : scan.files)
        if (expected.contains(file.relativePath) || !isLeftOut(file.relativePath))
            found[file.relativePath] = file.size;
    if (!scan.unreadable.isEmpty()) {
        // A card that cannot be read, or has gone, has not changed.
        const QString path = scan.unreadable.first();
        recorder.sourceUnreadable({path}, TMError::io(u"open "_s + job.sourceRoot, EIO));
        return false;
    }
    if (found == expected) return true;
    const auto countMissing = [](const QMap<QString, quint64>& from, const QMap<QString, quint64>& in) {
        return std::count_if(from.keyBegin(), from.keyEnd(),
                             [&](const QString& path) { return !in.contains(path); });
    };
    // If a and b were expected and b and c are found, one is new and one is missing. A file that
    // only changed its size gives 0 and 0, although the maps differ.
    const qint64 added = countMissing(found, expected);
    const qint64 missing = countMissing(expected, found);
    job.sourceChanged = true;
    recorder.raise(Severity::error, "source-count",
                   text("Die Karte hat sich verändert: %1 neu, %2 fehlen, Größen abweichend.",
                        "The card changed: %1 added, %2 missing.", added, missing));
    return false;
}

// It explains all that could not be read before, so it is what people read first.
void CheckPhase::cardGone() {
    // A further copy reads from a folder on a drive.
    const auto& mount = context->card->mount;
    // The volume's name is shown for an external drive, else the name of the source folder.
    const bool isOnDrive = mount && Mounts::isExternal(mount->mountPoint);
    recorder.raise(
        Severity::error, "source-read",
        text(
            "„%1“ war am Ende nicht mehr lesbar. Wurde die Karte abgezogen? Bitte wieder einstecken und die Kopie fortsetzen.",
            "“%1” could no longer be read at the end. Was it pulled out? Insert it again and resume the copy.",
            Paths::name(isOnDrive ? mount->mountPoint : job.sourceRoot)));
    // Counts on the issue just raised being the last in the list.
    job.issues.move(job.issues.size() - 1, 0);
}

bool CheckPhase::copiesAreComplete() {
    struct Look {
        bool isPresent = false;
        QList<QString> wrong;  // missing, or of another size
        QList<QString> kept;   // the places of earlier copies that may be the true ones
    };
    const QMap<QString, QString> doubtful = doubtfulCopies(job), unfinished = unfinishedClips(job);
    const QStringList places = doubtful.keys() + unfinished.keys();
    std::vector<std::pair<qsizetype, std::future<Look>>> looks;
    bool complete = true;
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        const CopyPlacePtr& drive = context->drives[size_t(i)];
        // Such a destination spoils the result, but the remaining ones are still looked at.
        if (job.destinations[i].offline || !drive->folder) {
            complete = false;
            continue;
        }
        // All drives get their task before the first is waited for, so they work side by side.
        // What a task needs is captured by value, since a hanging one can outlive this call.
        looks.emplace_back(i, conductor.send(drive, [context = context, drive, files = job.files, places] {
            const Device::Use use(*drive->device);
            Look look;
            for (const ScannedFile& file : files) {
                if (context->isCancelled()) break;
                const auto status = drive->folder->stat(file.relativePath);
                // Only presence and size are tested; the content was the matter of the read-back.
                if (!status || quint64(status->st_size) != file.size) look.wrong << file.relativePath;
                drive->device->signOfLife();
            }
            for (const QString& place : places)
                if (drive->folder->stat(place)) look.kept << place;
            // Asked last, so that a drive that went away during the look is noticed.
            look.isPresent = drive->isPresent() && !drive->hasFailed();
            return look;
        }));
    }
    QMap<QString, QStringList> keptOn;  // the drives, by place
    for (auto& [destination, future] : looks) {
        // A silent drive makes the result incomplete, and its future is left alone because get
        // would wait for it.
        if (!conductor.await(context->drives[size_t(destination)], future)) {
            recorder.registerDestError(destination, context->silenceError(), std::nullopt);
            complete = false;
            continue;
        }
        const Look look = future.get();
        if (!look.isPresent) recorder.driveGone(destination);
        complete = complete && look.isPresent && look.wrong.isEmpty();
        // On a drive that has gone every file seems to be missing, which says nothing about the
        // single copies.
        if (!look.isPresent) continue;
        const DestinationState& drive = job.destinations[destination];
        // A doubtful copy is reported wherever it lies. An unfinished clip counts only on drives
        // where the file's state is marked as ownWrite.
        for (const QString& place : look.kept)
            if (doubtful.contains(place) || drive.files.value(unfinished[place]).ownWrite.value_or(false))
                keptOn[place] << drive.volumeName;
        // Only a copy that had passed as verified is news here.
        for (const QString& path : look.wrong)  // the others have their issues already
            if (job.destinations[destination].status(path) == DestFileStatus::verified)
                recorder.copyDiffers(destination, path);
    }
    // Grouped by place, so that one notice names all drives that keep the same copy. A place in
    // both maps is treated as doubtful.
    for (auto copy = keptOn.begin(); copy != keptOn.end(); ++copy)
        if (doubtful.contains(copy.key()))
            recorder.doubtfulCopyKept(doubtful[copy.key()], copy.key(), *copy);
        else
            recorder.unfinishedClipKept(unfinished[copy.key()], copy.key(), *copy);
    return complete;
}
