/*
 * Analyses the clips of a card from its copies on several threads and gathers metadata, tests,
 * stills and issues. run() starts the workers; each takes the next index, reads the clip from the
 * current copy, and moves on to the next copy when that drive no longer answers. The position, the
 * results, the progress and the current copy are shared and guarded by lock. Once the workers have
 * ended, collect() puts the results in the order of the clips. Then compareStills() compares
 * pictures between the card and its copies, unless the stage was cancelled or is stuck.
 */
#include "Automation/ClipStage.h"

#include <QDir>
#include <future>

#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "Platform/DriveReader.h"
#include "Stills/Stills.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Volumes/Shell.h"
#include "Volumes/VolumeFolder.h"

namespace {

// A piece of the file, past every cache: a drive that hangs still tells its names from memory.
void readAPiece(const QString& path) {
    // Reading past the caches needs an aligned buffer and an aligned length, so one unit of the
    // alignment is the smallest piece that can be asked for.
    const RawIO::Buffer buffer = RawIO::alignedBuffer(RawIO::alignment);
    const RawIO::File file(RawIO::openRead(path));
    RawIO::readFully(file.fd(), buffer.get(), RawIO::alignment);
}

// A new program inherits what this one has open on a card or drive that hangs, and may wait for it for ever.
bool canStartPrograms() {
    constexpr double limit = 5;
    // The program does nothing. If even that does not end with status 0 within 5 seconds, starting
    // helpers for further clips is pointless.
    return Shell::run(u"/bin/true"_s, {}, std::nullopt, limit).status == 0;
}

}  // namespace

// The copy that the clips are read from.
struct ClipStage::Source {
    explicit Source(const VerifiedCopy& copy, std::shared_ptr<const CancelToken> cancel)
        : copy(copy),
          left(std::make_shared<CancelToken>(std::move(cancel))),
          reader(copy.rollPath, [left = left] { left->cancel(); }) {}

    const VerifiedCopy copy;
    // Declared before reader, as the callback of the reader takes it during construction. Attempts
    // hang their own tokens on it, so cancelling it stops everything that still reads from this
    // copy.
    const std::shared_ptr<CancelToken> left;  // cancelled once nobody reads there any more
    const DriveReader reader;
};

// Each clip has its slot in results and unanswered from the start. Workers store by index, so it
// does not matter in which order the clips are finished.
ClipStage::ClipStage(const PreparedCard& card, const QList<VerifiedCopy>& copies,
                     const PipelineOptions& options, const QString& stillsFolder, ReportLanguage language,
                     std::shared_ptr<const CancelToken> cancel)
    : card(card),
      clips(card.plan.card.clips),
      copies(copies),
      options(options),
      stillsFolder(stillsFolder),
      language(language),
      cancel(std::move(cancel)),
      results(size_t(clips.size())),
      unanswered(size_t(clips.size())) {
    progress.phase = JobPhase::report;
    progress.filesTotal = clips.size();
    for (const ClipRef& clip : clips) progress.bytesTotal += clip.size;
}

ClipStage::Result ClipStage::run() {
    report(std::nullopt);
    {
        // With 8 workers and 3 clips, 3 threads start. Without clips the upper bound is still 1,
        // because clamp() needs bounds in order; that one worker finds nothing and returns.
        const qint64 count =
            std::clamp<qint64>(options.analysisWorkers, 1, std::max<qint64>(1, clips.size()));
        std::vector<std::future<void>> workers;
        for (qint64 i = 0; i < count; ++i)
            workers.push_back(std::async(std::launch::async, [this] { work(); }));
        // get() waits for the worker and passes on an exception that it threw.
        for (std::future<void>& worker : workers) worker.get();
    }
    // Lets go of the last copy and its reader before the stills are compared, which looks at each
    // place anew.
    current.reset();
    Result result = collect();
    // The copies are finished by now, so this is only an info, and what was analysed before the
    // cancel stays in the result.
    if (cancel->isCancelled())
        result.issues << Issue(Severity::info, "analysis-skipped",
                               text(u"Clip-Analyse übersprungen. Die Karte ist gesichert und geprüft."_s,
                                    u"Clip analysis skipped. The card is backed up and verified."_s));
    else if (!isStuck)
        compareStills(result);
    return result;
}

// --- one clip after the other ------------------------------------------------------------------------------

void ClipStage::work() {
    while (!cancel->isCancelled() && !isStuck) {
        qsizetype i;
        {
            const std::lock_guard guard(lock);
            if (next >= clips.size()) return;
            i = next++;
        }
        // Runs without the lock, or the workers would have to wait for each other for the length
        // of a whole clip.
        auto result = analyse(clips[i]);
        {
            const std::lock_guard guard(lock);
            // Tells a clip that got no answer from one that was dropped by a cancel. collect()
            // names only the former as skipped.
            unanswered[size_t(i)] = !result && !cancel->isCancelled();
            results[size_t(i)] = std::move(result);
            ++progress.filesDone;
            progress.bytesDone += clips[i].size;
        }
        report(clips[i].mediaPath);
    }
}

void ClipStage::report(const std::optional<QString>& file) {
    CopyProgress now;
    {
        // Takes a copy under the lock and calls onProgress without it, so a slow receiver does not
        // hold up the others. Several workers can get there at the same time, so onProgress must
        // cope with calls from different threads.
        const std::lock_guard guard(lock);
        now = progress;
    }
    const std::chrono::duration<double> elapsed = Heartbeat::Clock::now() - start;
    now.phase = JobPhase::done;  // of the copy
    now.currentFile = file;
    // In the first second the speed is given as 0: 400 MB after a tenth of a second would show as
    // 4 GB/s.
    now.bytesPerSecond = elapsed.count() > 1 ? double(now.bytesDone) / elapsed.count() : 0;
    if (onProgress) onProgress(now);
}

std::optional<ClipAnalysis> ClipStage::analyse(const ClipRef& clip) {
    // Ends with a usable result, with an answer that the drive stands by, or when source() has no
    // copy left. Say the first drive is unplugged during a clip and the test says defective:
    // isThere() fails, the copy is left, and the same clip is read from the second one.
    while (const SourcePtr from = source()) {
        const auto result = analyse(clip, *from);
        const bool isGood = result && result->test.status != ClipTestStatus::defective;
        if (isGood || cancel->isCancelled()) return result;
        // A drive that goes in the middle of it makes a good clip look broken. If it is fine, it is the clip.
        const VerifiedCopy& copy = from->copy;
        // If the reader has already given up this drive, there is no need to wait for isThere() as
        // well.
        const bool wasLeft = !result && from->left->isCancelled();
        // The drive still answers, so the outcome is not its fault: a defect belongs to the clip,
        // and a missing result is not tried again elsewhere. If programs can't be started any more
        // either, isStuck makes all workers stop after their current clip.
        if (!wasLeft && isThere(copy.rollPath, copy.volumeUUID, clip.mediaPath)) {
            if (!result && !canStartPrograms()) isStuck = true;
            return result;
        }
        leave(from);
    }
    return std::nullopt;
}

std::optional<ClipAnalysis> ClipStage::analyse(const ClipRef& clip, const Source& source) const {
    // Clamped before the cast, so that no large number is cut down to a wrong int.
    const ClipAnalysisOptions how{.stillsMaxSize = int(std::clamp<qint64>(options.stillsMaxSize, 1, 8192))};
    // Hangs on the token of the copy, which hangs on that of the stage. So the attempt ends when
    // the stage is cancelled, when the drive goes, or when its own time is up.
    const auto attempt = std::make_shared<CancelToken>(source.left);
    std::optional<ClipAnalysis> result;
    try {
        // Everything is captured by value, because the helper may still be running when the time
        // limit has passed and this method has returned. A timeout and an analysis without result
        // both end up as an empty result.
        result = callWithin(
                     std::chrono::duration<double>(options.clipTimeLimit),
                     [=, root = source.copy.rollPath, family = card.plan.card.family] {
                         return ClipAnalysis::of(clip, root, family, how, attempt.get());
                     },
                     attempt.get())
                     .value_or(std::nullopt);
    } catch (const std::exception& error) {
        if (!attempt->isCancelled())
            AppLog::write(u"clip "_s + clip.mediaPath + u" not analysed: "_s + errorDescription(error));
    }
    attempt->cancel();  // a helper that nobody waits for ends at once
    if (!result) return std::nullopt;
    // The camera name is set from the plan in any case, the model only where the clip itself did
    // not give one.
    result->metadata.cameraName = card.plan.cameraName;
    if (!result->metadata.model && !card.plan.model.isEmpty()) result->metadata.model = card.plan.model;
    return result;
}

// copiesTried only grows, so a copy that was left is not used again, for later clips either. Null
// means that every copy has had its turn.
ClipStage::SourcePtr ClipStage::source() {
    const std::lock_guard guard(lock);
    if (!current && copiesTried < copies.size())
        current = std::make_shared<Source>(copies[copiesTried++], cancel);
    return current;
}

// Cancels first, so that other workers still reading there stop soon. Two workers may leave the
// same copy one after the other: without the comparison, the second would drop the next copy that
// has just been opened.
void ClipStage::leave(const SourcePtr& source) {
    source->left->cancel();
    const std::lock_guard guard(lock);
    if (current == source) current.reset();
}

bool ClipStage::isThere(const QString& folder, const std::optional<QString>& volume,
                        const QString& file) const {
    try {
        // Only an answer within the time of patience counts as being there. An exception from
        // require() and a drive that stays silent both give false. A file that can't be read on a
        // drive that is still there gives true, so a damaged file is not blamed on the drive.
        const auto answer = callWithin(patience, [=] {
            VolumeFolder::require(folder, {std::nullopt, volume});
            try {
                readAPiece(folder + u'/' + file);
            } catch (const TMError&) {  // an answer all the same, unless the drive has just gone
                VolumeFolder::require(folder, {std::nullopt, volume});
            }
        });
        return answer.has_value();
    } catch (const std::exception&) {
        return false;
    }
}

// --- what was found ----------------------------------------------------------------------------------------

ClipStage::Result ClipStage::collect() {
    Result result;
    QStringList paths, unknown;
    for (const ClipRef& clip : clips) paths << clip.mediaPath;
    // Worked out from all clips, also those without a result, so the file names do not depend on
    // which analyses succeeded.
    const QHash<QString, QString> stillFiles = Stills::clipFiles(stillsFolder, paths);
    for (qsizetype i = 0; i < clips.size(); ++i) {
        // After isStuck, some clips were never taken by a worker. With 10 clips and next at 6,
        // those with index 6 to 9 are named too. After a mere cancel they are not, since run()
        // adds its own issue for that.
        if (unanswered[size_t(i)] || (isStuck && i >= next)) unknown << clips[i].name;
        if (!results[size_t(i)]) continue;
        const ClipAnalysis& clip = *results[size_t(i)];
        result.metadata << clip.metadata;
        result.tests << clip.test;
        if (clip.still) {
            result.stills[clip.metadata.path] = *clip.still;
            saveStill(stillFiles[clip.metadata.path], *clip.still);
        }
        if (clip.test.status == ClipTestStatus::defective) result.issues << defect(clips[i].name, clip.test);
    }
    if (!unknown.isEmpty())
        result.issues << Issue(
            Severity::info, "analysis-timeout",
            text(
                u"Analyse übersprungen (zu lange): %1. Die Dateien sind gesichert und geprüft; nur Standbild und Abspieltest fehlen."_s,
                u"Analysis skipped (took too long): %1. The files are backed up and verified; only still and playback test are missing."_s,
                unknown.join(u", "_s)));
    return result;
}

// A failure is only logged: the picture is already in the result, and a missing file must not stop
// the stage.
void ClipStage::saveStill(const QString& file, const QByteArray& jpeg) const {
    try {
        QDir().mkpath(stillsFolder);
        WholeFile::save(HeldFolder(stillsFolder), Paths::name(file), jpeg);
    } catch (const TMError& error) {
        AppLog::write(u"still "_s + file + u" not written: "_s + error.description());
    }
}

// The first picture of the first clip and the last one of the last.
void ClipStage::compareStills(Result& result) const {
    if (clips.isEmpty()) return;
    const struct {
        const ClipRef& clip;
        QString position;
        double fraction;
    } picks[] = {{clips.first(), u"first"_s, 0}, {clips.last(), u"last"_s, 1}};
    // With a single clip both picks are that clip, compared once at its beginning and once at its
    // end.
    for (const auto& [clip, position, fraction] : picks) {
        const auto comparison = compare(clip, position, fraction);
        if (!comparison) continue;
        // A place without a picture is no difference, but no proof either.
        const bool differs = Stills::showsDifference(*comparison);
        if (differs) result.issues << mismatch(clip.name, clip.mediaPath);
        if (differs || comparison->match) result.comparisons << *comparison;
    }
}

std::optional<StillComparison> ClipStage::compare(const ClipRef& clip, const QString& position,
                                                  double fraction) const {
    QList<Stills::Location> places;
    const auto add = [&](const QString& name, const QString& folder, const std::optional<QString>& volume) {
        // The card or a drive may have gone by now. Such a place is left out, and the others are
        // still compared.
        if (!isThere(folder, volume, clip.mediaPath)) return;
        QString unique = name;
        // Two drives may bear the same name. Three copies on drives called Backup become “Backup”,
        // “Backup (2)” and “Backup (3)”.
        for (int number = 2;
             std::ranges::any_of(places, [&](const Stills::Location& place) { return place.name == unique; });
             ++number)
            unique = u"%1 (%2)"_s.arg(name, QString::number(number));
        places << Stills::Location{unique, folder + u'/' + clip.mediaPath};
    };
    add(LText{u"Karte"_s, u"Card"_s}.text(language), card.cardRoot,
        card.cardVolume ? card.cardVolume->uuid : std::nullopt);
    for (const VerifiedCopy& copy : copies) add(copy.volumeName, copy.rollPath, copy.volumeUUID);
    // One place alone has nothing to be compared with, so this gives no comparison and no issue.
    if (places.size() < 2) return std::nullopt;

    const auto attempt = std::make_shared<CancelToken>(cancel);
    std::optional<StillComparison> comparison;
    try {
        // The limit for one clip is multiplied by the number of places: 60 seconds and 3 places
        // make 180. The folder is named after the position, which keeps the pictures of the first
        // and the last pick apart.
        comparison = callWithin(
            std::chrono::duration<double>(options.clipTimeLimit) * places.size(),
            [=, path = clip.mediaPath, folder = stillsFolder + u"/Vergleich/"_s + position] {
                return Stills::compare(path, places, folder, fraction, attempt.get());
            },
            attempt.get());
    } catch (const std::exception&) {
        // It was cancelled: then nothing is compared.
    }
    attempt->cancel();
    if (!comparison || comparison->checksums.isEmpty()) return std::nullopt;
    comparison->position = position;
    return comparison;
}

// The reasons are joined for each language by itself, so both texts list the same ones in the same
// order.
Issue ClipStage::defect(const QString& clipName, const ClipTestResult& test) {
    QStringList de, en;
    for (const LText& reason : test.reasons) {
        de << reason.de;
        en << reason.en;
    }
    return Issue(Severity::error, "clip-defective",
                 text(u"%1 ist defekt: %2"_s, u"%1 is defective: %2"_s, clipName,
                      LText{de.join(u"; "_s), en.join(u"; "_s)}),
                 test.path);
}

Issue ClipStage::mismatch(const QString& clipName, const QString& path) {
    return Issue(Severity::error, "still-mismatch",
                 text(u"Standbild von %1 unterscheidet sich zwischen Karte und Kopie."_s,
                      u"Still of %1 differs between card and copy."_s, clipName),
                 path, true);
}
