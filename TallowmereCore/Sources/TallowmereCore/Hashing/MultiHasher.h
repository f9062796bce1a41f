#pragma once

#include <QMap>
#include <vector>

#include "Hashing/StreamingHasher.h"

// Several algorithms fed from one pass over the same bytes.
class MultiHasher {
public:
    explicit MultiHasher(const QList<HashAlgorithm>& algorithms);  // duplicates count once

    void update(const void* bytes, size_t count);
    QMap<HashAlgorithm, QString> finalize();

private:
    std::vector<std::unique_ptr<StreamingHasher>> hashers;  // in the algorithms' order
};
