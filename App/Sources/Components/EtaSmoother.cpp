#include "Components/EtaSmoother.h"

#include <algorithm>
#include <cmath>

void EtaSmoother::tick(std::optional<double> target, Clock::time_point now) {
    const double elapsed = std::chrono::duration<double>(now - last).count();
    last = now;
    if (!target || !std::isfinite(*target)) {
        seconds.reset();
    } else if (!seconds) {
        seconds = target;
    } else {
        // It follows the estimate only when that has drifted away, and then not at once.
        const double decayed = std::fmax(0, *seconds - elapsed);
        const double difference = *target - decayed;
        const bool hasDrifted = std::abs(difference) > std::max(0.08 * decayed, 3.0);
        seconds = hasDrifted ? decayed + 0.35 * difference : decayed;
    }
}
