/*
 * Turns bytes and checksum texts into each other and hashes data that is in memory or in a file.
 * Checksums of a HashAlgorithm go through makeHasher, SHA-256 goes straight to Qt, as it is none
 * of the listed algorithms.
 */
#include "Hashing/Hashing.h"

#include <errno.h>

#include <QCryptographicHash>
#include <QFile>
#include <cctype>

#include "Hashing/C4.h"
#include "Hashing/StreamingHasher.h"
#include "Support/TMError.h"

QString Hashing::hex(const QByteArray& bytes) {
    return QString::fromLatin1(bytes.toHex());
}

QByteArray Hashing::hexToBytes(const QString& text) {
    QByteArray digits;
    for (const QChar character : text)
        if (character.unicode() < 128 && std::isxdigit(character.unicode()))
            digits.append(character.toLatin1());
    // QByteArray would pair an odd number of digits from the end.
    return QByteArray::fromHex(digits.left(digits.size() / 2 * 2));
}

QByteArray Hashing::digestBytes(const QString& value, HashAlgorithm algorithm) {
    // A text that is no C4 id stands for itself, so two different ones stay different. For the
    // others, "AB" and "ab" give the same byte.
    if (algorithm == HashAlgorithm::c4) return C4::decode(value).value_or(value.toUtf8());
    return hexToBytes(value);
}

QString Hashing::hash(const QByteArray& data, HashAlgorithm algorithm) {
    const auto hasher = makeHasher(algorithm);
    hasher->update(data);
    return hasher->finalize();
}

QString SHA256::hex(const QByteArray& data) {
    return Hashing::hex(QCryptographicHash::hash(data, QCryptographicHash::Sha256));
}

QString SHA256::ofFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) throw TMError::io(u"open "_s + path, errno);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    QByteArray block(4 * 1024 * 1024, Qt::Uninitialized);
    // Zero ends the loop at the end of the file. A failure is -1, which counts as true, so it has
    // to be caught inside.
    while (const qint64 got = file.read(block.data(), block.size())) {
        if (got < 0) throw TMError::io(u"read "_s + path, errno ? errno : EIO);
        hash.addData(QByteArrayView(block).first(got));
    }
    return Hashing::hex(hash.result());
}
