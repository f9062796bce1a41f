/*
 * Keeps the run's own thread waiting in short slices: after each, places that have been silent for
 * too long are given up and progress goes out if it is due. A phase lends its callbacks for as
 * long as it lives. One phase must therefore end before the next begins, or its destructor would
 * take away the callbacks of its successor.
 */
#include "Engine/Conductor.h"

namespace {

// Who cancels does not want to wait for a dead drive.
constexpr Device::Seconds patienceWhenCancelled(10);

}  // namespace

Conductor::Conductor(CopyContextPtr context, std::function<void(const CopyProgress&)> onProgress)
    : context(std::move(context)), onProgress(std::move(onProgress)) {}

Conductor::Phase::Phase(Conductor& conductor, JobPhase phase, quint64 bytesTotal, qint64 filesTotal,
                        std::function<void(CopyProgress&)> count,
                        std::function<void(const CopyPlacePtr&)> onSilence)
    : conductor(conductor) {
    conductor.hasBegun = true;
    // The last look moves nothing: how far the reads before it came still counts.
    if (phase != JobPhase::finalCheck)
        conductor.progress = {.bytesTotal = bytesTotal, .filesTotal = filesTotal};
    conductor.progress.phase = phase;
    conductor.meter.reset();
    conductor.count = std::move(count);
    conductor.onSilence = std::move(onSilence);
}

Conductor::Phase::~Phase() {
    // Counts once more while the callback still stands, so that a final check, which keeps these
    // figures, starts from complete ones.
    if (conductor.count) conductor.count(conductor.progress);
    conductor.count = nullptr;
    conductor.onSilence = nullptr;
}

void Conductor::report(bool hasNewFileCounts) {
    if (!onProgress || !hasBegun || (!hasNewFileCounts && !meter.isDue())) return;
    if (count) count(progress);
    meter.complete(progress);
    onProgress(progress);
}

void Conductor::await(const std::function<bool()>& ready, std::chrono::milliseconds betweenLooks) {
    while (!ready()) {
        context->mailbox.wait(betweenLooks);
        if (watchesCard && context->card) giveUpSilent(context->card);
        for (const CopyPlacePtr& drive : context->drives) giveUpSilent(drive);
        report(false);
    }
}

void Conductor::awaitCrew() {
    // Nobody tells when a thread is through with its work.
    await([this] { return context->crew.isSettled(); }, std::chrono::milliseconds(2));
}

void Conductor::giveUpSilent(const CopyPlacePtr& place) {
    // With a patience of 60 s, a cancelled run gives up beyond 10 s of silence; with one of 5 s,
    // it stays at 5 s.
    const auto limit =
        context->isCancelled() ? std::min(context->patience, patienceWhenCancelled) : context->patience;
    if (place->device->isGivenUp() || place->device->silence() <= limit) return;
    place->device->giveUp();
    if (onSilence) onSilence(place);
}
