/*
 * Pins down the arithmetic behind a card's progress bar and its remaining time. CardProgress::of
 * turns a stage and a CopyProgress into an overall fraction, an estimate in seconds, a separate
 * share for clip analysis and a phase text. Copying fills the first half of the bar and checking
 * the second. EtaSmoother then steadies an estimate between ticks.
 */
#include "Components/CardProgress.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Components/EtaSmoother.h"

using namespace std::chrono_literals;

namespace {

constexpr quint64 GB = 1'000'000'000;

CardState card(PipelineStage stage, const CopyProgress& progress) {
    CardState card;
    card.stage = stage;
    card.progress = progress;
    return card;
}

}  // namespace

TEST(CardProgress, CountsTheCopyAsOneHalf) {
    const auto progress = CardProgress::of(card(
        PipelineStage::copying, {.bytesDone = 50 * GB, .bytesTotal = 100 * GB, .bytesPerSecond = 200e6}));
    EXPECT_DOUBLE_EQ(progress.fraction, 0.25);
    // 50 GB are left to copy and 100 GB to check: 150 GB at 200 MB/s take 750 s.
    EXPECT_DOUBLE_EQ(progress.secondsLeft.value(), 750);  // the rest, and one pass to check all of it
    // Without any progress the fraction is 0, not undefined.
    EXPECT_EQ(CardProgress::of(CardState()).fraction, 0);
}

TEST(CardProgress, ChecksAsFastAsTheSlowerOfDrivesAndCard) {
    CopyProgress checking{.bytesDone = 80 * GB,
                          .bytesTotal = 100 * GB,
                          .bytesPerSecond = 1e9,
                          .cardBytesDone = 60 * GB,
                          .cardBytesTotal = 100 * GB,
                          .cardBytesPerSecond = 200e6};
    auto progress = CardProgress::of(card(PipelineStage::verifying, checking));
    // The card is behind with 60 of 100 GB, against 80 on the drives. The finished copy gives 0.5
    // and the check 0.5 × 0.6, together 0.8.
    EXPECT_DOUBLE_EQ(progress.fraction, 0.8);
    // The card needs 40 GB at 200 MB/s, which is 200 s; the drives need 20 GB at 1 GB/s, which is
    // 20 s. The longer time counts.
    EXPECT_DOUBLE_EQ(progress.secondsLeft.value(), 200);
    // A rate of 0 gives no estimate for that side, so the drives' 20 s remain. With both rates at
    // 0 there is no estimate at all, rather than a division by zero.
    checking.cardBytesPerSecond = 0;
    EXPECT_DOUBLE_EQ(CardProgress::of(card(PipelineStage::verifying, checking)).secondsLeft.value(), 20);
    checking.bytesPerSecond = 0;
    EXPECT_FALSE(CardProgress::of(card(PipelineStage::verifying, checking)).secondsLeft);
}

// The stages go on after a card was pulled.
TEST(CardProgress, CountsOnlyWhatWasReallyCopiedAndChecked) {
    // The stage may be ahead of the work, so the expected fraction follows the phase and the
    // bytes. Totals of 0 give 0 even at the reports stage, 25 of 100 GB copied give 0.125, and
    // drives checked without the card being read again give 0.5. The phase done gives 1, whatever
    // the file counts say.
    const struct {
        PipelineStage stage;
        CopyProgress progress;
        double expected;
    } cases[] = {{PipelineStage::verifying, {.phase = JobPhase::verifying, .perDestination = {1, 1}}, 0},
                 {PipelineStage::reports, {.phase = JobPhase::verifying, .perDestination = {1, 1}}, 0},
                 {PipelineStage::reports, {.phase = JobPhase::secondRead}, 0},
                 {PipelineStage::reports, {.phase = JobPhase::finalCheck}, 0},
                 {PipelineStage::mhl,
                  {.phase = JobPhase::copying, .bytesDone = 25 * GB, .bytesTotal = 100 * GB},
                  0.125},
                 {PipelineStage::reports,
                  {.phase = JobPhase::verifying,
                   .bytesDone = 100 * GB,
                   .bytesTotal = 100 * GB,
                   .perDestination = {1, 1}},
                  0.5},
                 {PipelineStage::reports,
                  {.phase = JobPhase::secondRead,
                   .bytesDone = 100 * GB,
                   .bytesTotal = 100 * GB,
                   .cardBytesDone = 100 * GB,
                   .cardBytesTotal = 100 * GB},
                  1},
                 {PipelineStage::reports, {.phase = JobPhase::done, .filesDone = 1, .filesTotal = 3}, 1}};
    for (const auto& [stage, progress, expected] : cases) {
        CardState state = card(stage, progress);
        state.prepared = PreparedCard();
        // The scan lists 100 GB, so a progress with totals of 0 belongs to a card that does have
        // something to copy.
        state.prepared->scan.files = {{.relativePath = u"a.mov"_s, .size = 100 * GB}};
        EXPECT_DOUBLE_EQ(CardProgress::of(state).fraction, expected) << int(stage) << int(progress.phase);
    }
}

TEST(CardProgress, ShowsClipChecksApart) {
    const auto progress =
        CardProgress::of(card(PipelineStage::analysing, {.filesDone = 3, .filesTotal = 12}));
    EXPECT_EQ(progress.fraction, 1);
    // 3 of 12 clips are analysed. This share is kept out of the fraction, which is already full.
    EXPECT_EQ(progress.analysis, 0.25);
}

TEST(CardProgress, CallsNoCardBackedUpThatLacksACopy) {
    CardState tested = card(PipelineStage::analysing, {.perDestination = {1, 1}});
    tested.prepared = PreparedCard{.destinations = {{}, {}}};
    const QString whole = CardProgress::of(tested).phase;
    // Two destinations are planned but just one has progress now. The phase text must then lose
    // its beginning and keep its ending.
    tested.progress->perDestination = {1};
    EXPECT_NE(CardProgress::of(tested).phase, whole);
    EXPECT_TRUE(whole.endsWith(CardProgress::of(tested).phase));
}

TEST(EtaSmoother, FollowsOnlyWhatHasDriftedAway) {
    // After one second the shown value has counted down by 1. A target of 101 against 99 is close
    // enough to be ignored, while larger gaps are closed by 35 %: 99 + 0.35 × 21 = 106.35, and 9 −
    // 0.35 × 7 = 6.55.
    const struct {
        double shown, target, expected;
    } cases[] = {{100, 101, 99}, {100, 120, 106.35}, {10, 2, 6.55}};
    for (const auto& [shown, target, expected] : cases) {
        const EtaSmoother::Clock::time_point start{};
        EtaSmoother eta(start);
        eta.tick(shown, start);
        eta.tick(target, start + 1s);
        EXPECT_NEAR(eta.shown().value(), expected, 1e-9);
        // An infinite target clears the shown value, so no stale time stays on screen.
        eta.tick(INFINITY, start + 2s);
        EXPECT_FALSE(eta.shown());
    }
}
