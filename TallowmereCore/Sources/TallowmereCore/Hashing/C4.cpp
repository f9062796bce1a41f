/*
 * Converts between a SHA-512 digest and its C4 id by reading the digest as one 512-bit number in
 * base 58. Encoding divides by 58 until nothing is left, decoding multiplies by 58 and adds digit
 * after digit.
 */
#include "Hashing/C4.h"

#include <algorithm>
#include <cstring>

#include "Hashing/StreamingHasher.h"

namespace {

constexpr char alphabet[] = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";
// 2^512 lies between 58^87 and 58^88, so 88 is the smallest count of digits that holds every
// digest.
constexpr int digitCount = 88;
constexpr int digestSize = 64;

}  // namespace

QString C4::encode(const QByteArray& digest) {
    QByteArray number = digest;  // one big number, the most significant byte first
    QByteArray digits;           // the least significant one first
    qsizetype start = 0;
    for (;;) {
        while (start < number.size() && number[start] == 0) ++start;
        if (start == number.size()) break;
        unsigned remainder = 0;
        for (qsizetype i = start; i < number.size(); ++i) {
            const unsigned value = remainder * 256 + uchar(number[i]);
            // The remainder is at most 57, so value is at most 57 * 256 + 255 = 14847 and the
            // quotient at most 255: it fits its byte.
            number[i] = char(value / 58);
            remainder = value % 58;
        }
        digits.append(alphabet[remainder]);
    }
    while (digits.size() < digitCount) digits.append(alphabet[0]);
    // The number 58 leaves the remainders 0 and 1, the digits "1" and "2". Turned round, its id
    // ends in "21".
    std::reverse(digits.begin(), digits.end());
    return u"c4"_s + QString::fromLatin1(digits);
}

std::optional<QByteArray> C4::decode(const QString& id) {
    if (!id.startsWith(QLatin1String("c4")) || id.size() != 2 + digitCount) return std::nullopt;
    QByteArray number(digestSize, 0);
    for (const QChar character : QStringView(id).mid(2)) {
        // For a null character strchr would find the end of the alphabet and make it a digit 58.
        const char* position = character.unicode() < 128 && character.unicode() > 0
                                   ? std::strchr(alphabet, character.toLatin1())
                                   : nullptr;
        if (!position) return std::nullopt;
        unsigned carry = unsigned(position - alphabet);
        for (int i = digestSize - 1; i >= 0; --i) {
            const unsigned value = uchar(number[i]) * 58u + carry;
            number[i] = char(value & 0xff);
            carry = value >> 8;
        }
        // 88 digits can say more than 64 bytes hold. Such a text is no id.
        if (carry != 0) return std::nullopt;
    }
    return number;
}

QString C4::id(const QByteArray& data) {
    const auto hasher = makeHasher(HashAlgorithm::c4);
    hasher->update(data);
    return hasher->finalize();
}
