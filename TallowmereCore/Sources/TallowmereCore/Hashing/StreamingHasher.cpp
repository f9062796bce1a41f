/*
 * Wraps the C libraries for the checksums in classes with one interface, which makeHasher chooses
 * between. Each hasher owns one library state from its construction to its destructor, feeds it in
 * update() and turns the result into text in finalize(). The classes are visible only here, so
 * other code gets them through makeHasher.
 */
#include "Hashing/StreamingHasher.h"

#include <CTMHash.h>
#include <openssl/evp.h>

#include <array>
#include <mutex>
#include <new>

#include "Hashing/C4.h"
#include "Hashing/Hashing.h"

namespace {

// Lets the members be initialized in one expression and never hold null: the update and finalize
// methods do not check again.
template <class State>
State* allocated(State* state) {
    if (!state) throw std::bad_alloc();
    return state;
}

// The canonical form: the most significant byte first.
QString digits(quint64 value) {
    // Leading zeros stay: 255 gives "00000000000000ff". XXH3Hasher joins two of these, so each
    // half needs its 16 characters.
    return u"%1"_s.arg(value, 16, 16, QLatin1Char('0'));
}

class XXH64Hasher : public StreamingHasher {
public:
    ~XXH64Hasher() override { ctm_xxh64_free(state); }
    HashAlgorithm algorithm() const override { return HashAlgorithm::xxh64; }
    void update(const void* bytes, size_t count) override {
        // An empty piece changes no checksum, and its pointer may be null: the library does not
        // get to see it.
        if (count > 0) ctm_xxh64_update(state, bytes, count);
    }
    QString finalize() override { return digits(ctm_xxh64_digest(state)); }

private:
    ctm_xxh64* const state = allocated(ctm_xxh64_create());
};

// Both XXH3 lengths are fed in the same way into the same kind of state. `bits128` decides only
// which result is taken at the end and which algorithm is reported.
class XXH3Hasher : public StreamingHasher {
public:
    explicit XXH3Hasher(bool bits128) : bits128(bits128) {}
    ~XXH3Hasher() override { ctm_xxh3_free(state); }
    HashAlgorithm algorithm() const override { return bits128 ? HashAlgorithm::xxh128 : HashAlgorithm::xxh3; }
    void update(const void* bytes, size_t count) override {
        if (count > 0) ctm_xxh3_update(state, bytes, count);
    }
    QString finalize() override {
        if (!bits128) return digits(ctm_xxh3_64_digest(state));
        uint64_t high = 0, low = 0;
        ctm_xxh3_128_digest(state, &high, &low);
        // The high half comes first, as in one 128-bit number of 32 characters.
        return digits(high) + digits(low);
    }

private:
    const bool bits128;
    ctm_xxh3* const state = allocated(ctm_xxh3_create());
};

// On first use the library looks up what the processor can do, without a lock.
void prepareBlake3() {
    static std::once_flag once;
    // Other threads wait here until the first run is through. Should it throw, the next call tries
    // again.
    std::call_once(once, [] {
        ctm_b3* const hasher = allocated(ctm_b3_create());
        // The digest is not used: the run is there for the lookup alone.
        uint8_t digest[32];
        ctm_b3_update(hasher, "", 1);
        ctm_b3_final(hasher, digest);
        ctm_b3_free(hasher);
    });
}

class Blake3Hasher : public StreamingHasher {
public:
    // The trial run is over before this hasher's first update() or finalize(), which can only
    // follow its construction.
    Blake3Hasher() { prepareBlake3(); }
    ~Blake3Hasher() override { ctm_b3_free(state); }
    HashAlgorithm algorithm() const override { return HashAlgorithm::blake3; }
    void update(const void* bytes, size_t count) override {
        if (count > 0) ctm_b3_update(state, bytes, count);
    }
    QString finalize() override {
        QByteArray digest(32, 0);
        ctm_b3_final(state, reinterpret_cast<uint8_t*>(digest.data()));
        return Hashing::hex(digest);
    }

private:
    ctm_b3* const state = allocated(ctm_b3_create());
};

// MD5, SHA-1 and, for C4 ids, SHA-512.
class DigestHasher : public StreamingHasher {
public:
    // The algorithm is kept beside the digest because finalize() has to know whether to write a C4
    // id or hexadecimal.
    DigestHasher(HashAlgorithm algorithm, const EVP_MD* digest) : algorithm_(algorithm) {
        if (!EVP_DigestInit_ex(context, digest, nullptr)) throw std::bad_alloc();
    }
    ~DigestHasher() override { EVP_MD_CTX_free(context); }
    HashAlgorithm algorithm() const override { return algorithm_; }
    void update(const void* bytes, size_t count) override {
        if (count > 0) EVP_DigestUpdate(context, bytes, count);
    }
    QString finalize() override {
        std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
        unsigned length = 0;
        // The buffer fits the longest digest; `length` tells how much of it counts: 16 bytes for
        // MD5, 20 for SHA-1, 64 for SHA-512.
        EVP_DigestFinal_ex(context, digest.data(), &length);
        const QByteArray bytes(reinterpret_cast<const char*>(digest.data()), length);
        return algorithm_ == HashAlgorithm::c4 ? C4::encode(bytes) : Hashing::hex(bytes);
    }

private:
    const HashAlgorithm algorithm_;
    EVP_MD_CTX* const context = allocated(EVP_MD_CTX_new());
};

}  // namespace

std::unique_ptr<StreamingHasher> makeHasher(HashAlgorithm algorithm) {
    // There is no default, so that compilers can warn of an algorithm without a case. Without one
    // it would get the BLAKE3 hasher below.
    switch (algorithm) {
        case HashAlgorithm::c4:
            return std::make_unique<DigestHasher>(algorithm, EVP_sha512());
        case HashAlgorithm::md5:
            return std::make_unique<DigestHasher>(algorithm, EVP_md5());
        case HashAlgorithm::sha1:
            return std::make_unique<DigestHasher>(algorithm, EVP_sha1());
        case HashAlgorithm::xxh128:
            return std::make_unique<XXH3Hasher>(true);
        case HashAlgorithm::xxh3:
            return std::make_unique<XXH3Hasher>(false);
        case HashAlgorithm::xxh64:
            return std::make_unique<XXH64Hasher>();
        case HashAlgorithm::blake3:
            break;
    }
    return std::make_unique<Blake3Hasher>();
}

// A new algorithm needs its case here too, or it is shown as BLAKE3.
QString displayName(HashAlgorithm algorithm) {
    switch (algorithm) {
        case HashAlgorithm::c4:
            return u"C4"_s;
        case HashAlgorithm::md5:
            return u"MD5"_s;
        case HashAlgorithm::sha1:
            return u"SHA-1"_s;
        case HashAlgorithm::xxh128:
            return u"xxHash128"_s;
        case HashAlgorithm::xxh3:
            return u"xxHash3"_s;
        case HashAlgorithm::xxh64:
            return u"xxHash64"_s;
        case HashAlgorithm::blake3:
            break;
    }
    return u"BLAKE3"_s;
}
