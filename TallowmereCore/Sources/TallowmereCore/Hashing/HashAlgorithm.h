#pragma once

#include "Support/Record.h"

// The checksum algorithms, in the order in which they are always listed.
enum class HashAlgorithm { c4, md5, sha1, xxh128, xxh3, xxh64, blake3 };
RAW_VALUES(HashAlgorithm, c4, md5, sha1, xxh128, xxh3, xxh64, blake3)

// Of every file that is copied: what proves a copy, and what histories and hash lists are compared by.
constexpr HashAlgorithm mainChecksum = HashAlgorithm::xxh64;

// "xxHash64"
QString displayName(HashAlgorithm algorithm);

// Whether ASC-MHL hash lists may hold it: all but BLAKE3.
constexpr bool inASCMHL(HashAlgorithm algorithm) {
    return algorithm != HashAlgorithm::blake3;
}
