// What the tray's panel and the question before quitting say.
#include <gtest/gtest.h>

#include "SampleCards.h"
#include "Shell/QuitQuestion.h"
#include "Shell/TrayContent.h"
#include "Support/IssueCode.h"

// The two fields exclude each other: without a countdown there is a word and no seconds, with 7
// left there is "7 s" and no word.
TEST(TrayCard, ShowsWhatIsLeftOfACountdownInPlaceOfAWord) {
    CardState card = SampleCards::waiting();
    EXPECT_EQ(TrayCard::of(card, standingOf(card)).seconds, QString());
    EXPECT_NE(TrayCard::of(card, standingOf(card)).word, QString());
    card.countdown = 7;
    EXPECT_EQ(TrayCard::of(card, standingOf(card)).seconds, u"7 s"_s);
    EXPECT_EQ(TrayCard::of(card, standingOf(card)).word, QString());
}

TEST(TrayCard, MeasuresACopyByItsBytesElseByItsFiles) {
    struct Case {
        CopyProgress progress;
        double copied;
    };
    // In the first case one of two bytes gives 0.5, although 3 of 3 files are done: bytes come
    // first. Without a byte total, 3 of 12 files give 0.25. With no totals at all the result is 1,
    // which also avoids a division by zero. These fractions are exact in a double, so they can be
    // compared directly.
    for (const Case& expected :
         {Case{{.bytesDone = 1, .bytesTotal = 2, .filesDone = 3, .filesTotal = 3}, 0.5},
          Case{{.filesDone = 3, .filesTotal = 12}, 0.25}, Case{{}, 1}}) {
        CardState card = SampleCards::copying();
        card.progress = expected.progress;
        EXPECT_EQ(TrayCard::of(card, standingOf(card)).copied, expected.copied);
    }
    // A card that is not being copied has no share at all, which is different from 0.
    EXPECT_EQ(TrayCard::of(SampleCards::waiting(), standingOf(SampleCards::waiting())).copied, std::nullopt);
}

TEST(QuitQuestion, AsksOnlyWhenSomethingWouldBeInterruptedOrLost) {
    const auto card = std::make_shared<CardItem>(u"/media/set/A001"_s, std::nullopt);
    // The same card is moved from stage to stage. No question becomes an empty title, so the
    // checks below can compare titles alone.
    const auto titleAt = [&](PipelineStage stage, bool otherWork) {
        card->change([&](CardState& state) { state.stage = stage; });
        return QuitQuestion::of({card}, otherWork, {}, {}).value_or(QuitQuestion()).title;
    };
    for (const auto stage : {PipelineStage::detected, PipelineStage::waiting, PipelineStage::done,
                             PipelineStage::failed, PipelineStage::cancelled})
        EXPECT_EQ(titleAt(stage, false), QString());
    const QString copy = titleAt(PipelineStage::preflight, false);
    const QString work = titleAt(PipelineStage::waiting, true);
    EXPECT_NE(copy, QString());
    EXPECT_NE(work, QString());
    EXPECT_NE(copy, work);
    // With a copy and other work at once, the title is that of the copy.
    EXPECT_EQ(titleAt(PipelineStage::reports, true), copy);  // the copy matters more

    const Issue full(Severity::error, "save-failed", {u"Kein Platz."_s, u"No space."_s}, u"/projects.json"_s);
    const Issue lost(Severity::error, "save-failed", {u"Kein Verlauf."_s, u"No history."_s},
                     u"/history.json"_s);
    // The arguments are the cards, whether other work runs, the projects with unsaved edits, and
    // the issues from saving.
    const auto project = QuitQuestion::of({}, false, {u"Film"_s}, {}),
               several = QuitQuestion::of({}, false, {u"Film"_s, u"Serial"_s}, {}),
               file = QuitQuestion::of({}, false, {}, {full, lost}),
               all = QuitQuestion::of({card}, false, {u"Film"_s}, {full});
    ASSERT_TRUE(project && file && all);
    // The lost history is named first, although it was passed second.
    EXPECT_TRUE(file->message.startsWith(lost.message.current() + u' ' + full.message.current()));
    EXPECT_TRUE(project->title.contains(u"Film"_s) && several->message.contains(u"Film, Serial"_s));
    // The card is still in the reports stage from the last titleAt(), so the copy gives the title.
    // The reasons that would be titles on their own move into the message.
    EXPECT_EQ(all->title, copy);
    EXPECT_TRUE(all->message.contains(project->title) && all->message.contains(file->title));
}
