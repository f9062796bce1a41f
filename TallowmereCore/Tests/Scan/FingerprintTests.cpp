/*
 * Pins the exact text behind a fingerprint, a line for the volume and then one for each file, by
 * hashing that text written out by hand.
 */
#include "Scan/Fingerprint.h"

#include <gtest/gtest.h>

#include "Hashing/Hashing.h"

namespace {

ScannedFile file(const QString& path, quint64 size, double modified) {
    return {path, size, dateFromSeconds(modified), dateFromSeconds(5), 7};
}

}  // namespace

TEST(Fingerprint, HashesVolumePathsSizesAndWholeSeconds) {
    ScanResult scan;
    EXPECT_EQ(Fingerprint::compute(scan, std::nullopt), SHA256::hex("uuid:-\n"));
    EXPECT_EQ(Fingerprint::compute(scan, QString()), SHA256::hex("uuid:\n"));

    // In the byte order of whole paths; "a/b" comes behind "a.b" there, and emoji behind U+FFFD.
    scan.files = {file("a/b", 1, -0.5), file("a.b", 18446744073709551615u, 1714557600.999),
                  file(u"\U0001F3AC"_s, 2, 0), file(u"\uFFFD"_s, 3, 0)};
    scan.directories = {"a"};
    EXPECT_EQ(Fingerprint::compute(scan, QString("1A2B-3C4D")),
              SHA256::hex("uuid:1A2B-3C4D\na.b\t18446744073709551615\t1714557600\na/b\t1\t-1\n"
                          "\xef\xbf\xbd\t3\t0\n\xf0\x9f\x8e\xac\t2\t0\n"));
}
