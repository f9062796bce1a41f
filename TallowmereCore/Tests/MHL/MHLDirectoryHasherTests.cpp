/*
 * Checks how hashes of folders are computed from the hashes of their files, without touching a
 * disk. compute() takes a map from relative path to hash text and a list of further folders, and
 * returns two hashes for each folder, with the root under the empty path.
 */
#include "MHL/MHLDirectoryHasher.h"

#include <gtest/gtest.h>

#include "Hashing/Hashing.h"

using Hashes = MHLDirectoryHasher::Hashes;

// The expected values were worked out by hand with another MD5 program.
TEST(MHLDirectoryHasher, HashesFoldersFromTheirFiles) {
    const QString noBytes = "d41d8cd98f00b204e9800998ecf8427e";
    // "A" and "A/B" are known from these paths alone. The folder list only has to add those
    // without files, such as "Ä", whose two hashes are both that of no bytes.
    const QMap<QString, QString> files{{"A/B/clip.mov", "f6d8b886335927d46fad323c60335d09"},
                                       {"A/x.mov", "9dd4e461268c8034f5c8564e155c67a6"},
                                       {"top.txt", "b28354b543375bfa94dabaeda722927f"}};
    const QMap<QString, Hashes> expected{
        {"", {"2bcae5d74cadd3d6ca28488892b9211a", "7633f50dbad8d5db6280a24b677e77e4"}},
        {"A", {"431ebc981999d3455e743d447e62e07b", "2121ad6638d58ee02bbda68c6be1ccf2"}},
        {"A/B", {"2b4dacedaf5f247124c33b1761ffa16e", "cc22bf93aaddd95cf273ed7607148ff2"}},
        {"Ä", {noBytes, noBytes}}};
    // "C/D" lies in a folder that nobody knows.
    const auto hashes = MHLDirectoryHasher::compute(files, {"Ä", "", "C/D"}, HashAlgorithm::md5);
    EXPECT_EQ(hashes, expected);

    // The hashes go in as bytes and not as text, so upper case changes nothing. The root is in the
    // result even when the folder list leaves it out.
    auto upperCase = files;
    for (QString& hash : upperCase) hash = hash.toUpper();
    EXPECT_EQ(MHLDirectoryHasher::compute(upperCase, {"Ä"}, HashAlgorithm::md5), expected);
    EXPECT_EQ(MHLDirectoryHasher::compute(QMap<QString, QString>(), {}, HashAlgorithm::md5),
              (QMap<QString, Hashes>{{"", {noBytes, noBytes}}}));
}

TEST(MHLDirectoryHasher, TakesTheBytesBehindAC4Id) {
    const QString file = Hashing::hash("clip", HashAlgorithm::c4);
    const auto hashes = MHLDirectoryHasher::compute(QMap<QString, QString>{{"a", file}, {"b", "no id"}}, {},
                                                    HashAlgorithm::c4);
    // "c4…" sorts before "no id", which counts as its own text.
    EXPECT_EQ(hashes[""].content,
              Hashing::hash(Hashing::digestBytes(file, HashAlgorithm::c4) + "no id", HashAlgorithm::c4));
}
