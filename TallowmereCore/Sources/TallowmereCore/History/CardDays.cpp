/*
 * Decides by day whether a card or one of its clips belongs to a span from `first` to `last`. Days
 * are compared as texts, which therefore have to sort by date.
 */
#include "History/CardDays.h"

#include "Cards/ShootDay.h"

using namespace std::chrono_literals;

// An `until` before `day` is raised to it. `begin` and `end` are made from `first` and `last`,
// which have to stay declared before them.
CardDays::CardDays(const QString& day, const std::optional<QString>& until, const QTimeZone& timeZone)
    : first(day),
      last(std::max(day, until.value_or(day))),
      begin(ShootDay::date(first) - 36h),
      end(ShootDay::date(last) + 60h),
      timeZone(timeZone) {}

bool CardDays::contain(const CardRecord& card) const {
    return contain(card.day) || containCopy(card);
}

bool CardDays::containCopy(const CardRecord& card) const {
    return containFirstCopy(card) ||
           (card.furtherDays &&
            std::ranges::any_of(*card.furtherDays, [this](const QString& day) { return contain(day); }));
}

bool CardDays::containFirstCopy(const CardRecord& card) const {
    // The wide window, 96 hours for a single day, spares most cards the conversion to a day. The
    // last condition decides.
    return begin < card.createdAt && card.createdAt < end && contain(ShootDay::day(card.createdAt, timeZone));
}

bool CardDays::isNew(const CardRecord& card) const {
    return contain(card.day) || containFirstCopy(card);
}

bool CardDays::contain(const CardRecord& card, const QString& clip) const {
    // True whatever the day is: the card itself has to be checked with contain(card) first.
    if (!card.laterClips) return true;
    const auto later = card.laterClips->constFind(clip);
    return later == card.laterClips->constEnd() ? isNew(card) : contain(*later);
}

QMap<QString, QList<CardRecord>> CardDays::split(const QString& day, const QString& until,
                                                 const QList<CardRecord>& cards) {
    // The first day gets its entry even without cards.
    QMap<QString, QList<CardRecord>> days{{day, {}}};
    const CardDays first(day);
    // A card of both days goes to the first only. What is not of the first goes to the last
    // unchecked, so `cards` must hold only cards of this night.
    for (const CardRecord& card : cards) days[first.contain(card) ? day : std::max(day, until)] << card;
    return days;
}
