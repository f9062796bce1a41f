/*
 * Checks the XML reader from both sides: what the tree holds after a good parse, and that broken
 * documents end in a TMError. parse and parseFile build a whole tree, while parseList hands the
 * entries of one list to a callback and leaves them out of the tree it returns.
 */
#include "Support/SimpleXML.h"

#include <gtest/gtest.h>

TEST(SimpleXML, ReadsNamesAttributesAndText) {
    const auto root = SimpleXML::parse(
        "<?xml version='1.0'?><!DOCTYPE r><r xml:lang='de'>  a <x:b c='1'>x  </x:b><b><b>in</b></b>"
        "<![CDATA[hidden]]>&#10;z </r>");
    EXPECT_EQ(root->name, "r");
    // The pieces between the child elements are joined first and trimmed last, so the inner blank
    // and the line feed stay. CDATA adds nothing.
    EXPECT_EQ(root->text, "a \nz");
    EXPECT_EQ(root->attr("lang"), "de");
    EXPECT_EQ(root->attr("ang"), std::nullopt);
    EXPECT_EQ(root->childrenNamed("b").size(), 2);
    // all() goes down the tree in document order: x:b, the outer b, then the b inside it.
    // childrenNamed() stops at the first level.
    ASSERT_EQ(root->all("b").size(), 3);
    EXPECT_EQ(root->all("b")[2]->text, "in");
    EXPECT_EQ(root->first("b")->text, "x");
    EXPECT_EQ(root->first("b")->rawText, "x  ");
    EXPECT_EQ(root->first("b")->parent.lock(), root);
}

TEST(SimpleXML, RefusesBrokenAndHostileDocuments) {
    const QByteArray deep = QByteArray("<a>").repeated(200'000) + QByteArray("</a>").repeated(200'000);
    // Expanded, this is just 3 * 6 * 10 = 180 characters, so it has to be refused without the
    // result being large.
    const QByteArray bomb =
        "<!DOCTYPE r [<!ENTITY a 'aaaaaaaaaa'><!ENTITY b '&a;&a;&a;&a;&a;&a;'>]><r>&b;&b;&b;</r>";
    const QByteArray outside = "<!DOCTYPE r [<!ENTITY x SYSTEM 'file:///etc/hostname'>]><r>&x;</r>";
    for (const QByteArray& text :
         {QByteArray(), QByteArray("<a><b></a>"), QByteArray("<a>"), deep, bomb, outside}) {
        try {
            SimpleXML::parse(text);
            ADD_FAILURE() << text.left(60).toStdString();
        } catch (const TMError& error) {
            EXPECT_TRUE(error.text().en.startsWith("Invalid XML: "));
            EXPECT_TRUE(error.text().de.startsWith("XML ungültig: "));
        }
    }
    EXPECT_THROW(SimpleXML::parseFile("/dev/zero"), TMError);
}

TEST(SimpleXML, HandsOverTheEntriesOfAList) {
    QStringList entries;
    const auto root = SimpleXML::parseList(
        "<r><other><e>no</e></other><list><e a='1'><f>x</f></e><e>y</e></list><list><e>z</e></list></r>",
        "list", [&](const XMLNode& entry) {
            entries << entry.text + (entry.child("f") ? entry.child("f")->text : QString());
        });
    // The second list is not handed over: its z stays in the tree.
    EXPECT_EQ(entries, QStringList({"x", "y"}));
    EXPECT_EQ(root->children.size(), 3);
    EXPECT_TRUE(root->child("list")->children.isEmpty());
    EXPECT_EQ(root->all("e").size(), 2);  // outside the list they are part of the tree
    EXPECT_THROW(SimpleXML::parseList("<r><list><e/></list></r>", "list",
                                      [](const XMLNode&) { throw TMError::cancelled(); }),
                 TMError);
}
