/*
 * Writes generations with MHLWriter under a fixed clock and time zone, so the XML can be compared
 * as text. Further tests read the result back through MHLChain and MHLReader, to show that
 * numbering goes on and that names survive the round trip. Where writing has to fail, they also
 * look at the disk, because a refused list must leave nothing behind. The fixture makes the root
 * before each test, since the writer does not create one.
 */
#include "MHL/MHLWriter.h"

#include <gtest/gtest.h>

#include <QFileInfo>

#include "Hashing/C4.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLReader.h"
#include "Support/ISO8601.h"
#include "Support/TMError.h"

namespace {

const MHLCreator creator{"Vasterline", "1.0", "Ann & Bob", std::nullopt, "", "studio.local"};

// value() throws if the text is no date, so a typing error ends the test instead of passing as an
// empty date.
Date at(const char* text) {
    return ISO8601::parse(text).value();
}

// The hash date is one minute before the clock, so 00:29 in the list is the file's own date and
// 00:30 that of the generation.
MHLWriter::FileInput file(const QString& path, const QMap<HashAlgorithm, QString>& hashes) {
    return {path, 5, at("2024-01-15T08:00:00Z"), hashes, MHLAction::original, at("2024-04-30T22:29:00Z")};
}

class MHLWriterTests : public testing::Test {
protected:
    // Only A gets a modification date, so the path of A/B is written without that attribute.
    QString write(const QList<MHLWriter::FileInput>& files, const QStringList& folders = {},
                  const QStringList& ignore = {}) {
        return MHLWriter{creator, clock, QTimeZone("Europe/Berlin")}.writeGeneration(
            root, files, folders, "transfer", ignore, {{"A", at("2024-01-15T09:00:00Z")}});
    }

    const TemporaryFolder disk;
    // The colon must not reach the name of the list, where it becomes an underscore. This member
    // is built from disk, and lists from this one, so their order of declaration matters.
    const QString root = disk.path("A:001");
    const QString lists = root + "/ascmhl/";
    const FixedClock clock{at("2024-04-30T22:30:00Z")};

    void SetUp() override { TestFiles::make(root, {{"A/"}}); }
};

}  // namespace

TEST_F(MHLWriterTests, WritesAList) {
    // Only md5 exists for both files, so only md5 can give hashes for the folders and the root;
    // the xxh64 of one clip stays with that clip.
    const QString list =
        write({file("A/x.mov", {{HashAlgorithm::md5, "9dd4e461268c8034f5c8564e155c67a6"},
                                {HashAlgorithm::blake3, "left out"}}),
               file("A/B/clip <1>.mov", {{HashAlgorithm::md5, "f6d8b886335927d46fad323c60335d09"},
                                         {HashAlgorithm::xxh64, "0123456789abcdef"}})},
              {"A", "A/B"}, {"ascmhl", "._*"});
    // The name carries UTC, the list local time with the offset of each date.
    EXPECT_EQ(list, lists + "0001_A_001_2024-04-30_223000Z.mhl");
    const QByteArray text = TestFiles::read(list);
    // 22:30 UTC on April 30 is 00:30 on May 1 in Berlin, where summer time adds two hours.
    EXPECT_TRUE(text.startsWith(R"(<?xml version="1.0" encoding="UTF-8"?>
<hashlist version="2.0" xmlns="urn:ASC:MHL:v2.0">
  <creatorinfo>
    <creationdate>2024-05-01T00:30:00+02:00</creationdate>
    <hostname>studio.local</hostname>
    <tool version="1.0">Vasterline</tool>
    <author>Ann &amp; Bob</author>
  </creatorinfo>
  <processinfo>
    <process>transfer</process>
    <roothash>
      <content>
        <md5 hashdate="2024-05-01T00:30:00+02:00">)"))
        << text.constData();
    // The writer adds its own patterns, and "ascmhl" from the caller is not repeated. Entries are
    // sorted by path, not in the order given, and A/B follows directly after its only file. The
    // date from January gets +01:00, unlike the hash dates.
    EXPECT_TRUE(text.contains(R"(
    <ignore>
      <pattern>.DS_Store</pattern>
      <pattern>ascmhl</pattern>
      <pattern>ascmhl/</pattern>
      <pattern>._*</pattern>
    </ignore>
  </processinfo>
  <hashes>
    <hash>
      <path size="5" lastmodificationdate="2024-01-15T09:00:00+01:00">A/B/clip &lt;1&gt;.mov</path>
      <md5 action="original" hashdate="2024-05-01T00:29:00+02:00">f6d8b886335927d46fad323c60335d09</md5>
      <xxh64 action="original" hashdate="2024-05-01T00:29:00+02:00">0123456789abcdef</xxh64>
    </hash>
    <directoryhash>
      <path>A/B</path>
      <content>
        <md5 hashdate="2024-05-01T00:30:00+02:00">2b4dacedaf5f247124c33b1761ffa16e</md5>
      </content>
      <structure>)"))
        << text.constData();
    // A comes after all it contains. The structure hash is cut out of the text itself: 8
    // characters skip the end of the date attribute and 32 are the length of an md5 in hex. This
    // part therefore checks where the hash stands and not its value.
    EXPECT_TRUE(text.endsWith(R"(
    <directoryhash>
      <path lastmodificationdate="2024-01-15T10:00:00+01:00">A</path>
      <content>
        <md5 hashdate="2024-05-01T00:30:00+02:00">431ebc981999d3455e743d447e62e07b</md5>
      </content>
      <structure>
        <md5 hashdate="2024-05-01T00:30:00+02:00">)" +
                              text.mid(text.lastIndexOf("+02:00\">") + 8, 32) + R"(</md5>
      </structure>
    </directoryhash>
  </hashes>
</hashlist>
)")) << text.constData();
    EXPECT_FALSE(text.contains("blake3"));
}

TEST_F(MHLWriterTests, ContinuesTheChain) {
    MHLChain chain;
    // The highest number counts, not the last entry: 9999 gives 10000, while 3 would give 4. Four
    // digits are a minimum width.
    chain.entries = {{9999, "9999_card.mhl", "c4"}, {3, "0003_card.mhl", "c4"}};
    chain.save(lists);
    const QString list = write({});
    EXPECT_TRUE(QFileInfo(list).fileName().startsWith("10000_"));
    const auto entries = MHLChain::load(lists).entries;
    ASSERT_EQ(entries.size(), 3);
    // The chain holds the C4 ID of the list exactly as it lies on disk.
    EXPECT_EQ(entries[2],
              (MHLChain::Entry{10000, QFileInfo(list).fileName(), C4::id(TestFiles::read(list))}));

    // Numbering from 1 again would hide all earlier lists.
    TestFiles::write(lists + "ascmhl_chain.xml", "<ascmhldirectory>");
    EXPECT_THROW(write({}), TMError);
    // The chain file and the one list written above; the refused call has added nothing.
    EXPECT_EQ(TestFiles::listing(lists).size(), 2);
}

// The format knows no empty list, and no folder without checksums.
TEST_F(MHLWriterTests, LeavesOutWhatWouldBeEmpty) {
    const QByteArray none = TestFiles::read(write({}, {"A"}));
    EXPECT_TRUE(none.contains("<pattern>") && !none.contains("<hashes>") && !none.contains("<roothash>"));
    // No algorithm covers both files, so there is nothing to compute a root hash from.
    const QByteArray mixed = TestFiles::read(
        write({file("A/a", {{HashAlgorithm::md5, "00"}}), file("b", {{HashAlgorithm::xxh64, "00"}})}));
    EXPECT_TRUE(mixed.contains("<hash>") && !mixed.contains("<directoryhash>") &&
                !mixed.contains("<roothash>"));
}

TEST_F(MHLWriterTests, AnyFileNameComesBack) {
    // An XML parser turns a plain carriage return into a line feed, and MHLReader trims blanks
    // around a path. The writer has to encode such characters so that they survive both.
    const QStringList names{"Icon\r", " clip ", "tab\tand\nline", "\nline", "& < > \" '", "Ä😀"};
    QList<MHLWriter::FileInput> files;
    for (const QString& name : names) {
        TestFiles::make(root, {{name, 5}});
        files << file(name, {{HashAlgorithm::md5, "00"}});
    }
    QStringList read;
    for (const MHLFileEntry& entry : MHLReader::read(write(files), 1).files) read << entry.path;
    // The list is sorted by path, so both sides are sorted before they are compared.
    read.sort();
    QStringList expected = names;
    expected.sort();
    EXPECT_EQ(read, expected);

    const auto before = TestFiles::listing(root);
    try {
        // XML 1.0 cannot hold this control character, not even as a reference. The error has to
        // name the file, and no list may be started.
        write({file("bad\x01name", {})});
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_TRUE(error.text().en.contains("bad\x01name"));
    }
    EXPECT_EQ(TestFiles::listing(root), before);
}

// An unmounted drive would otherwise become a folder on the system's disk.
TEST_F(MHLWriterTests, MakesNoRoot) {
    const MHLWriter writer{creator, clock, QTimeZone::utc()};
    EXPECT_THROW(writer.writeGeneration(disk.path("gone/A001"), {}, {}, "transfer"), TMError);
    // Looks at the parent, so not even a part of the path may have been created.
    EXPECT_FALSE(QFileInfo::exists(disk.path("gone")));
}
