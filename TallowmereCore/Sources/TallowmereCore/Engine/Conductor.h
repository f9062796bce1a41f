#pragma once

#include <future>

#include "Engine/CopyContext.h"
#include "Engine/ProgressMeter.h"

// The work of the run's own thread: it waits for the others, delivers progress, and gives up a card or a
// drive that stopped answering. It never touches one itself.
class Conductor {
public:
    Conductor(CopyContextPtr context, std::function<void(const CopyProgress&)> onProgress);

    const CopyContextPtr context;

    // What the current phase is about. `count` brings the byte counts up to date before a record goes out.
    CopyProgress progress;
    std::function<void(CopyProgress&)> count;
    void beginPhase(JobPhase phase, quint64 bytesTotal, qint64 filesTotal);
    // Lets go of what the phase had set: it may point to what ends with the phase.
    void endPhase();
    // Records with new file counts always go out, others only now and then.
    void report(bool hasNewFileCounts);

    // Told of every place that was given up.
    std::function<void(const CopyPlacePtr&)> onSilence;
    bool watchesCard = true;

    void await(const std::function<bool()>& ready,
               std::chrono::milliseconds betweenLooks = std::chrono::milliseconds(100));
    // Waits until no thread is left but those that hang.
    void awaitCrew();

    // Does something that may hang on a thread of the place.
    template <class Work>
    auto send(const CopyPlacePtr& place, Work work) {
        using Value = std::invoke_result_t<Work&>;
        const auto task = std::make_shared<std::packaged_task<Value()>>(std::move(work));
        auto future = task->get_future();
        context->crew.start(place->device, [context = context, task] {
            (*task)();
            context->mailbox.notify();
        });
        return future;
    }
    // Waits for it. None when the place was given up, or is being cancelled too slowly.
    template <class Value>
    bool await(const CopyPlacePtr& place, const std::future<Value>& future) {
        const auto isReady = [&] {
            return future.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        await([&] { return isReady() || place->device->isGivenUp(); });
        return isReady();
    }

private:
    void giveUpSilent(const CopyPlacePtr& place);

    const std::function<void(const CopyProgress&)> onProgress;
    ProgressMeter meter;
};
