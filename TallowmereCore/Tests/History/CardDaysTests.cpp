#include "History/CardDays.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"

TEST(CardDays, ACardShotAfterTheNightHasADayOfItsOwn) {
    const auto card = [](const QString& roll, const QString& day, int hour) {
        return CardRecord{.roll = roll,
                          .day = day,
                          .createdAt = ShootDay::date(u"2026-12-02"_s) + std::chrono::hours(hour)};
    };
    const QString night = u"2026-12-01"_s, next = u"2026-12-02"_s;
    const CardRecord last = card(u"A002"_s, night, 13), morning = card(u"A003"_s, next, 14);
    const auto days = CardDays::split(night, next, {last, morning});
    EXPECT_EQ(days, (QMap<QString, QList<CardRecord>>{{night, {last}}, {next, {morning}}}));
    // A day that is closed in the evening has one report, also without cards.
    EXPECT_EQ(CardDays::split(next, next, {last, morning}).keys(), QStringList(next));
    EXPECT_EQ(CardDays::split(next, next, {}).keys(), QStringList(next));
}
