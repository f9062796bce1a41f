/*
 * Checks how todayCards sorts known cards into the lists of a day. One helper makes cards that are
 * in the pipeline with a prepared plan, the other makes cards known by a record and a situation.
 * The tests pass them in mixed order and compare the lists by name.
 */
#include "Today/TodayCards.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"

namespace {

const QUuid project = QUuid::createUuid();
const QString today = ShootDay::today();

KnownCard queued(const QString& roll, PipelineStage stage, CardKind kind = CardKind::video) {
    const auto item = std::make_shared<CardItem>(u"/media/"_s + roll, std::nullopt);
    item->change([&](CardState& card) {
        card.stage = stage;
        card.prepared.emplace().plan = {.letter = roll.left(1), .roll = roll, .fingerprint = roll};
        card.prepared->plan.card.kind = kind;
    });
    return {.item = item};
}

// The time counts backwards: a smaller secondsAgo means a newer copy.
KnownCard copied(const QString& roll, double secondsAgo, CardSituation situation = CardSituation::safe) {
    return {.record = CardRecord{.projectID = project,
                                 .roll = roll,
                                 .day = today,
                                 .createdAt = currentDate() - std::chrono::duration<double>(secondsAgo)},
            .standing = {situation}};
}

// The lists hold different types, so the first of name(), roll() or a plain roll member that
// compiles is taken.
template <class List>
QStringList rolls(const List& cards) {
    QStringList rolls;
    for (const auto& card : cards) {
        if constexpr (requires { card.name(); })
            rolls += card.name();
        else if constexpr (requires { card.roll(); })
            rolls += card.roll();
        else
            rolls += card.roll;
    }
    return rolls;
}

}  // namespace

TEST(TodayCards, ListsCardsInTheOrderInWhichTheyStart) {
    const TodayCards cards =
        todayCards({queued("A003", PipelineStage::waiting, CardKind::audio),
                    queued("X", PipelineStage::failed), queued("A002", PipelineStage::waiting)},
                   today, project);
    // Video starts before audio, although A003 was passed first. X has failed, so it is neither
    // running nor ready.
    EXPECT_EQ(rolls(cards.running), (QStringList{"A002", "A003"}));
    EXPECT_EQ(rolls(cards.failed), QStringList{"X"});
    EXPECT_EQ(cards.ready(), 2);
}

TEST(TodayCards, PutsErrorsFirstAndCountsEachCardOnce) {
    KnownCard other = copied("B001", 40);
    other.record->projectID = QUuid::createUuid();
    KnownCard earlier = copied("Z001", 50, CardSituation::incomplete);
    earlier.isEarlier = true;
    const TodayCards cards = todayCards({earlier, other, copied("A001", 30, CardSituation::incomplete),
                                         copied("A002", 20), copied("A003", 10, CardSituation::replaced)},
                                        today, project);
    // A001 leads because it is incomplete, though A002 and A003 are newer. The others follow from
    // new to old: 10, 20 and 40 seconds.
    EXPECT_EQ(rolls(cards.done), (QStringList{"A001", "A003", "A002", "B001"}));
    // B001 belongs to another project and A003 was replaced, so both are listed but not counted.
    EXPECT_EQ(rolls(cards.counted), (QStringList{"A001", "A002"}));
    EXPECT_EQ(rolls(cards.open), QStringList{"Z001"}) << "nothing was done about it today";
}
