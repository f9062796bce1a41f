/*
 * Sorts cards and clips into shooting days: split groups whole cards for the reports, and a
 * CardDays, made of one day or a span, tells whether a single clip belongs to it. Harder than the
 * rest are cards that were copied on more than one day.
 */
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
    // The two were made only an hour apart, yet they land in different days, as their day fields
    // say.
    const CardRecord last = card(u"A002"_s, night, 13), morning = card(u"A003"_s, next, 14);
    const auto days = CardDays::split(night, next, {last, morning});
    EXPECT_EQ(days, (QMap<QString, QList<CardRecord>>{{night, {last}}, {next, {morning}}}));
    // A day that is closed in the evening has one report, also without cards.
    EXPECT_EQ(CardDays::split(next, next, {last, morning}).keys(), QStringList(next));
    EXPECT_EQ(CardDays::split(next, next, {}).keys(), QStringList(next));
}

TEST(CardDays, EachClipOfACardThatGoesOnHasOneDay) {
    const QString monday = u"2026-11-30"_s, tuesday = u"2026-12-01"_s, wednesday = u"2026-12-02"_s;
    CardRecord card{.day = monday,
                    .createdAt = ShootDay::date(monday) + std::chrono::hours(18),
                    .furtherDays = {{tuesday}}};
    EXPECT_TRUE(CardDays(tuesday).contain(card, u"old"_s)) << "nobody knows when it came";
    // Now the old clip can be told from the new one: whatever is not listed here belongs to the
    // card's first day alone.
    card.laterClips = {{u"new"_s, tuesday}};
    const struct {
        CardDays days;
        bool hasOld, hasNew;
    } cases[] = {{CardDays(monday), true, false},
                 {CardDays(tuesday), false, true},
                 {CardDays(monday, tuesday), true, true},
                 {CardDays(wednesday), false, false}};
    for (const auto& test : cases) {
        EXPECT_EQ(test.days.contain(card, u"old"_s), test.hasOld);
        EXPECT_EQ(test.days.contain(card, u"new"_s), test.hasNew);
        // A card is new only in a span that holds its first day, here Monday, which is also where
        // the old clip belongs.
        EXPECT_EQ(test.days.isNew(card), test.hasOld);
    }
}
