/*
 * Feeds MHLReader with hand-written XML on disk and with generations built in memory, and compares
 * what comes out field by field. A list is first parsed by read(), then history() and
 * fullHistory() put the lists of a folder into the order of their chain, and finally
 * latestHashes() and expectedHashes() fold the generations into one entry per path. The two folds
 * differ in what a failed check does: the first takes the newest value whatever its action, the
 * second holds on to a value that is known to be good.
 */
#include "MHL/MHLReader.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "MHL/MHLChain.h"
#include "Support/ISO8601.h"
#include "Support/TMError.h"

namespace {

// Sequence, name and dates keep their defaults, so among generations built here only the place in
// the list makes one newer than another.
MHLGeneration generation(const QString& process, const QList<MHLFileEntry>& files) {
    MHLGeneration result;
    result.process = process;
    result.files = files;
    return result;
}

MHLHashValue hash(HashAlgorithm algorithm, const QString& value, std::optional<MHLAction> action = {}) {
    return {algorithm, value, action, std::nullopt};
}

constexpr auto md5 = HashAlgorithm::md5;
constexpr auto xxh64 = HashAlgorithm::xxh64;
constexpr auto original = MHLAction::original;
constexpr auto verified = MHLAction::verified;
constexpr auto failed = MHLAction::failed;

}  // namespace

TEST(MHLReader, ReadsListsOfOtherTools) {
    const TemporaryFolder root;
    const QString file = root.path("ascmhl/0001_A.mhl");
    // Elements carry a prefix bound to a foreign namespace, and one attribute is prefixed too, so
    // the reader has to go by local names. The tool's name and the process must come through
    // although the surrounding markup differs from what MHLWriter produces.
    TestFiles::write(file, R"(<m:hashlist version="1.1" xmlns:m="urn:x">
  <m:creatorinfo><m:creationdate>2024-01-02T03:04:05.5Z</m:creationdate><m:hostname>cam</m:hostname>
    <m:tool version="2">camera</m:tool><m:author><m:name>Ann</m:name></m:author></m:creatorinfo>
  <m:hashes>
    <m:hash><m:path size="12" m:lastmodificationdate="2024-01-02T03:04:05+01:00">
        A/clip.mov
      </m:path><m:md5 action="original" hashdate="2024-01-02">ABCD</m:md5><m:sha256>00</m:sha256>
      <m:c4 action="Original">c4AbC</m:c4></m:hash>
    <m:hash><m:md5>00</m:md5></m:hash>
    <m:hash><m:path size="-1"> b </m:path></m:hash>
    <m:directoryhash><m:path>A</m:path><m:content><m:md5>EF</m:md5></m:content></m:directoryhash>
  </m:hashes>
  <m:processinfo><m:process>in-place</m:process><m:roothash><m:structure><m:c4>c4X</m:c4></m:structure>
    </m:roothash><m:ignore><m:pattern>*.tmp</m:pattern><m:pattern>Proxy/</m:pattern></m:ignore></m:processinfo>
</m:hashlist>)");
    // The file exists with one byte, yet the entry expected below has size 0: the size "-1" is not
    // a number the reader accepts, and it does not look at the disk for a better one.
    TestFiles::write(root.path("b"), "b");
    const MHLGeneration read = MHLReader::read(file, 7);
    // The number comes from the caller, not from the 0001 in the file name.
    EXPECT_EQ(read.sequence, 7);
    EXPECT_EQ(read.fileName, "0001_A.mhl");
    EXPECT_EQ(read.creationDate, ISO8601::parse("2024-01-02T03:04:05.5Z"));
    EXPECT_EQ(read.hostname, "cam");
    EXPECT_EQ(read.tool, "camera");
    EXPECT_EQ(read.process, "in-place");
    EXPECT_EQ(read.ignorePatterns, QStringList({"*.tmp", "Proxy/"}));
    // The md5 is lowered to "abcd", but the c4 keeps its case, because case carries meaning in C4
    // IDs. "Original" with a capital is no known action and stays unset, sha256 is left out, and
    // the hash without a path gives no entry. Line breaks and blanks around paths are trimmed, and
    // 03:04:05+01:00 becomes 02:04:05Z.
    EXPECT_EQ(read.files,
              (QList<MHLFileEntry>{{"A/clip.mov",
                                    12,
                                    ISO8601::parse("2024-01-02T02:04:05Z"),
                                    {hash(md5, "abcd", original), hash(HashAlgorithm::c4, "c4AbC")}},
                                   {"b", 0, std::nullopt, {}}}));
    // Content and structure hashes are kept apart: A has only the first, the root only the second
    // and an empty path.
    EXPECT_EQ(read.directories, (QList<MHLDirectoryEntry>{{"A", std::nullopt, {{md5, "ef"}}, {}}}));
    EXPECT_EQ(read.root, (MHLDirectoryEntry{"", std::nullopt, {}, {{HashAlgorithm::c4, "c4X"}}}));

    // Well-formed XML with the wrong root element must throw. ADD_FAILURE catches a reader that
    // returns an empty generation instead.
    TestFiles::write(file, "<ascmhldirectory/>");
    try {
        MHLReader::read(file, 1);
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_EQ(error.text().en, "Not an ASC MHL v2 file: 0001_A.mhl");
    }
}

TEST(MHLReader, TakesTheOrderOfTheChain) {
    const TemporaryFolder root;
    const QString folder = root.path("ascmhl/");
    // Joins number and name, so "10001_A.mhl" stands for sequence 1 of 0001_A.mhl.
    const auto order = [&] {
        QStringList names;
        for (const auto& list : MHLReader::history(root.path()))
            names << QString::number(list.sequence) + list.fileName;
        return names;
    };
    // A folder without lists has an empty history; that is no error.
    EXPECT_EQ(order(), QStringList());
    for (const char* name : {"0002_A.mhl", "0001_A.mhl", "notes.mhl", "x.MHL", "._0001_A.mhl"})
        TestFiles::write(folder + name, "<hashlist/>");
    TestFiles::write(root.path("outside.mhl"), "<hashlist/>");
    // Without a chain the lists are numbered from 1 in the order of their names. The capital
    // suffix, the "._" file and the list outside the ascmhl folder do not count.
    EXPECT_EQ(order(), QStringList({"10001_A.mhl", "20002_A.mhl", "3notes.mhl"}));

    TestFiles::write(folder + "damaged.mhl", "<hashlist>");
    MHLChain chain;
    // Once there is a chain, it decides alone: 0001_A.mhl still lies in the folder but drops out
    // because no entry names it. Entries are sorted by their number, and a path that leads out of
    // the folder is not followed.
    chain.entries = {{3, "0002_A.mhl", ""},
                     {1, "notes.mhl", ""},
                     {2, "damaged.mhl", ""},
                     {4, "../outside.mhl", ""},
                     {5, "gone.mhl", ""}};
    chain.save(folder);
    // Numbers are taken from the chain and not closed up: 2 belongs to the damaged list, so
    // 0002_A.mhl keeps 3.
    EXPECT_EQ(order(), QStringList({"1notes.mhl", "30002_A.mhl"}));
    EXPECT_EQ(MHLReader::fullHistory(root.path()).unreadable, QStringList({"damaged.mhl"}));

    // A broken chain must throw. Falling back to the order of names would bring back lists in an
    // order nobody recorded.
    TestFiles::write(folder + "ascmhl_chain.xml", "<ascmhldirectory>");
    EXPECT_THROW(MHLReader::history(root.path()), TMError);
}

TEST(MHLReader, FoldsTheNewestHashes) {
    // The same name in another Unicode form. Both spellings have to meet under one key, or the
    // file would show up twice.
    const QString decomposed = QString("Ä").normalized(QString::NormalizationForm_D);
    const auto date = ISO8601::parse("2024-01-01T00:00:00Z");
    const auto entries = MHLReader::latestHashes(
        {generation("transfer", {{"A", 1, date, {hash(md5, "x"), hash(xxh64, "y")}}, {"Ä", 1, date, {}}}),
         generation("in-place", {{"A", 0, std::nullopt, {hash(md5, "z", failed)}},
                                 {decomposed, 2, std::nullopt, {hash(md5, "n")}}})});
    ASSERT_EQ(entries.size(), 2);
    // The newer size wins even when it is 0, while the missing date leaves the older one in place.
    // The md5 is replaced and moves behind the xxh64, which the second list does not mention.
    EXPECT_EQ(entries["A"], (MHLFileEntry{"A", 0, date, {hash(xxh64, "y"), hash(md5, "z", failed)}}));
    // The path keeps the spelling of the first list, though size and hash come from the second.
    EXPECT_EQ(entries[MHLReader::key(decomposed)], (MHLFileEntry{"Ä", 2, date, {hash(md5, "n")}}));
}

TEST(MHLReader, FollowsRenamedFiles) {
    const TemporaryFolder root;
    const QString file = root.path("ascmhl/0002_A.mhl");
    // A and B have swapped names. Their old entries must be looked up as they stood before this
    // list; applied one after the other, the first rename would overwrite A before B could take
    // over its history.
    TestFiles::write(file, R"(<hashlist><hashes>
  <hash><path size="1">A</path><xxh64 action="verified">b</xxh64><previousPath>B</previousPath></hash>
  <hash><path size="1">B</path><xxh64 action="verified">a</xxh64><previousPath>A</previousPath></hash>
  <hash><path size="1">new</path><xxh64 action="verified">c</xxh64><previousPath>old</previousPath></hash>
</hashes><processinfo><process>in-place</process></processinfo></hashlist>)");
    const QList<MHLGeneration> lists{generation("transfer", {{"A", 1, {}, {hash(md5, "A"), hash(xxh64, "a")}},
                                                             {"B", 1, {}, {hash(xxh64, "b")}},
                                                             {"old", 1, {}, {hash(xxh64, "c")}}}),
                                     MHLReader::read(file, 2)};
    for (const auto& entries : {MHLReader::expectedHashes(lists), MHLReader::latestHashes(lists)}) {
        EXPECT_EQ(entries.keys(), QStringList({"A", "B", "new"}));
        EXPECT_EQ(entries["A"].hash(xxh64), "b");
        // The second list has no md5 at all, so this value can only have moved here from the old
        // entry of A.
        EXPECT_EQ(entries["B"].hash(md5), "A");
    }
}

TEST(MHLReader, AFailedCheckDoesNotReplaceWhatIsExpected) {
    const auto fileAfter = [](const QList<MHLGeneration>& generations) {
        return MHLReader::expectedHashes(generations).value("A");
    };
    const MHLGeneration copy = generation("transfer", {{"A", 9, {}, {hash(md5, "good", original)}}});
    const auto check = [](const MHLHashValue& value, quint64 size) {
        return generation("in-place", {{"A", size, {}, {value}}});
    };
    const MHLFileEntry good{"A", 9, {}, {hash(md5, "good", original)}};
    // The size stays 9 as well: nothing from a failed check may reach the expected entry.
    EXPECT_EQ(fileAfter({copy, check(hash(md5, "bad", failed), 8)}), good);
    // The same goes for an algorithm that had no value before; it is not added beside the md5.
    EXPECT_EQ(fileAfter({copy, check(hash(xxh64, "bad", failed), 8)}), good);
    // What else was worked out from the damaged file is no better.
    EXPECT_EQ(
        fileAfter(
            {copy, generation("in-place",
                              {{"A", 8, {}, {hash(md5, "bad", failed), hash(xxh64, "bad", original)}}})}),
        good);
    // A later copy is what lies there, also where the card's own list said something else.
    EXPECT_EQ(fileAfter({check(hash(xxh64, "card", original), 9),
                         generation("transfer", {{"A", 8, {}, {hash(md5, "new", failed)}}})}),
              (MHLFileEntry{"A", 8, {}, {hash(md5, "new", failed)}}));
    // Better than nothing, until a good one comes.
    EXPECT_EQ(fileAfter({check(hash(md5, "bad", failed), 8)}).hash(md5), "bad");
    // A good value replaces a failed one, but not the other way round: bad, ok, bad ends with
    // "ok".
    EXPECT_EQ(fileAfter({check(hash(md5, "bad", failed), 8), check(hash(md5, "ok", verified), 9),
                         check(hash(md5, "bad", failed), 8)})
                  .hash(md5),
              "ok");
    // The failed xxh64 goes entirely once a good entry arrives, instead of staying next to the
    // md5.
    EXPECT_EQ(fileAfter({check(hash(xxh64, "bad", failed), 8), check(hash(md5, "good", original), 9)}), good);
}
