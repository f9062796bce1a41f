/*
 * Takes one job through all its steps on the calling thread. It builds the context that all
 * threads share, has a CopyPhase prepare, fill and flush the drives, then a CheckPhase read back
 * and look once more, and sets the phase the job ends in. An exception on the way skips the
 * remaining steps, stops the threads and sweeps the drives. Either way the crew settles before the
 * mailbox closes, and the state goes out a last time.
 */
#include "Engine/CopyEngine.h"

#include "Engine/CheckPhase.h"
#include "Engine/CopyPhase.h"
#include "Files/PartialFiles.h"
#include "Support/IssueCode.h"

namespace {

// Problems of the last attempt that a new one may find solved.
void setIssuesAside(JobState& job) {
    static const QSet<QString> codes = IssueCode::settledByNextAttempt();
    QList<Issue> staying;
    for (const Issue& issue : std::as_const(job.issues))
        (codes.contains(issue.code) ? job.resolvedIssues : staying).append(issue);
    job.issues = staying;
}

// All sweeps are sent before the first is awaited, so that the drives work side by side. An error
// in one stays in its future, and the outcome of the run does not change.
void removeLeftOvers(Conductor& conductor) {
    std::vector<std::pair<CopyPlacePtr, std::future<void>>> sweeps;
    for (const CopyPlacePtr& drive : conductor.context->drives) {
        if (!drive->folder || drive->device->isGivenUp()) continue;
        sweeps.emplace_back(drive, conductor.send(drive, [drive] {
            const Device::Use use(*drive->device);
            PartialFiles::removeLeftOvers(drive->folder->heldPath(), [&] {
                drive->device->signOfLife();
                return !drive->device->isGivenUp();
            });
        }));
    }
    for (const auto& [drive, sweep] : sweeps) conductor.await(drive, sweep);
}

}  // namespace

CopyEngine::CopyEngine(const CopyOptions& options, std::shared_ptr<CancelToken> cancel)
    : options(options), cancel(std::move(cancel)) {}

JobState CopyEngine::run(JobState& job) {
    // Has to be read before the phase is set to copying below. A failed or cancelled attempt
    // counts as an earlier one, too.
    const bool isResumed = job.phase != JobPhase::waiting;
    if (isResumed) {
        ++job.resumeCount;
        if (const auto doubtful = job.allDoubtful(); !doubtful.isEmpty()) job.doubtful = doubtful;
        setIssuesAside(job);
    }
    // What an earlier run found out has to be found out again.
    job.finalCheckPassed = false;
    if (options.secondSourceRead) job.secondReadDone = false;

    const auto context = std::make_shared<CopyContext>();
    context->options = options;
    context->cancel = cancel;
    context->patience = patience;
    // Must not be empty, since CopyContext::primary() takes the first entry.
    context->algorithms = job.algorithms.isEmpty() ? QList{job.primary()} : job.algorithms;
    context->afterBlockRead = afterBlockRead;
    for (const DestinationState& destination : std::as_const(job.destinations))
        context->provedBefore << provedBefore.value(destination.rootPath);
    context->card = std::make_shared<CopyPlace>();
    for (qsizetype i = 0; i < job.destinations.size(); ++i)
        context->drives.push_back(std::make_shared<CopyPlace>());
    const qint64 drives = std::max<qint64>(1, job.destinations.size());
    // One block more than the shares of the drives: 6 buffers for each of 3 drives make 19 blocks.
    // Options of zero or less count as 1, which still leaves two blocks.
    context->pool =
        std::make_shared<BlockPool>(size_t(std::max<qint64>(1, options.buffersPerDestination) * drives + 1),
                                    size_t(std::max<qint64>(1, options.blockSize)));

    Conductor conductor(context, onProgress);
    JobRecorder recorder(job, context);
    const auto stateChanged = [&] {
        if (onStateChange) onStateChange(job);
    };
    try {
        CopyPhase copying(conductor, recorder, job, stateChanged);
        job.phase = JobPhase::copying;
        if (!job.copyStarted) job.copyStarted = clock->now();
        for (DestinationState& destination : job.destinations) {
            destination.offline = false;  // a drive that dropped out gets another chance
            destination.offlineReason.reset();
        }
        copying.prepareDestinations(isResumed);
        copying.copyFiles();
        copying.flushDestinations();
        job.copyEnded = clock->now();
        copying.checkSlowDestinations();
        stateChanged();

        CheckPhase checking(conductor, recorder, job, stateChanged, *clock);
        checking.verifyAndSecondRead();
        checking.finalCheck();
        job.phase = job.isCompleteSuccess() ? JobPhase::done : JobPhase::failed;
    } catch (const std::exception& error) {
        const auto* own = dynamic_cast<const TMError*>(&error);
        const bool isCancelled = own && own->isCancelled();
        if (!isCancelled) {
            recorder.raise(Severity::error, "engine", text("Fehler: %1", "Error: %1", errorText(error)));
        }
        job.phase = isCancelled ? JobPhase::cancelled : JobPhase::failed;
        // Comes before the wait: it makes isCancelled() true for all threads and shortens the
        // patience with silent devices. The sweep follows once the crew has settled.
        context->stopped = true;
        conductor.awaitCrew();
        removeLeftOvers(conductor);
    }
    conductor.awaitCrew();
    context->mailbox.close();
    context->crew.dismiss();
    stateChanged();
    return job;
}
