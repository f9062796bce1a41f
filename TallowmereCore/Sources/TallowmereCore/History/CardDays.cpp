#include "History/CardDays.h"

#include "Cards/ShootDay.h"

using namespace std::chrono_literals;

CardDays::CardDays(const QString& day, const std::optional<QString>& until, const QTimeZone& timeZone)
    : first(day),
      last(std::max(day, until.value_or(day))),
      begin(ShootDay::date(first) - 36h),
      end(ShootDay::date(last) + 60h),
      timeZone(timeZone) {}

bool CardDays::contain(const CardRecord& card) const {
    if (contain(card.day)) return true;
    if (card.furtherDays &&
        std::ranges::any_of(*card.furtherDays, [this](const QString& day) { return contain(day); }))
        return true;
    return begin < card.createdAt && card.createdAt < end && contain(ShootDay::day(card.createdAt, timeZone));
}

QMap<QString, QList<CardRecord>> CardDays::split(const QString& day, const QString& until,
                                                 const QList<CardRecord>& cards) {
    QMap<QString, QList<CardRecord>> days{{day, {}}};
    const CardDays first(day);
    for (const CardRecord& card : cards) days[first.contain(card) ? day : std::max(day, until)] << card;
    return days;
}
