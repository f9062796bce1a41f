/*
 * Compares the hash functions with published sums and then with each other: a MultiHasher fed in
 * pieces has to agree with Hashing::hash on the whole. C4 names are encoded and decoded again, and
 * damaged ones have to be refused, whereas hexToBytes passes over what it cannot read.
 */
#include <gtest/gtest.h>

#include "Hashing/C4.h"
#include "Hashing/Hashing.h"
#include "Hashing/MultiHasher.h"

extern "C" {
#include <CTMHash.h>
}

namespace {

TEST(Hashing, GivesThePublishedChecksums) {
    struct Case {
        HashAlgorithm algorithm;
        const char* ofNothing;
        const char* ofABC;
    };
    const Case cases[] = {
        {HashAlgorithm::md5, "d41d8cd98f00b204e9800998ecf8427e", "900150983cd24fb0d6963f7d28e17f72"},
        {HashAlgorithm::sha1, "da39a3ee5e6b4b0d3255bfef95601890afd80709",
         "a9993e364706816aba3e25717850c26c9cd0d89d"},
        {HashAlgorithm::xxh64, "ef46db3751d8e999", "44bc2cf5ad770999"},
        {HashAlgorithm::xxh3, "2d06800538d394c2", "78af5f94892f3950"},
        {HashAlgorithm::xxh128, "99aa06d3014798d86001c324468d497f", "06b05ab6733a618578af5f94892f3950"},
        {HashAlgorithm::blake3, "af1349b9f5f9a1a6a0404dea36dcc9499bcb25c9adc112b7cc9a93cae41f3262",
         "6437b3ac38465133ffb63b75273a8db548c558465d79db03fd359c6cd5bd9d85"},
        {HashAlgorithm::c4,
         "c459dsjfscH38cYeXXYogktxf4Cd9ibshE3BHUo6a58hBXmRQdZrAkZzsWcbWtDg5oQstpDuni4Hirj75GEmTc1sFT",
         nullptr},
    };
    for (const Case& test : cases) {
        EXPECT_EQ(Hashing::hash({}, test.algorithm), test.ofNothing) << test.ofNothing;
        // The C4 row has no sum for abc, and its null must not reach the comparison, which would
        // read it as text.
        if (test.ofABC) EXPECT_EQ(Hashing::hash("abc", test.algorithm), test.ofABC) << test.ofABC;
    }
    EXPECT_EQ(SHA256::hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(Hashing, OnePassOverManyPiecesEqualsEachAlgorithmAlone) {
    QByteArray data(1'000'003, Qt::Uninitialized);
    for (qsizetype i = 0; i < data.size(); ++i) data[i] = char(i * 31 + i / 977);
    MultiHasher hasher({HashAlgorithm::xxh64, HashAlgorithm::blake3, HashAlgorithm::xxh64, HashAlgorithm::c4,
                        HashAlgorithm::xxh128});
    // The pieces are 3, 700,000, 0 and 300,000 bytes, 1,000,003 together. The first leaves the
    // later ones off the algorithms' block bounds, and the empty one must add nothing.
    hasher.update(data.constData(), 3);
    hasher.update(data.constData() + 3, 700'000);
    hasher.update(data.constData(), 0);
    hasher.update(data.constData() + 700'003, 300'000);
    const auto sums = hasher.finalize();
    // xxh64 was asked for twice but gives one sum, and the keys do not come in the order of the
    // request.
    EXPECT_EQ(sums.keys(),
              (QList{HashAlgorithm::c4, HashAlgorithm::xxh128, HashAlgorithm::xxh64, HashAlgorithm::blake3}));
    for (auto sum = sums.begin(); sum != sums.end(); ++sum)
        EXPECT_EQ(sum.value(), Hashing::hash(data, sum.key()));
    EXPECT_TRUE(MultiHasher({}).finalize().isEmpty());
}

TEST(C4, ReadsOnlyWhatItWrites) {
    QByteArray digest(64, 0);
    // After the prefix come 88 digits to the base 58. Zero is written as 1, so a digest of zeros
    // keeps the full width.
    EXPECT_EQ(C4::encode(digest), "c4" + QString(88, '1'));
    // The zeros in front have to survive the round trip, and 0xfe is negative where char is
    // signed.
    digest[5] = char(0xfe);
    digest[63] = 7;
    EXPECT_EQ(C4::decode(C4::encode(digest)), digest);
    EXPECT_EQ(C4::decode(C4::encode(QByteArray(64, char(0xff)))), QByteArray(64, char(0xff)));

    const QString good = C4::encode(digest);
    // Too short, too long, a capital prefix, two signs outside the alphabet, and 88 times the
    // highest digit: 58^88 is about 2^515, more than the 512 bits of a digest.
    for (const QString& bad : {good.chopped(1), good + '1', "C4" + good.mid(2), good.chopped(1) + '0',
                               good.chopped(1) + QChar(0x4e00), "c4" + QString(88, 'z')})
        EXPECT_EQ(C4::decode(bad), std::nullopt) << bad.toStdString();
    // For C4 the text itself is returned, not the 64 bytes behind it, and a name that is too short
    // is not refused here.
    EXPECT_EQ(Hashing::digestBytes("c4xyz", HashAlgorithm::c4), "c4xyz");
}

TEST(Hashing, HexSkipsWhatIsNoDigit) {
    EXPECT_EQ(Hashing::hexToBytes("0a:FF"), QByteArray("\x0a\xff"));
    // Only whole pairs become bytes, so the c is dropped. Skipped signs do not part a pair, as 0
    // and 1 show in the next line.
    EXPECT_EQ(Hashing::hexToBytes("abc"), QByteArray("\xab"));
    EXPECT_EQ(Hashing::hexToBytes("ä0ö1"), QByteArray("\x01"));
}

TEST(CTMHash, TheDefaultSecretIsTheLibrarysOwn) {
    uint8_t secret[192];
    ctm_xxh3_default_secret(secret);
    EXPECT_EQ(Hashing::hex(QByteArray(reinterpret_cast<char*>(secret), 8)), "b89555406aac53fc");
}

}  // namespace
