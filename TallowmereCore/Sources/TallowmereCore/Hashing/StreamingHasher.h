#pragma once

#include <QString>
#include <memory>

#include "Hashing/HashAlgorithm.h"

// The running checksum of one byte stream. One thread at a time; finalize() once, after the last update.
class StreamingHasher {
public:
    virtual ~StreamingHasher() = default;

    virtual HashAlgorithm algorithm() const = 0;
    virtual void update(const void* bytes, size_t count) = 0;
    // Lower-case hexadecimal, or the C4 id.
    virtual QString finalize() = 0;

    void update(const QByteArray& bytes) { update(bytes.constData(), size_t(bytes.size())); }
};

std::unique_ptr<StreamingHasher> makeHasher(HashAlgorithm algorithm);
