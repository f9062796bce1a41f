/*
 * Checks which card the menu would eject, given the cards in the list and the drives that are
 * connected. A finished card wins over a waiting one, even when the waiting one comes first.
 */
#include "Shell/MenuActions.h"

#include <gtest/gtest.h>

#include "SampleCards.h"

TEST(MenuActions, EjectsOnlyTheCardThatIsMeant) {
    const auto item = [](const VolumeInfo& volume, PipelineStage stage) {
        const auto item = std::make_shared<CardItem>(volume.mountPath, std::nullopt);
        item->change([&](CardState& card) {
            card.volume = volume;
            card.stage = stage;
        });
        return item;
    };
    const VolumeInfo done = SampleCards::drive(u"CARD"_s), waiting = SampleCards::drive(u"WAITS"_s);
    VolumeInfo next = done;  // cards are often named alike
    next.uuid = u"another card"_s;
    const QList<CardItemPtr> items{item(waiting, PipelineStage::waiting), item(next, PipelineStage::copying),
                                   item(done, PipelineStage::done),
                                   item(SampleCards::drive(u"FAILED"_s), PipelineStage::failed)};

    EXPECT_EQ(MenuActions::cardToEject(items, {waiting, done}), done);
    // The drive named like the finished card has another uuid and is still copying, so the waiting
    // one is chosen. Going by the name would eject a card in the middle of its copy.
    EXPECT_EQ(MenuActions::cardToEject(items, {waiting, next}), waiting);
    EXPECT_EQ(MenuActions::cardToEject(items, {next, SampleCards::drive(u"FAILED"_s)}), std::nullopt);
}
