#pragma once

#include <QMap>

#include "Hashing/HashAlgorithm.h"
#include "Support/Date.h"

// What a hash list says happened to a checksum.
enum class MHLAction {
    original,  // worked out for the first time
    verified,  // worked out again, and equal to an earlier one
    failed,    // not proved: different, or not read back
};
RAW_VALUES(MHLAction, original, verified, failed)

struct MHLHashValue {
    HashAlgorithm algorithm = mainChecksum;
    QString value;  // lower-case hexadecimal, or a C4 id
    std::optional<MHLAction> action;
    std::optional<Date> hashDate;

    JSON_FIELDS(MHLHashValue, algorithm, value, action, hashDate)
    bool operator==(const MHLHashValue&) const = default;
};

struct MHLFileEntry {
    QString path;  // as the list spells it, relative to the root
    quint64 size = 0;
    std::optional<Date> lastModification;
    QList<MHLHashValue> hashes;
    std::optional<QString> previousPath = {};  // in earlier lists: it was renamed

    // The first checksum in this algorithm.
    std::optional<QString> hash(HashAlgorithm algorithm) const {
        for (const MHLHashValue& hash : hashes)
            if (hash.algorithm == algorithm) return hash.value;
        return std::nullopt;
    }

    JSON_FIELDS(MHLFileEntry, path, size, lastModification, hashes, previousPath)
    bool operator==(const MHLFileEntry&) const = default;
};

struct MHLDirectoryEntry {
    QString path;  // empty for the root
    std::optional<Date> lastModification;
    QMap<HashAlgorithm, QString> content;
    QMap<HashAlgorithm, QString> structure;

    JSON_FIELDS(MHLDirectoryEntry, path, lastModification, content, structure)
    bool operator==(const MHLDirectoryEntry&) const = default;
};

// One hash list of a folder's history, as read.
struct MHLGeneration {
    qint64 sequence = 0;
    QString fileName;
    std::optional<Date> creationDate;
    std::optional<QString> hostname;
    std::optional<QString> tool;
    std::optional<QString> process;  // "transfer" after a copy, "in-place" after a check
    QList<MHLFileEntry> files;
    QList<MHLDirectoryEntry> directories;
    std::optional<MHLDirectoryEntry> root;
    QList<QString> ignorePatterns;
    QList<QString> references;  // the lists of folders below that it includes
};
