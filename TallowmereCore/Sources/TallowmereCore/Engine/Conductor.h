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

    // What the current phase is about.
    CopyProgress progress;
    // Lives as long as a phase. `count` brings the byte counts up to date before a record goes out, and
    // `onSilence` is told of every place that was given up: both may point to what ends with the phase.
    class Phase {
    public:
        Phase(Conductor& conductor, JobPhase phase, quint64 bytesTotal = 0, qint64 filesTotal = 0,
              std::function<void(CopyProgress&)> count = nullptr,
              std::function<void(const CopyPlacePtr&)> onSilence = nullptr);
        ~Phase();
        Phase(const Phase&) = delete;
        Phase& operator=(const Phase&) = delete;

    private:
        Conductor& conductor;
    };
    // Records with new file counts always go out, others only now and then.
    void report(bool hasNewFileCounts);

    // While it lives, a silent card is not given up.
    class CardUnwatched {
    public:
        explicit CardUnwatched(Conductor& conductor) : conductor(conductor) { conductor.watchesCard = false; }
        ~CardUnwatched() { conductor.watchesCard = true; }
        CardUnwatched(const CardUnwatched&) = delete;
        CardUnwatched& operator=(const CardUnwatched&) = delete;

    private:
        Conductor& conductor;
    };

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
    bool hasBegun = false;  // before the first phase there is nothing to count, which would look like 100 %
    std::function<void(CopyProgress&)> count;
    std::function<void(const CopyPlacePtr&)> onSilence;
    bool watchesCard = true;
};
