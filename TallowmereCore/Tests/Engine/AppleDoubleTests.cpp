/*
 * Checks which "._" companion files may be deleted beside their originals, and which folders are
 * searched for them. The helpers build such files byte by byte, so that single fields can be
 * wrong. A companion goes only if its content is known to be needless; in doubt it stays. The
 * sweeps are then counted or compared with the listing of what is left.
 */
#include "Engine/AppleDouble.h"

#include <gtest/gtest.h>

#include <QtEndian>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

namespace {

// The format stores its numbers with the highest byte first, whatever the computer does.
QByteArray number16(quint16 value) {
    value = qToBigEndian(value);
    return QByteArray(reinterpret_cast<const char*>(&value), 2);
}
QByteArray number32(quint32 value) {
    value = qToBigEndian(value);
    return QByteArray(reinterpret_cast<const char*>(&value), 4);
}

// With a Finder info of 32 bytes, and the attributes behind it.
QByteArray companion(const QByteArray& attributes = "com.apple.provenance", char label = 0) {
    // The first 26 bytes end with the number of entries, and two entries of 12 bytes follow. The
    // Finder info therefore starts at 26 + 24 = 50, as the second entry says, and the attributes
    // start at 82.
    const QByteArray header = number32(0x00051607) + number32(0x00020000) + QByteArray(16, ' ') +
                              number16(2) + number32(2) + number32(0) + number32(0) + number32(9) +
                              number32(50) + number32(32);
    return header + QByteArray(31, '\0') + label + attributes;
}

class AppleDoubleTests : public testing::Test {
protected:
    // Whether a companion with this content may go.
    bool isNeedless(const QByteArray& content) {
        TestFiles::write(folder.path("clip.mov"), "clip");
        TestFiles::write(folder.path("._clip.mov"), content);
        return AppleDouble::isProvenanceOnly(folder.path("._clip.mov"));
    }

    const TemporaryFolder folder;
};

}  // namespace

TEST_F(AppleDoubleTests, KeepsEveryCompanionThatMayMatter) {
    EXPECT_TRUE(isNeedless(companion()));
    // The length is given because the text begins with a zero byte, which would end it at once.
    EXPECT_TRUE(isNeedless(QByteArray("\0\5\x16\7", 4) + "com.apple.provenance"));
    // Exactly 4096 bytes still pass, and one more does not.
    EXPECT_TRUE(isNeedless(companion() + QByteArray(4096 - companion().size(), ' ')));

    EXPECT_FALSE(isNeedless(companion() + QByteArray(4097 - companion().size(), ' ')));
    EXPECT_FALSE(isNeedless(companion("com.apple.provenance", 6)));  // a colour label
    EXPECT_FALSE(isNeedless(companion("com.apple.provenance com.apple.quarantine")));
    EXPECT_FALSE(isNeedless(companion("com.apple.quarantine")));
    EXPECT_FALSE(isNeedless(companion("")));
    EXPECT_FALSE(isNeedless(""));
    EXPECT_FALSE(isNeedless("\1" + companion().mid(1)));

    // The content is fine here, but no gone.mov lies beside the first, and the second has no name
    // after its prefix.
    TestFiles::write(folder.path("._gone.mov"), companion());
    TestFiles::write(folder.path("._"), companion());
    EXPECT_FALSE(AppleDouble::isProvenanceOnly(folder.path("._gone.mov")));
    EXPECT_FALSE(AppleDouble::isProvenanceOnly(folder.path("._")));
}

TEST_F(AppleDoubleTests, ReadsDamagedTablesWithinTheirBounds) {
    const QByteArray table = companion().left(24);
    const auto finderInfoAt = [&](quint32 offset) {
        return table + number16(0xffff) + number32(9) + number32(offset) + number32(32) +
               QByteArray(32, '\0');
    };
    // The table claims 65535 entries but holds one. The info starts at 24 + 2 + 12 = 38 and ends
    // with the file at 70, so offset 39 reaches one byte too far. With 0xffffffff, a sum in 32
    // bits would wrap around to 31 and seem to fit.
    EXPECT_TRUE(AppleDouble::finderInfoIsEmpty(finderInfoAt(38)));
    EXPECT_FALSE(AppleDouble::finderInfoIsEmpty(finderInfoAt(39)));
    EXPECT_FALSE(AppleDouble::finderInfoIsEmpty(finderInfoAt(0xffffffff)));
    EXPECT_TRUE(AppleDouble::finderInfoIsEmpty(table + number16(0xffff) + number32(9)));
    EXPECT_TRUE(AppleDouble::finderInfoIsEmpty(table));
}

TEST(AppleDouble, SweepsFoldersWithTheirAncestors) {
    NEEDS_DISKS();
    const TestDrive drive({.fileSystem = "exfat"});
    TestFiles::write(drive.path("._DRIVE"), companion());
    for (const QString folder : {"day/roll/", "day/roll/sub/", "day/other/"}) {
        TestFiles::write(drive.path(folder + "clip.mov"), "clip");
        TestFiles::write(drive.path(folder + "._clip.mov"), companion());
    }
    TestFiles::write(drive.path("day/._roll"), companion());
    TestFiles::write(drive.path("._day"), companion());

    EXPECT_EQ(AppleDouble::sweep(drive.path("day/roll"), false), 1);
    // Takes the subfolders too, and the companions of roll and day in the folders above. The
    // neighbour day/other keeps its own, and a missing folder is passed over.
    AppleDouble::tidy({drive.path("day/roll/"), drive.path("missing")});
    EXPECT_EQ(TestFiles::listing(drive.path()).keys(),
              (QStringList{"._DRIVE", "day/", "day/other/", "day/other/._clip.mov", "day/other/clip.mov",
                           "day/roll/", "day/roll/clip.mov", "day/roll/sub/", "day/roll/sub/clip.mov"}));
}

TEST_F(AppleDoubleTests, GoesSixtyFourFoldersDeep) {
    QString path = folder.path();
    for (int depth = 0; depth < 67; ++depth) {
        TestFiles::write(path + "/clip", "clip");
        TestFiles::write(path + "/._clip", companion());
        path += "/d";
    }
    // Of 67 nested folders with one companion each, the first and the 64 below it are swept, and
    // the last two are not.
    EXPECT_EQ(AppleDouble::sweep(folder.path(), true), 65);
}
