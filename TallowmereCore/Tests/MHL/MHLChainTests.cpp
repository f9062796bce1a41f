/*
 * Checks the chain file of an ascmhl folder, which names each hash list with its number and C4 ID,
 * and the escaping of text for XML. Chains are saved and loaded again, loaded from handwritten or
 * broken files, and compared with the lists that really lie in the folder.
 */
#include "MHL/MHLChain.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Hashing/C4.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "MHL/XMLOut.h"
#include "Support/TMError.h"

TEST(MHLChain, KeepsItsEntriesAndSortsWhatItWrites) {
    const TemporaryFolder root;
    const QString folder = root.path("ascmhl");
    // A folder that does not exist gives an empty chain, unlike a chain file that exists but
    // cannot be read.
    EXPECT_TRUE(MHLChain::load(folder).entries.isEmpty());

    MHLChain chain;
    chain.entries = {{2, "0002_B.mhl", "c4b"}, {1, "0001_<A>.mhl", "c4a"}, {2, "again.mhl", "c4c"}};
    chain.save(folder);
    const auto read = MHLChain::load(folder).entries;
    // Sorting goes by number and keeps the order of equal numbers, so "0002_B.mhl" stays before
    // "again.mhl". The chain in memory keeps its own order, or these indexes would not fit.
    EXPECT_EQ(read, (QList<MHLChain::Entry>{chain.entries[1], chain.entries[0], chain.entries[2]}));

    // Prefixes of element names are ignored and blanks around a path are cut off. A number that is
    // malformed or negative becomes 0, but its entry is kept.
    TestFiles::write(folder + "/ascmhl_chain.xml",
                     "<d><x:hashlist sequencenr='+3'><path> a </path></x:hashlist>"
                     "<hashlist sequencenr='4b'/><hashlist sequencenr='-9223372036854775808'/></d>");
    EXPECT_EQ(MHLChain::load(folder).entries,
              (QList<MHLChain::Entry>{{3, "a", ""}, {0, "", ""}, {0, "", ""}}));
}

// Taken for empty, it would hide all earlier lists.
TEST(MHLChain, AChainFileThatCannotBeReadIsAnError) {
    const TemporaryFolder folder;
    const QString file = folder.path("ascmhl_chain.xml");
    for (const QByteArray& content : {QByteArray(), QByteArray("<ascmhldirectory><hashlist>")}) {
        TestFiles::write(file, content);
        EXPECT_THROW(MHLChain::load(folder.path()), TMError);
    }
    unlink(qPrintable(file));
    // A folder in the place of the file exists but cannot be read as one, and must not pass for a
    // missing chain.
    ASSERT_EQ(mkdir(qPrintable(file), 0755), 0);
    EXPECT_THROW(MHLChain::load(folder.path()), TMError);
}

TEST(MHLChain, FindsChangedAndMissingLists) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("ascmhl/good.mhl"), "good");
    TestFiles::write(folder.path("ascmhl/changed.mhl"), "changed");
    TestFiles::write(folder.path("outside.mhl"), "good");
    ASSERT_EQ(symlink("../outside.mhl", qPrintable(folder.path("ascmhl/link.mhl"))), 0);
    ASSERT_EQ(mkfifo(qPrintable(folder.path("ascmhl/pipe.mhl")), 0644), 0);
    MHLChain chain;
    // Each entry carries the C4 ID of "good". The outside file and the link lead to that very
    // content and are still reported as missing, since a list has to be a regular file in the
    // folder itself. Opening the pipe for reading could block for want of a writer.
    for (const char* name :
         {"good.mhl", "changed.mhl", "gone.mhl", "../outside.mhl", "link.mhl", "pipe.mhl", ""})
        chain.entries << MHLChain::Entry{1, name, C4::id("good")};
    EXPECT_EQ(chain.verify(folder.path("ascmhl")),
              QStringList({"c4 mismatch changed.mhl", "missing gone.mhl", "missing ../outside.mhl",
                           "missing link.mhl", "missing pipe.mhl", "missing "}));
}

TEST(XMLOut, WritesWhatAReaderGivesBack) {
    // Tabs and line ends become character references, because an XML parser would otherwise turn
    // them into blanks in an attribute.
    EXPECT_EQ(XMLOut::escape("&<>\"'&amp; ä\t\n\r"), "&amp;&lt;&gt;&quot;&apos;&amp;amp; ä&#9;&#10;&#13;");
    // The control character and the lone surrogate cannot stand in XML, so each becomes U+FFFD,
    // three bytes in UTF-8.
    EXPECT_EQ(XMLOut::escape(QString("a") + QChar(1) + QChar(0xd800)), "a\xef\xbf\xbd\xef\xbf\xbd");
    EXPECT_TRUE(XMLOut::canHold("\t\n\r ä😀"));
    for (const char16_t c : {u'\0', u'\x1f', u'\xd800', u'\xdc00', u'\xffff'})
        EXPECT_FALSE(XMLOut::canHold(QString("a") + QChar(c) + QString("b"))) << int(c);
}
