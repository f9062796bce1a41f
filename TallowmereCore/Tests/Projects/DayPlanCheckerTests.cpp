/*
 * Lays the cards of one shooting day against the devices in its plan and checks where each card
 * lands. Two helpers build records and plans for one fixed date, and DayPlanChecker::check() turns
 * them into a line for each planned device plus a list of cards that fit none. The user's
 * messages, the totals and the verdict on the day are all read from that one result.
 */
#include "Projects/DayPlanChecker.h"

#include <gtest/gtest.h>

#include "Support/ISO8601.h"

namespace {

const QString today = "2026-05-04";

CardRecord card(const QString& roll, CardFamily family, const QString& letter = {},
                std::optional<QString> model = std::nullopt, CardStatus status = CardStatus::verified) {
    CardRecord record;
    record.roll = roll;
    record.family = family;
    record.letter = letter;
    record.model = model;
    record.status = status;
    record.day = today;
    return record;
}

DayPlan plan(const QList<DayPlanEntry>& entries) {
    return {.day = today, .entries = entries};
}

TEST(DayPlanChecker, FindsTheDeviceOfEachCard) {
    const auto status = DayPlanChecker::check(
        plan({{.kind = DeviceKind::camera,
               .label = "A-Cam",
               .letter = "A",
               .model = "fx6",
               .expectedCards = 2},
              {.kind = DeviceKind::camera, .label = "B-Cam", .letter = "B", .expectedCards = 2},
              {.kind = DeviceKind::sound, .label = "Ton 1", .expectedCards = 1},
              {.kind = DeviceKind::sound, .label = "Ton 2", .expectedCards = 1},
              {.kind = DeviceKind::actionCam, .label = "GoPro 2", .expectedCards = 1},
              {.kind = DeviceKind::drone, .label = "GoPro", .expectedCards = 2},
              {.kind = DeviceKind::photo, .label = "Foto", .expectedCards = 1}}),
        {card("A003", CardFamily::sonyXDCAM, "A"), card("A001", CardFamily::sonyXDCAM, "A"),
         card("A002", CardFamily::sonyXDCAM, "A"),  // the letter counts, however full the entry is
         card("C001", CardFamily::sonyXDCAM, "C", "ILME-FX6"),  // the model
         card("C002", CardFamily::red, "C", ""),                // nothing fits
         card("T001", CardFamily::sound), card("T002", CardFamily::sound), card("T003", CardFamily::sound),
         card("X001", CardFamily::dji, "", "Osmo Action 5 Pro"),
         card("X002", CardFamily::dji, "", "Mavic 3 Pro"), card("X003", CardFamily::dji),
         card("X004", CardFamily::unknown),
         card("F001", CardFamily::photo, "", std::nullopt, CardStatus::copying)});

    QList<QList<QString>> copied;
    for (const auto& line : status.lines) copied.append(line.copied);
    // Cards come out sorted by roll, although A003 was passed first. With both sound entries full,
    // T003 goes back to the first one. X003 has no model and lands with the drone, which expects
    // two.
    EXPECT_EQ(copied, (QList<QList<QString>>{{"A001", "A002", "A003", "C001"},
                                             {},
                                             {"T001", "T003"},
                                             {"T002"},
                                             {"X001"},
                                             {"X002", "X003"},
                                             {}}));
    EXPECT_EQ(status.lines[4].entry.label, "Action Cam 2");
    EXPECT_EQ(status.lines[5].entry.label, "GoPro");
    // A card still being copied belongs to its device but does not count as backed up, so the
    // message for Foto says 0 of 1.
    EXPECT_EQ(status.lines[6].pending, QList<QString>{"F001"});
    EXPECT_EQ(status.unexpected.size(), 2);
    // Both totals are 10, because three surplus cards on A-Cam and Ton 1 balance the three that
    // B-Cam and Foto lack. The lines are judged one by one, so equal totals do not complete the
    // day.
    EXPECT_FALSE(status.complete());
    EXPECT_EQ(status.copiedCount(), 10);
    EXPECT_EQ(status.expectedCount(), 10);

    QStringList messages;
    for (const Issue& issue : status.issues()) messages << issue.message.en;
    // Surplus cards raise no message. The brackets hold the model, which is empty for C002; X004
    // has none, so its family is named.
    EXPECT_EQ(messages, QStringList({"B-Cam: 0 of 2 cards backed up, 2 missing.",
                                     "Foto: 0 of 1 cards backed up, 1 missing.",
                                     "Card C002 () was not in the day plan.",
                                     "Card X004 (Unbekannt) was not in the day plan."}));
    EXPECT_TRUE(DayPlanChecker::check(plan({}), {card("A001", CardFamily::red)}).complete());
}

TEST(DayPlanChecker, TheDayEndsAtSixInTheMorning) {
    const QTimeZone berlin("Europe/Berlin");
    CardRecord late = card("A001", CardFamily::red);
    // Both records carry the 5th, so it takes the time of creation to bring one into the plan of
    // the 4th. As that plan is empty, the unexpected list shows which cards were taken into the
    // day.
    late.day = "2026-05-05";
    late.createdAt = *ISO8601::parse("2026-05-05T05:59:59+02:00");
    CardRecord next = late;
    next.createdAt = *ISO8601::parse("2026-05-05T06:00:00+02:00");
    const auto status = DayPlanChecker::check(plan({}), {late, next}, berlin);
    EXPECT_EQ(status.unexpected, QList<CardRecord>{late});
}

}  // namespace
