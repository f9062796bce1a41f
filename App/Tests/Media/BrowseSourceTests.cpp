/*
 * Hands a mix of volumes to browseSources and checks which ones come back, as what kind, with what
 * flag and in what order.
 */
#include "Model/BrowseSource.h"

#include <gtest/gtest.h>

namespace {

VolumeInfo volume(const QString& name) {
    return {.mountPath = u"/media/user/"_s + name, .name = name, .uuid = name};
}

}  // namespace

TEST(BrowseSources, AreCardsAndDrivesButNotTheComputersOwn) {
    VolumeInfo root = volume(u"root"_s), backups = volume(u"Time Machine"_s), data = volume(u"data"_s);
    root.isRootFileSystem = true;
    backups.isTimeMachine = true;
    data.mountPath = u"/home"_s;
    // SSD is both a destination and a card root, yet comes out as a drive. A10 is known from the
    // queue and A2 from the card roots.
    const auto sources = browseSources({.volumes = {root, backups, data, volume(u"SSD"_s), volume(u"A10"_s),
                                                    volume(u"A2"_s), volume(u"A3"_s)},
                                        .destinations = {u"SSD"_s},
                                        .queue = {u"/media/user/A10"_s},
                                        .cardRoots = {u"/media/user/A2"_s, u"/media/user/SSD"_s}});
    QStringList found;
    for (const BrowseSource& source : sources)
        found << source.volume.name + (source.kind == BrowseSource::Kind::card ? u" card"_s : QString()) +
                     (source.isDestination ? u" destination"_s : QString());
    // Digits count as numbers, 2 before 3 before 10, where plain text order would put A10 first.
    EXPECT_EQ(found, QStringList({"A2 card", "A3", "A10 card", "SSD destination"}));
}
