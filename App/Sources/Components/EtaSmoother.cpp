/*
 * Counts the remaining time down by the clock and lets new estimates pull it only gently. Views of
 * the same card share one object through of(), and follow() keeps them from advancing it twice in
 * a second.
 */
#include "Components/EtaSmoother.h"

#include <QHash>
#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;

std::shared_ptr<EtaSmoother> EtaSmoother::of(const QUuid& card) {
    // Holds weak pointers only: once the last view lets go, the entry expires and the next call
    // removes it.
    static QHash<QUuid, std::weak_ptr<EtaSmoother>> known;
    known.removeIf([](const auto& one) { return one.value().expired(); });
    auto eta = known.value(card).lock();
    if (!eta) known[card] = eta = std::make_shared<EtaSmoother>();
    return eta;
}

void EtaSmoother::follow(std::optional<double> target, Clock::time_point now) {
    // A missing estimate is passed on at once, and so is the first one after a gap.
    if (!target || !seconds || now - last > 950ms) tick(target, now);
}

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
        // With 100 s shown, one second later 99 s are due and 7.92 s of drift are tolerated. An
        // estimate of 120 s is 21 s off, so 99 + 0.35 * 21 = 106.35 s are shown.
        const bool hasDrifted = std::abs(difference) > std::max(0.08 * decayed, 3.0);
        seconds = hasDrifted ? decayed + 0.35 * difference : decayed;
    }
}
