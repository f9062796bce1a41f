/*
 * Checks ignore patterns against relative paths. A pattern may fit a single name at any depth or
 * the path as a whole, and literal() turns a name into a pattern that fits just this name.
 */
#include "MHL/MHLIgnore.h"

#include <gtest/gtest.h>

#include <clocale>

TEST(MHLIgnore, MatchesNamesAndWholePaths) {
    const struct {
        const char* pattern;
        const char* path;
        bool matches;
    } cases[] = {
        {".DS_Store", "A/B/.DS_Store", true},
        {"._*", "A/._clip.mov", true},
        {"Proxy/", "A/Proxy/clip.mov", true},
        {"Proxy", "A/MyProxy/clip.mov", false},
        {"A*mov", "A/B/clip.mov", true},  // "*" reaches over folders
        {"*.MXF", "clip.mxf", false},
        {"clip?", "clipä", false},  // two bytes
        {"clip??", "clipä", true},
        {"[a-c]lip", "clip", true},
        {"clip\\*", "clip*", true},
        {"clip\\*", "clip1", false},
        {"/", "A", false},
    };
    // "ä" has two bytes in UTF-8. Matching by characters would let "clip?" fit in the second
    // locale, so the same table must hold in both.
    for (const char* language : {"C", "C.UTF-8"}) {
        setlocale(LC_ALL, language);
        for (const auto& test : cases)
            EXPECT_EQ(MHLIgnore::matches(test.pattern, test.path), test.matches)
                << language << ' ' << test.pattern << ' ' << test.path;
    }
    // The locale belongs to the whole process, so later tests would inherit it.
    setlocale(LC_ALL, "C");
    EXPECT_TRUE(MHLIgnore::matches(MHLIgnore::literal("[1]*\\"), "[1]*\\"));
    EXPECT_FALSE(MHLIgnore::matches(MHLIgnore::literal("*"), "clip.mov"));
}
