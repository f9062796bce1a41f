/*
 * Turns the MBR of a card into a GPT over the same partition, in memory. A card is first checked
 * for the one shape that can be replaced, which gives its layout; from the old head, that layout
 * and two ids the new sectors are then built. Equal input gives equal bytes, so the locked state
 * can be computed again later and compared with a card. Checksums depend on order: the entries
 * come first, then the header that holds their checksum, then the header's own.
 */
#include "Lock/PartitionTable.h"

#include <QtEndian>
#include <array>

namespace CardLock {

namespace {

constexpr qint64 headSize = headSectors * sectorSize;
constexpr qint64 tailSize = tailSectors * sectorSize;
// Also keeps the unsigned subtractions of 33 and 34 sectors from wrapping below zero.
constexpr quint64 smallestCard = 65;

constexpr char signature[] = "EFI PART";
constexpr qint64 firstEntry = 446;  // of the MBR's four, in its sector
constexpr qint64 entrySize = 16;
constexpr qint64 bootMark = 510;
constexpr qint64 diskGUIDPlace = 56;       // in a header
constexpr qint64 partitionGUIDPlace = 16;  // in the first of the new entries

const QUuid basicDataGUID(u"{EBD0A0A2-B9E5-4433-87C0-68B6B72699C7}"_s);

// Reads low byte first, starting from the highest: 00 08 00 00 becomes 0x800 = 2048. The caller
// makes sure that the bytes are there.
template <class Number>
Number numberAt(const QByteArray& bytes, qint64 offset) {
    Number number = 0;
    for (qsizetype byte = sizeof number; byte-- > 0;)
        number = Number(number << 8 | quint8(bytes[offset + byte]));
    return number;
}

// The type of the number decides how many bytes are overwritten, hence the casts where it is
// called.
template <class Number>
void put(QByteArray& bytes, qint64 offset, Number number) {
    qToLittleEndian(number, bytes.data() + offset);
}

void put(QByteArray& bytes, qint64 offset, const QByteArray& piece) {
    bytes.replace(offset, piece.size(), piece);
}

// The first three groups of a GUID are numbers, low byte first.
void put(QByteArray& bytes, qint64 offset, const QUuid& guid) {
    put(bytes, offset, guid.data1);
    put(bytes, offset + 4, guid.data2);
    put(bytes, offset + 6, guid.data3);
    // The last eight bytes are no number and keep their order.
    memcpy(bytes.data() + offset + 8, guid.data4, sizeof guid.data4);
}

QUuid guidAt(const QByteArray& bytes, qint64 offset) {
    QUuid guid(numberAt<quint32>(bytes, offset), numberAt<quint16>(bytes, offset + 4),
               numberAt<quint16>(bytes, offset + 6), 0, 0, 0, 0, 0, 0, 0, 0);
    for (qsizetype byte = 0; byte < qsizetype(sizeof guid.data4); ++byte)
        guid.data4[byte] = uchar(bytes[offset + 8 + byte]);
    return guid;
}

// The byte at `end` is not looked at.
bool isZero(const QByteArray& bytes, qint64 from, qint64 end) {
    return std::all_of(bytes.begin() + from, bytes.begin() + end, [](char byte) { return byte == 0; });
}

// 32 sectors hold 128 entries of 128 bytes. The first describes the partition, the others stay
// zero. Its last sector is inclusive, as end() gives it.
QByteArray entries(const Layout& layout, const QUuid& partitionGUID) {
    QByteArray entries((headSectors - 2) * sectorSize, '\0');
    put(entries, 0, basicDataGUID);
    put(entries, partitionGUIDPlace, partitionGUID);
    put(entries, 32, layout.start);
    put(entries, 40, layout.end());
    // "CARD" in UTF-16. The length is given because the text contains zero bytes.
    put(entries, 56, QByteArray("C\0A\0R\0D\0", 8));
    return entries;
}

// Sector numbers: of this header, of its counterpart and of the entries that belong to this one.
struct Place {
    quint64 header, otherHeader, entries;
};

QByteArray header(const Place& place, const Layout& layout, const QUuid& diskGUID, quint32 entriesChecksum) {
    // With a second copy, the usable area ends right before its entries: of 1,000,000 sectors
    // these start at 999,967, so 999,966 is the last usable one. Without it, the area ends with
    // the partition.
    const quint64 lastUsable =
        layout.backupGPT ? std::max(layout.end(), layout.totalSectors - quint64(headSectors)) : layout.end();
    QByteArray header(92, '\0');
    put(header, 0, QByteArray(signature));
    put(header, 8, quint32(0x00010000));  // revision
    put(header, 12, quint32(header.size()));
    put(header, 24, place.header);
    put(header, 32, place.otherHeader);
    put(header, 40, quint64(headSectors));
    put(header, 48, lastUsable);
    put(header, diskGUIDPlace, diskGUID);
    put(header, 72, place.entries);
    put(header, 80, quint32(128));  // entries
    put(header, 84, quint32(128));  // bytes in each
    put(header, 88, entriesChecksum);
    // Has to be the last field put in, since a later change would make the checksum wrong. It
    // covers the 92 bytes, not the padding added below.
    put(header, 16, crc32(header));  // over itself as zero
    return header.leftJustified(sectorSize, '\0');
}

// Tells everybody who only knows the old table that the card is full. Boot code and disk signature stay.
QByteArray protectiveMBR(const QByteArray& head, quint64 totalSectors) {
    QByteArray sector = head.first(sectorSize);
    // Clears the four entries up to byte 510, so the boot mark behind them stays.
    put(sector, firstEntry, QByteArray(4 * entrySize, '\0'));
    // Type 0xEE marks the disk as one with a GPT. The entry starts at sector 1 and covers the
    // rest.
    put(sector, firstEntry, QByteArray("\x00\x00\x02\x00\xee\xff\xff\xff", 8));
    put(sector, firstEntry + 8, quint32(1));
    // The field has 32 bits, so a larger card is entered with the highest value.
    put(sector, firstEntry + 12, quint32(std::min<quint64>(totalSectors - 1, 0xffffffff)));
    return sector;
}

}  // namespace

Layout analyse(const Sectors& card, quint64 totalSectors, qint64 blockSize) {
    const QByteArray& head = card.head;
    const auto require = [](bool holds, const LText& reason) {
        if (!holds) throw LockError(LockError::Kind::layout, reason);
    };
    require(blockSize == sectorSize,
            text("Sektorgröße %1 statt 512 Byte.", "Sector size %1 instead of 512 bytes.", blockSize));
    // Comes before the first access to the head, which relies on its full length.
    require(head.size() >= headSize && totalSectors >= smallestCard,
            text("Karte zu klein oder nicht lesbar.", "Card too small or not readable."));
    require(head.mid(bootMark, 2) == "\x55\xaa",
            text("Kein MBR am Kartenanfang.", "No MBR at the start of the card."));
    // Asked before the type: a locked card has type 0xEE and would otherwise be reported as not
    // exFAT.
    require(head.mid(sectorSize, 8) != signature,
            text("Die Karte hat schon eine GPT (gesperrt oder anders formatiert).",
                 "The card already has a GPT (locked or formatted differently)."));
    const quint8 type = quint8(head[firstEntry + 4]);
    const QString typeText = u"0x%1"_s.arg(QString::number(type, 16).toUpper(), 2, u'0');
    require(type == 0x07, text("Partition ist nicht exFAT/NTFS (Typ %1).",
                               "Partition is not exFAT/NTFS (type %1).", typeText));
    // Entries two to four, bytes 462 to 509, have to be unused.
    require(isZero(head, firstEntry + entrySize, bootMark),
            text("Mehr als eine Partition.", "More than one partition."));

    // The 32-bit fields are widened to 64 bits, so start + count cannot overflow below.
    Layout layout{.totalSectors = totalSectors,
                  .start = numberAt<quint32>(head, firstEntry + 8),
                  .count = numberAt<quint32>(head, firstEntry + 12)};
    require(layout.count > 0, text("Partition ist leer.", "Partition is empty."));
    // Header and entries will take sectors 1 to 33, so the partition may not reach into them, and
    // the check after this makes sure that nothing else is lost there.
    require(layout.start >= quint64(headSectors),
            text("Partition beginnt vor Sektor 34.", "Partition starts before sector 34."));
    require(isZero(head, sectorSize, headSize),
            text("Sektoren 1 bis 33 sind nicht leer.", "Sectors 1 to 33 are not empty."));
    require(layout.start + layout.count <= totalSectors,
            text("Partition reicht über das Kartenende.", "Partition extends past the end of the card."));
    // Of 1,000,000 sectors, the partition may end at 999,966 at most to leave room for the second
    // copy. A tail that is in use or was not read is no error: the card is then locked without
    // that copy.
    layout.backupGPT = layout.end() < totalSectors - quint64(tailSectors) && card.tail.size() == tailSize &&
                       isZero(card.tail, 0, tailSize);
    return layout;
}

// `head` is the card's old one, since boot code and disk signature are taken from it.
Sectors lockedSectors(const QByteArray& head, const Layout& layout, const QUuid& diskGUID,
                      const QUuid& partitionGUID) {
    const QByteArray partitions = entries(layout, partitionGUID);
    // One checksum serves both headers, as both copies have the same entries.
    const quint32 checksum = crc32(partitions);
    const quint64 last = layout.totalSectors - 1;
    // The first header names the second one's place also when it is not written.
    Sectors locked{.head = protectiveMBR(head, layout.totalSectors) +
                           header({1, last, 2}, layout, diskGUID, checksum) + partitions};
    // In the reverse order of the head: 32 sectors of entries, then the header, which so lands on
    // the card's last sector.
    if (layout.backupGPT)
        locked.tail = partitions + header({last, 1, layout.totalSectors - quint64(tailSectors)}, layout,
                                          diskGUID, checksum);
    return locked;
}

// Reads bytes 568 to 583. Where sector 1 is empty, as on a card not yet locked, the id is null.
QUuid diskGUIDOf(const QByteArray& head) {
    return guidAt(head, sectorSize + diskGUIDPlace);
}

QUuid partitionGUIDOf(const QByteArray& head) {
    return guidAt(head, 2 * sectorSize + partitionGUIDPlace);
}

// Works through a table built at the first call, one byte per step. "123456789" gives 0xCBF43926,
// and empty data gives 0.
quint32 crc32(const QByteArray& data) {
    static const auto table = [] {
        std::array<quint32, 256> table;
        for (quint32 index = 0; index < table.size(); ++index) {
            quint32 value = index;
            // The shift binds tighter than the ^, so the value is halved first and then combined.
            for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xedb88320 : value >> 1;
            table[index] = value;
        }
        return table;
    }();
    quint32 checksum = 0xffffffff;
    for (const char byte : data) checksum = checksum >> 8 ^ table[(checksum ^ quint8(byte)) & 0xff];
    return ~checksum;
}

}  // namespace CardLock
