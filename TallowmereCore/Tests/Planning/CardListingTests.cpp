/*
 * Checks which clips are listed for a remembered card: those that were tested if the tests are
 * complete, otherwise those that its list of files shows.
 */
#include "Planning/CardListing.h"

#include <gtest/gtest.h>

namespace {

TEST(CardListing, KnowsTheClipsOfARecord) {
    CardRecord record{.files = {{u"PRIVATE/M4ROOT/CLIP/C0001.MP4"_s, 9},
                                {u"PRIVATE/M4ROOT/CLIP/C0001M01.XML"_s, 1},
                                {u"PRIVATE/M4ROOT/CLIP/C0002.MP4"_s, 9},
                                {u"PRIVATE/M4ROOT/SUB/C0001S03.MP4"_s, 1},
                                {u"PRIVATE/M4ROOT/SUB/C0002S03.MP4"_s, 1}},
                      .clipCount = 2};
    const QStringList clips{u"PRIVATE/M4ROOT/CLIP/C0001.MP4"_s, u"PRIVATE/M4ROOT/CLIP/C0002.MP4"_s};
    EXPECT_EQ(CardListing::clipsOf(record), clips) << "somebody has skipped the tests";
    // One test for two clips is too few, so the list still comes from the files.
    record.clipTests = {{.path = clips[1]}};
    EXPECT_EQ(CardListing::clipsOf(record), clips) << "one took too long";

    // Frames of one folder make one clip, named by its first frame that is not empty: 0000101, as
    // 0000100 has no bytes.
    const CardRecord frames{.files = {{u"A001/Seq/A.0000100.arx"_s, 0},
                                      {u"A001/Seq/A.0000101.arx"_s, 9},
                                      {u"A001/Seq/A.0000102.arx"_s, 9},
                                      {u"A001/Seq2/A.0000100.arx"_s, 9}}};
    EXPECT_EQ(CardListing::clipsOf(frames),
              QStringList({u"A001/Seq/A.0000101.arx"_s, u"A001/Seq2/A.0000100.arx"_s}));

    // All were tested, and their order stays.
    record.clipTests = {{.path = u"c.crm"_s}, {.path = u"a.MXF"_s}};
    EXPECT_EQ(CardListing::clipsOf(record), QStringList({u"c.crm"_s, u"a.MXF"_s}));
}

}  // namespace
