#pragma once

#include "Engine/CopyContext.h"

// A file that is read and hashed in one pass.
struct ReadFileResult {
    QMap<HashAlgorithm, QString> hashes;
    quint64 size = 0;
};

// Files of this size and more are read alone, with a thread for each checksum.
constexpr quint64 largeFile = 4 * 1024 * 1024;

// What a copy writes of a block: whole units of a direct transfer. Behind the valid bytes lie zeros.
size_t paddedSize(const Block& block);

// Hands out an open file block by block. `size` is what the file should have. Gives the bytes read; throws
// TMError::cancelled when `stop` says so.
quint64 readBlocks(int fd, quint64 size, Device& device, BlockPool& pool, const std::function<bool()>& stop,
                   const std::function<void(const BlockPtr&)>& take);

// Reads a file below a place once, past every cache. `progress` gets the bytes of each block.
ReadFileResult readAndHash(const CopyPlace& place, const QString& relativePath, quint64 size,
                           const QList<HashAlgorithm>& algorithms, BlockPool& pool,
                           const std::function<bool()>& stop,
                           const std::function<void(quint64)>& progress = nullptr);
