#pragma once

#include "Support/Record.h"

// A release of the application is a folder with its programs and these files:
//   release.json     which program it is, its version and its build
//   SHA256SUMS       the digest of every other file, as sha256sum writes it
//   SHA256SUMS.sig   the list's Ed25519 signature
//   SHA256SUMS.pub   the maker's public key
// scripts/make-release makes one.
struct Release {
    std::optional<QString> identifier, version, build;

    JSON_FIELDS(Release, identifier, version, build)

    // None when the folder does not say.
    static std::optional<Release> read(const QString& folder);

    // The fingerprint of the key that signed the list; none without a signature that holds. Quick: it does
    // not look at the files.
    static std::optional<QString> signer(const QString& folder);

    // No release is larger, in bytes: whatever claims to be one may also be made to fill the disk, or to keep
    // it busy for hours.
    static constexpr qint64 largest = 1'024'000'000;

    // Whether the folder holds exactly what the list says, and nothing but files and folders. What can't be
    // right is not read. The list says nothing of the files' modes.
    static bool isWhole(const QString& folder);
};
