/*
 * Estimates how many cards are still to come and how many bytes they need, then compares that with
 * the free space of each drive. With a day plan, the lines still missing cards give the number,
 * and the size comes from earlier cards or a usual value. Without one, the average of earlier days
 * stands in for the plan. Both ways add up in addCards().
 */
#include "Projects/SpaceForecast.h"

#include <cmath>
#include <limits>

namespace {

constexpr quint64 gib = quint64(1) << 30;

// The fallback for a planned card when learntCardSize() finds no earlier card to go by.
quint64 usualCardSize(DeviceKind kind) {
    switch (kind) {
        case DeviceKind::sound:
            return 4 * gib;
        case DeviceKind::photo:
            return 32 * gib;
        case DeviceKind::drone:
        case DeviceKind::actionCam:
            return 64 * gib;
        default:
            return 128 * gib;
    }
}

// The average size of the cards that pass a test; none without such a card.
template <class Test>
std::optional<quint64> averageSize(const QList<const CardRecord*>& cards, Test test) {
    quint64 bytes = 0;
    quint64 count = 0;
    for (const CardRecord* card : cards) {
        if (!test(*card)) continue;
        bytes += card->totalBytes;
        ++count;
    }
    return count == 0 ? std::nullopt : std::optional(bytes / count);
}

// Cards with the same letter count first. Without any, the average is over audio cards for a sound
// device and video cards for every other.
std::optional<quint64> learntCardSize(const DayPlanEntry& entry, const QList<const CardRecord*>& cards) {
    if (entry.letter && !entry.letter->isEmpty())
        if (const auto size =
                averageSize(cards, [&](const CardRecord& c) { return c.letter == *entry.letter; }))
            return size;
    const CardKind kind = entry.kind == DeviceKind::sound ? CardKind::audio : CardKind::video;
    return averageSize(cards, [&](const CardRecord& c) { return c.kind == kind; });
}

// Too many bytes to count are too many for any drive.
void addCards(SpaceForecast::Result& result, qint64 count, quint64 size) {
    result.cardsExpected += count;
    quint64 bytes = 0;
    // On overflow the sum stays at the largest value instead of wrapping round to a small one that
    // would seem to fit.
    if (__builtin_mul_overflow(quint64(count), size, &bytes) ||
        __builtin_add_overflow(result.bytesNeeded, bytes, &result.bytesNeeded))
        result.bytesNeeded = std::numeric_limits<quint64>::max();
}

}  // namespace

bool SpaceForecast::Result::enough() const {
    return std::all_of(drives.begin(), drives.end(), [](const Drive& drive) { return drive.enough; });
}

std::optional<SpaceForecast::Result> SpaceForecast::estimate(const std::optional<DayPlan>& plan,
                                                             const QList<CardRecord>& today,
                                                             const QList<const CardRecord*>& history,
                                                             const QList<Volume>& drives) {
    QList<const CardRecord*> usable;
    // Cards without a copy or without bytes would distort the averages.
    for (const CardRecord* card : history)
        if (!card->copies.isEmpty() && card->totalBytes > 0) usable.append(card);

    Result result;
    result.fromHistory = !usable.isEmpty();
    if (plan) {
        for (const DayPlanStatus::Line& line : DayPlanChecker::check(*plan, today).lines) {
            if (line.missing() == 0) continue;
            const auto learnt = learntCardSize(line.entry, usable);
            // One size that isn't learnt is enough to clear the flag for the whole result.
            if (!learnt) result.fromHistory = false;
            addCards(result, line.missing(), learnt.value_or(usualCardSize(line.entry.kind)));
        }
    } else {
        QSet<QString> days;
        qint64 cards = 0;
        for (const CardRecord* card : usable) {
            // The history may include today's cards, which would count an unfinished day as a
            // whole one. All of today's cards are taken to share the day of the first.
            if (!today.isEmpty() && card->day == today.first().day) continue;
            days.insert(card->day);
            ++cards;
        }
        // From here on there is at least one day to divide by and one usable card, so the average
        // below has a value.
        if (days.isEmpty()) return std::nullopt;
        // For example, 14 cards on 4 earlier days make 3.5, rounded to 4; with one card today, 3
        // are still expected.
        const qint64 perDay = std::llround(double(cards) / double(days.size()));
        addCards(result, std::max<qint64>(0, perDay - today.size()),
                 *averageSize(usable, [](const CardRecord&) { return true; }));
    }

    for (const Volume& drive : drives) {
        // Two percent stay free: 20 GB of a drive of 1000 GB. The sizes are unsigned, so free
        // space is compared with the reserve before the subtraction, which could wrap round. When
        // no card is expected, even a full drive is enough.
        const auto reserve = quint64(double(drive.capacity) * 0.02);
        const bool enough = result.cardsExpected == 0 ||
                            (drive.free >= reserve && drive.free - reserve >= result.bytesNeeded);
        result.drives.append({drive.name, drive.free, enough});
    }
    return result;
}
