/*
 * Checks the plain text list of cards that is left on a drive: which cards it names, in what
 * order, where it says they lie, and what it says of lost copies. text() is tested by itself with
 * made-up records, write() with folders that stand for drives.
 */
#include "Reports/ContentList.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

// The lower-case "a" at the end matters: a project without a known name is listed by its ID, in
// capitals.
const QUuid film = QUuid::fromString(u"11111111-2222-3333-4444-55555555555a"_s);

CardRecord card(const QString& roll, const QList<VerifiedCopy>& copies) {
    return {.projectID = film,
            .cameraName = "A-Cam",
            .roll = roll,
            .day = "2026-12-31",
            .dayNumber = 3,
            .copies = copies,
            .totalBytes = 1'500'000'000,
            .clipCount = 12};
}

}  // namespace

// The list is for drive "A" with the UUID "uuid". A002 belongs to it by UUID although the volume
// is called "renamed", A010 by its name although the UUID differs. B001 lies only on B and is left
// out. A010 has no path within the volume, so its full path is shown. Its copy on "A2" has the
// same physical identity and is no second place, so "also on" names B alone.
TEST(ContentList, NamesEveryCardOfTheDrive) {
    const VerifiedCopy byName{
        .volumeUUID = "other", .volumeName = "A", .physicalIdentity = "a", .rollPath = "/m/A/r"};
    const VerifiedCopy byUUID{
        .volumeUUID = "uuid", .volumeName = "renamed", .physicalIdentity = "a", .pathInVolume = "P/A002"};
    const VerifiedCopy elsewhere{.volumeName = "B", .physicalIdentity = "b"};
    const VerifiedCopy sameDisk{.volumeName = "A2", .physicalIdentity = "a"};
    const QList<CardRecord> records{card("A010", {elsewhere, byName, sameDisk}), card("A002", {byUUID}),
                                    card("B001", {elsewhere})};
    const QString text = ContentList::text("A", "uuid", records, {{film, "Das Haus"}}, currentDate());
    const QStringList lines = text.split('\n');
    EXPECT_EQ(lines[0], "Vasterline – Inhalt der Platte A");
    // Skips the head. The cards were handed over as A010, A002 and come back sorted by roll;
    // 1'500'000'000 bytes are 1.5 GB in decimal units.
    EXPECT_EQ(
        lines.mid(4),
        QStringList({"Projekt: Das Haus", "  DT03 2026-12-31", "    A002  A-Cam  1.5 GB  12 Clips  P/A002",
                     "    A010  A-Cam  1.5 GB  12 Clips  /m/A/r  (auch auf / also on: B)", "", ""}));
    EXPECT_TRUE(ContentList::text("A", "uuid", records, {}, currentDate())
                    .contains("Projekt: 11111111-2222-3333-4444-55555555555A\n"));
    EXPECT_TRUE(ContentList::text("C", {}, records, {}, currentDate())
                    .endsWith("\n\n(noch keine Karten / no cards yet)\n"));
}

// Both copies are lost. Under the same UUID the card stays listed with a note, and B is not
// offered as another place. Under a new UUID the drive has been erased since, and the matching
// name alone must not bring the lost copy back.
TEST(ContentList, NamesNoCopyThatIsGoneAsIfItWereThere) {
    VerifiedCopy here{
        .volumeUUID = "uuid", .volumeName = "A", .physicalIdentity = "a", .pathInVolume = "P/A001"};
    VerifiedCopy other{.volumeUUID = "other", .volumeName = "B", .physicalIdentity = "b"};
    here.lostAt = other.lostAt = currentDate();
    const auto list = [&](const QString& uuid) {
        return ContentList::text("A", uuid, {card("A001", {here, other})}, {}, currentDate());
    };
    EXPECT_TRUE(list("uuid").contains("P/A001  (Dateien fehlen / files are missing)\n"));
    EXPECT_TRUE(list("erased since").endsWith("(noch keine Karten / no cards yet)\n"));
}

// A folder that does not exist makes write() return false. A list under the older name is
// overwritten in place, so a drive never ends up with two lists that contradict each other.
TEST(ContentList, KeepsTheOldFilesName) {
    const TemporaryFolder folder;
    EXPECT_FALSE(ContentList::write(folder.path("missing"), "A", {}, {}, {}));
    EXPECT_TRUE(ContentList::write(folder.path(), "A", {}, {}, {}));
    EXPECT_EQ(TestFiles::listing(folder.path()).keys(), QStringList("Vasterline-Inhalt.txt"));
    const TemporaryFolder old;
    TestFiles::write(old.path("Tallowmere-Inhalt.txt"), "x");
    EXPECT_TRUE(ContentList::write(old.path(), "A", {}, {}, {}));
    EXPECT_EQ(TestFiles::listing(old.path()).keys(), QStringList("Tallowmere-Inhalt.txt"));
    EXPECT_NE(TestFiles::read(old.path("Tallowmere-Inhalt.txt")), "x");
}
