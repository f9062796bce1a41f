/*
 * Builds the report of one shooting day from card records in memory and checks its cards,
 * problems, missing rolls and green badge. Tests fill the shared records through add() and change
 * single fields by the reference it returns. build() reads the records as they stand at that
 * moment, so later changes need another build().
 */
#include "Reports/DayReport.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"
#include "Reports/ReportHTML.h"
#include "Support/IssueCode.h"

namespace {

const QString today = "2026-12-31";

struct DayReportTests : testing::Test {
    Project project{"P"};
    QList<CardRecord> records;

    // The defaults describe a card that counts as safe. The reference points into records, and a
    // further add() may move the list's storage, so use it before adding again.
    CardRecord& add(const QString& roll, const QString& camera = "A-Cam") {
        CardRecord card{.projectID = project.id,
                        .cameraName = camera,
                        .roll = roll,
                        .day = today,
                        .dayNumber = 4,
                        .status = CardStatus::verified,
                        .secondReadDone = true};
        card.copies = {{.volumeName = "A", .physicalIdentity = "a"},
                       {.volumeName = "B", .physicalIdentity = "b"}};
        return records.emplaceBack(card);
    }
    DayReport build(const std::optional<DayPlan>& plan = std::nullopt) const {
        return DayReport::build(project, today, records, plan, {}, std::nullopt, currentDate());
    }
};

}  // namespace

TEST_F(DayReportTests, FindsGapsInTheRolls) {
    // Gaps are counted for each letter, between the lowest and highest roll present: B010 and B012
    // miss B011, but not B001 to B009. A005_B still counts as A005. Were a001, A01 or the Arabic
    // digits read as roll 1, A002 would be missing too.
    struct Case {
        QStringList rolls;
        QList<QString> missing;
    };
    const Case cases[] = {
        {{"A001", "A002", "A004", "B010", "B012"}, {"A003", "B011"}},
        {{"A001", "B001", "C002"}, {}},
        {{"A005_B", "A003", "X-Cam_001", "a001", "A01"}, {"A004"}},
        {{"A٠٠١", "A003"}, {}},
    };
    for (const Case& one : cases) {
        records.clear();
        for (const QString& roll : one.rolls) add(roll);
        EXPECT_EQ(build().missingRolls, one.missing);
    }
}

TEST_F(DayReportTests, MissesNoRollOfTheDaysBefore) {
    add("A005");
    add("A007");
    CardRecord& before = add("A001");
    before.day = "2026-12-29";
    before.createdAt = ShootDay::date(before.day);
    before.furtherDays = {today};
    // The older card is listed because today is among its further days, yet its A001 opens no gap
    // from A002 to A004.
    EXPECT_EQ(build().cards.size(), 3);
    EXPECT_EQ(build().missingRolls, QList<QString>{"A006"});
    // Its copy was stopped, and made again as A007.
    EXPECT_TRUE(DayReport::build(project, today, records, {}, {}, {}, currentDate(), {"A006"})
                    .missingRolls.isEmpty());
}

TEST_F(DayReportTests, TakesTheDaysCardsWithTheirProblems) {
    add("A002", "B-Cam");
    add("A001").issues = {Issue(Severity::info, "copy-resumed", {}), Issue(Severity::warning, "clip-gap", {}),
                          Issue(Severity::error, "still-mismatch", {}, "clip.mov")};
    records[1].copies << VerifiedCopy{.volumeName = "C", .lostAt = currentDate()};
    add("A003").day = "2026-12-30";
    add("A003").projectID = QUuid::createUuid();
    project.destinations = {{.name = "A", .location = "old"}, {.name = "A", .location = "safe"}};
    const DayReport report = build();
    // Sorting by roll puts A001 first though it was added second. The info issue and the lost copy
    // C are dropped, and an issue without a path takes the roll as its path. Of two destinations
    // with one name, the later location stays.
    ASSERT_EQ(report.cards.size(), 2);
    EXPECT_EQ(report.cards[0].roll, "A001");
    EXPECT_EQ(report.cards[0].copies, QList<QString>({"A", "B"}));
    ASSERT_EQ(report.issues.size(), 2);
    EXPECT_EQ(report.issues[0].path, "A001");
    EXPECT_EQ(report.issues[1].path, "clip.mov");
    EXPECT_EQ(report.dayNumber, 4);
    EXPECT_EQ(report.drives, (QMap<QString, QString>{{"A", "safe"}}));

    records.clear();
    const DayReport empty = build(DayPlan{.day = today, .entries = {{.label = "A-Cam", .expectedCards = 2}}});
    EXPECT_EQ(empty.dayNumber, 1);
    EXPECT_EQ(empty.plan.at(0).missing, 2);
    EXPECT_EQ(empty.planComplete, false);
}

// The one sentence that everybody reads.
TEST_F(DayReportTests, SaysWhetherEverythingIsSafe) {
    const auto isGood = [](const DayReport& report) {
        return ReportHTML::day(report).contains("badge ok\">✓ Alle Karten doppelt gesichert");
    };
    EXPECT_FALSE(isGood(build()));
    add("A001");
    DayReport report = build();
    EXPECT_TRUE(isGood(report));
    // The drive that is away was checked when it was written.
    report.issues << Issue(Severity::warning, "dayclose-offline", {});
    EXPECT_TRUE(isGood(report));
    report.issues << Issue(Severity::error, "dayclose-mhl", {});
    EXPECT_FALSE(isGood(report));
    // A001 and A003 leave A002 open, which alone takes the badge away until the card is renamed.
    add("A003");
    EXPECT_FALSE(isGood(build()));
    records.last().roll = "A002";
    EXPECT_TRUE(isGood(build()));
    records.last().secondReadDone = false;
    EXPECT_FALSE(isGood(build()));
}
