#include "Today/TodayCards.h"

#include <gtest/gtest.h>

namespace {

CardState card(const QString& roll, CardKind kind = CardKind::video) {
    CardState card;
    card.stage = PipelineStage::waiting;
    card.prepared.emplace().plan = {.letter = roll.left(1), .roll = roll, .fingerprint = roll};
    card.prepared->plan.card.kind = kind;
    return card;
}

CardRecord record(const QString& roll, double seconds, CardStatus status = CardStatus::verified) {
    return {.fingerprint = roll, .roll = roll, .createdAt = dateFromSeconds(seconds), .status = status};
}

template <class List>
QStringList rolls(const List& cards) {
    QStringList rolls;
    for (const auto& card : cards) {
        if constexpr (requires { card.roll(); })
            rolls += card.roll();
        else
            rolls += card.roll;
    }
    return rolls;
}

}  // namespace

TEST(TodayCards, ListsCardsInTheOrderInWhichTheyStart) {
    CardState unknown, broken;
    unknown.stage = PipelineStage::detected;
    broken.stage = PipelineStage::failed;
    CardState queued = card("B001");
    queued.queued = true;
    const TodayCards cards =
        todayCards({card("A003", CardKind::audio), unknown, queued, broken, card("A002")}, {});
    EXPECT_EQ(rolls(cards.running), (QStringList{"A002", "B001", "A003", "–"}));
    EXPECT_EQ(cards.failed.size(), 1);
    EXPECT_EQ(cards.ready(), 2);
}

TEST(TodayCards, ShowsNoCardTwice) {
    const CardRecord before = record("A001", 1, CardStatus::partial), after = record("A002", 2);
    CardState resumed = card("A001"), writesReports = card("A002"), again = card("A003");
    resumed.prepared->plan.resumed.emplace();
    resumed.prepared->plan.previous = before;
    writesReports.stage = PipelineStage::reports;
    // A card that came back stays listed until it is copied again.
    again.prepared->plan.previous = record("A003", 3);

    const QList<RecordOnToday> records{
        {before}, {after}, {*again.prepared->plan.previous}, {record("A004", 4, CardStatus::copying)}};
    EXPECT_EQ(rolls(todayCards({resumed, writesReports, again}, records).done), QStringList{"A003"});
    writesReports.stage = PipelineStage::done;
    resumed.stage = PipelineStage::cancelled;
    EXPECT_EQ(rolls(todayCards({resumed, writesReports}, records).done),
              (QStringList{"A003", "A002", "A001"}));
}

TEST(TodayCards, PutsErrorsFirstAndCountsEachCardOnce) {
    // A card of another project is listed while it is in a reader, but does not count for this one.
    const TodayCards cards = todayCards({}, {{.record = record("B001", 0), .isOfToday = false},
                                             {.record = record("A001", 1), .hasError = true},
                                             {.record = record("A002", 2)},
                                             {.record = record("A003", 3), .isReplaced = true}});
    EXPECT_EQ(rolls(cards.done), (QStringList{"A001", "A003", "A002", "B001"}));
    EXPECT_EQ(rolls(cards.counted), (QStringList{"A001", "A002"}));
}
