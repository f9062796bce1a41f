#pragma once

#include <QByteArray>
#include <optional>

// Ed25519 signatures.
namespace Signature {

// The 32 bytes of the public key, when the signature of the text holds. The key comes as a PEM text, as
// openssl writes it.
std::optional<QByteArray> signer(const QByteArray& publicKey, const QByteArray& signature,
                                 const QByteArray& text);

}  // namespace Signature
