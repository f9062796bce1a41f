#pragma once

#include "Support/TimedProbe.h"
#include "TallowmereRemote/RL.h"
#include "TallowmereRemote/RemoteError.h"

// Touches cards and drives for phones. One that hangs only fails the requests that need it.
class DriveAccess {
public:
    explicit DriveAccess(std::chrono::duration<double> patience) : patience(patience) {}

    // The result of `work`, which owns all that it touches, since it may be left behind. What it throws is
    // thrown here. RemoteError::rejected when the drive does not answer. `drive` may be any name for it.
    template <class Work>
    auto ask(const QString& drive, Work work) {
        using Result = std::invoke_result_t<Work&>;
        const auto result = std::make_shared<std::optional<Result>>();
        const auto answered = probe.ask(drive, patience, [result, work = std::move(work)] {
            *result = work();
            return std::optional(true);
        });
        if (!answered)
            throw RemoteError::rejected(
                RL(u"Karte oder Platte antwortet nicht."_s, u"The card or drive does not respond."_s));
        return std::move(**result);
    }

private:
    const std::chrono::duration<double> patience;
    TimedProbe<bool> probe{std::chrono::seconds(60)};
};
