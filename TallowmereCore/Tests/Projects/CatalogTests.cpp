/*
 * Checks the catalog's lookups by fixed examples: the search keys a codec or colour name yields,
 * the label of a resolution and the maker of a camera.
 */
#include "Projects/Catalog.h"

#include <gtest/gtest.h>

namespace {

TEST(Catalog, FindsKeys) {
    EXPECT_EQ(Catalog::codecKeys("XAVC"), QStringList({"avc", "h.264", "h264", "avc1", "xavc"}));
    EXPECT_EQ(Catalog::codecKeys("H.265"), QStringList({"hevc", "h.265", "h265", "hvc1", "hev1"}));
    EXPECT_EQ(Catalog::codecKeys("ProRes 422 HQ"), QStringList({"prores 422 hq", "apch"}));
    // A codec the catalog does not know still gives one key, its own name in lower case.
    EXPECT_EQ(Catalog::codecKeys("Foo"), QStringList{"foo"});
    EXPECT_EQ(Catalog::colorKeys("LogC3 / AWG3"), QStringList({"logc3", "logc"}));
    EXPECT_EQ(Catalog::colorKeys("S-Log3 / S-Gamut3"), QStringList{"s-log3"});
    EXPECT_EQ(Catalog::colorKeys("S-Cinetone"), QStringList{"s-cinetone"});
    EXPECT_EQ(Catalog::resolutionLabel("4608x3164"), "ALEXA 35 4.6K 4608 × 3164");
    // An unknown size comes back as it was passed.
    EXPECT_EQ(Catalog::resolutionLabel("1234x567"), "1234x567");
}

TEST(Catalog, FindsMakers) {
    EXPECT_EQ(Catalog::makers().size(), 12);
    EXPECT_EQ(Catalog::videoMakers().size(), 10);
    EXPECT_EQ(Catalog::videoMakers().last().name, "GoPro");
    EXPECT_EQ(Catalog::makerOfCamera("FX6"), "Sony");
    EXPECT_EQ(Catalog::makerOfCamera("833"), "Sound Devices");
    // Case counts in this lookup, so "fx6" finds no maker.
    EXPECT_FALSE(Catalog::makerOfCamera("fx6"));
}

}  // namespace
