/*
 * Checks the warnings TargetCheck gives when the clips of a card differ from the frame rate,
 * resolution, codec or color profile a project asks for. The helpers turn a list of metadata into
 * a card and the resulting issues into lines of code and English text, so one comparison covers
 * wording, count and order.
 */
#include "Planning/TargetCheck.h"

#include <gtest/gtest.h>

namespace {

CardInfo cardOf(const QList<SonyClipMeta>& clips) {
    CardInfo card;
    // Every card gets one clip without metadata, which must not be counted as different in any of
    // the tests.
    card.clips << ClipRef{.name = "without metadata"};
    for (const SonyClipMeta& meta : clips) card.clips << ClipRef{.meta = meta};
    return card;
}

QStringList messages(const CardInfo& card, const TargetValues& targets) {
    QStringList messages;
    for (const Issue& issue : TargetCheck::check(card, targets))
        messages << issue.code + ": " + issue.message.en;
    return messages;
}

TEST(TargetCheck, ComparesFrameRatesAsCamerasWriteThem) {
    struct Case {
        const char* target;
        const char* rate;
        bool matches;
    };
    // Rates are compared as numbers, so 25 equals 25.00. The match is not symmetric: a target of
    // 23.976 accepts the 23.98p that cameras write, but a target of 23.98 does not accept a clip
    // with 23.976.
    const Case cases[] = {
        {"25p", "25p", true},       {"25", "25.00", true},      {"25", "50p", false},
        {"23.976", "23.98p", true}, {"23.98", "23.976", false}, {"23.98", "23.98p", true},
    };
    for (const Case& test : cases) {
        // The first clip has its rate in formatFps beside an unusable captureFps, the second only
        // in captureFps. Both count, which gives the 2 in the message; the empty third does not.
        const CardInfo card =
            cardOf({{.captureFps = "x", .formatFps = test.rate}, {.captureFps = test.rate}, {}});
        EXPECT_EQ(messages(card, {.fps = test.target}),
                  test.matches ? QStringList()
                               : QStringList{u"target-fps: 2 clips differ from %1 fps (%2)."_s.arg(
                                     test.target, test.rate)})
            << test.target;
    }
}

TEST(TargetCheck, WarnsOfOtherPictures) {
    const CardInfo card = cardOf({
        {.videoCodec = "AVC_3840_2160_HP@L51",
         .width = 3840,
         .height = 2160,
         .gamma = "s-log3",
         .primaries = "s-gamut3-cine"},
        {.videoCodec = "other", .width = 3840, .gamma = "s-cinetone"},
        {},
    });
    // The capital X and the spaces in the resolution are understood, as the first clip matches.
    // The second clip has a width but no height and counts as different. The mixed profiles are
    // not listed in clip order, and one without primaries shows its gamma alone.
    EXPECT_EQ(messages(card, {.resolution = "3840 X 2160", .codec = "XAVC", .colorProfile = "S-Log3"}),
              (QStringList{
                  "target-resolution: 1 clips differ from resolution 3840 X 2160.",
                  "target-codec: 1 clips use a codec other than XAVC.",
                  "target-color: 1 clips differ from color profile S-Log3.",
                  "color-mixed: Mixed color profiles on the card: S-Cinetone, S-Log3 / S-Gamut3.Cine.",
              }));
    // The two spellings differ only in case and count as one profile, so the card is not mixed.
    EXPECT_TRUE(messages(cardOf({{.gamma = "hlg3"}, {.gamma = "HLG3"}}), {}).isEmpty());
}

}  // namespace
