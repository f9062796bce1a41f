/*
 * Checks which connected drives are offered and how the list of excluded ones changes. Drives are
 * made by one helper that uses the name as uuid too, so the lists of names below can stand for
 * uuids.
 */
#include "Settings/DriveChoice.h"

#include <gtest/gtest.h>

namespace {

VolumeInfo drive(const QString& name) {
    VolumeInfo volume;
    volume.name = name;
    volume.uuid = name;
    volume.mountPath = u"/media/set/"_s + name;
    return volume;
}

}  // namespace

TEST(DriveChoice, ListsWhatPeopleConnectThePossibleOnesFirst) {
    QList<VolumeInfo> volumes{drive(u"b"_s), drive(u"0"_s), drive(u"A"_s), drive(u"inside"_s),
                              drive(u"image"_s)};
    volumes[3].isInternal = true;
    volumes[4].isDiskImage = true;
    volumes << drive(u"elsewhere"_s);
    volumes.last().mountPath = u"/srv/elsewhere"_s;
    QStringList names;
    // The callback gives a reason against "0", which puts it last although it would sort first.
    // The internal drive, the disk image and the one mounted under /srv are left out.
    for (const ConnectedDrive& listed : DriveChoice::connected(volumes, [](const VolumeInfo& volume) {
             return volume.name == u"0"_s ? std::optional(text("Karte", "card")) : std::nullopt;
         }))
        names << listed.volume.name;
    EXPECT_EQ(names, (QStringList{u"A"_s, u"b"_s, u"0"_s}));
}

TEST(DriveChoice, ExcludesADriveOnce) {
    const QList<QString> never{u"A"_s, u"B"_s, u"A"_s};
    // Ticking A removes both of its entries; unticking it leaves a single one at the end. A volume
    // without data changes nothing, not even the duplicate.
    EXPECT_EQ(DriveChoice::excluded(never, drive(u"A"_s), true), QList<QString>{u"B"_s});
    EXPECT_EQ(DriveChoice::excluded(never, drive(u"A"_s), false), (QList<QString>{u"B"_s, u"A"_s}));
    EXPECT_EQ(DriveChoice::excluded(never, VolumeInfo(), false), never);
    EXPECT_TRUE(DriveChoice::of({drive(u"C"_s)}, never).isTicked);
    EXPECT_FALSE(DriveChoice::of({drive(u"A"_s)}, never).isTicked);
}
