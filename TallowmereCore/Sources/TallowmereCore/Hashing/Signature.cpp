/*
 * Checks an Ed25519 signature with OpenSSL and answers with the raw key that made it. Any Ed25519
 * key is accepted, so the caller has to decide whether the returned one counts.
 */
#include "Hashing/Signature.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

Key readKey(const QByteArray& pem) {
    // The BIO only reads from the memory of `pem`, which has to outlive it. The parsed key does
    // not need either; it is null when the text holds no public key.
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new_mem_buf(pem.constData(), int(pem.size())),
                                                         BIO_free);
    return {PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr), EVP_PKEY_free};
}

const unsigned char* bytes(const QByteArray& data) {
    return reinterpret_cast<const unsigned char*>(data.constData());
}

}  // namespace

std::optional<QByteArray> Signature::signer(const QByteArray& publicKey, const QByteArray& signature,
                                            const QByteArray& text) {
    const Key key = readKey(publicKey);
    if (!key || EVP_PKEY_get_id(key.get()) != EVP_PKEY_ED25519) return std::nullopt;
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // Ed25519 does its own hashing, so no digest is named and the text is given in one call.
    // Failures may be 0 or negative: only 1 is a match.
    if (EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
        EVP_DigestVerify(context.get(), bytes(signature), size_t(signature.size()), bytes(text),
                         size_t(text.size())) != 1)
        return std::nullopt;
    QByteArray raw(32, 0);
    size_t size = size_t(raw.size());
    if (EVP_PKEY_get_raw_public_key(key.get(), reinterpret_cast<unsigned char*>(raw.data()), &size) != 1)
        return std::nullopt;
    return raw;
}
