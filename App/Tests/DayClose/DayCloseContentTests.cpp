/*
 * Checks what the day's closing screen says for a given DayCloseState. dayCloseContent is a
 * function of that state, so the tests change a field and compute the content again. They cover
 * warnings about cards, hints for missing reports, when drives may be ejected, and the titles of
 * report files.
 */
#include "DayClose/DayCloseContent.h"

#include <gtest/gtest.h>

#include "SampleCards.h"

TEST(DayCloseContent, SaysWhichCardsAreNotInTheReport) {
    DayCloseState state{.closing = {.step = DayCloser::Step::wrapUp, .day = "2026-12-31"},
                        .cards = {SampleCards::done("A001"), SampleCards::done("A002")}};
    state.verdict.state = CardVisualState::safe;
    EXPECT_TRUE(dayCloseContent(state).wrapUp.warnings.isEmpty());
    // A different day on the card alone causes no warning. One appears after createdAt has been
    // moved by 24 hours as well.
    state.cards[1].day = "2026-03-01";  // the camera's clock was wrong
    EXPECT_TRUE(dayCloseContent(state).wrapUp.warnings.isEmpty());
    state.cards[1].createdAt += std::chrono::hours(24);  // the last card of a night
    ASSERT_EQ(dayCloseContent(state).wrapUp.warnings.size(), 1);
    EXPECT_TRUE(dayCloseContent(state).wrapUp.warnings[0].text.endsWith(": A002"));
}

TEST(DayCloseContent, NobodyIsToldToInsertACardThatIsBeingCopied) {
    DayCloseState state{.cards = {SampleCards::done("A001")}};
    // Without report files the card is listed as lacking a report in all three statuses, but the
    // hint to resume appears for partial alone.
    state.cards[0].reportFiles.clear();
    for (const auto status : {CardStatus::copying, CardStatus::verified}) {  // the report is being written
        state.cards[0].status = status;
        EXPECT_FALSE(dayCloseContent(state).withoutReport.isEmpty());
        EXPECT_TRUE(dayCloseContent(state).resumeHint.isEmpty());
    }
    state.cards[0].status = CardStatus::partial;
    EXPECT_FALSE(dayCloseContent(state).resumeHint.isEmpty());
}

TEST(DayCloseContent, ADayWithoutCardsIsNotTheWholeStory) {
    const DayCloseContent content = dayCloseContent({.openCards = {"A005: left out"}});
    // The card list is empty, yet the open card gets a line of its own after the first one.
    ASSERT_EQ(content.withoutReport.size(), 2);
    EXPECT_EQ(content.withoutReport[1].text, "A005: left out");
    EXPECT_FALSE(content.check.canStart);
}

TEST(DayCloseContent, TheDrivesStayUntilTheEditorsHaveTheirProxies) {
    DayCloseState state{.closing = {.step = DayCloser::Step::wrapUp}};
    EXPECT_TRUE(dayCloseContent(state).wrapUp.canEject);
    // A running handover blocks ejecting, and its log appears as the delivery text.
    state.isHandingOver = true;
    state.handoverLog = "Creating";
    EXPECT_FALSE(dayCloseContent(state).wrapUp.canEject);
    EXPECT_EQ(dayCloseContent(state).end.delivery, "Creating");
}

TEST(DayCloseContent, TellsReportsOfOneNameApart) {
    const QString name = "/Z_Kopierbericht/DT02_2026-03-02_Tagesbericht.pdf";
    const DayCloseState state{.closing = {.step = DayCloser::Step::wrapUp,
                                          .reports = {{"/media/A/Film/Day 1" + name, "A"},
                                                      {"/media/A/Film/Day 2" + name, "A"},
                                                      {"/media/B/Film/Day 2" + name, "B"}}}};
    QStringList places;
    for (const auto& file : dayCloseContent(state).wrapUp.files)
        places << file.title.left(file.title.indexOf(u':'));
    // Drive A holds two reports of the same name, so their folders are added to tell them apart. B
    // holds one, and the drive's name is enough.
    EXPECT_EQ(places, QStringList({"A/Day 1", "A/Day 2", "B"}));
}
