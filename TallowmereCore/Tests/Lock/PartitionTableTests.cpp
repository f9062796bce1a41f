/*
 * Checks the reading and building of partition tables on byte arrays alone, without a disk.
 * cameraCard gives an acceptable card of 100,000 sectors; the tests change a few bytes or move the
 * partition and expect a refusal or a layout from analyse. The last test builds the start of a
 * locked card and reads entry and ids back from it.
 */
#include "Lock/PartitionTable.h"

#include <gtest/gtest.h>

#include <QtEndian>
#include <functional>

namespace {

using namespace CardLock;

constexpr quint64 cardSize = 100'000;

// As a camera formats it, with the end of the card free.
Sectors cameraCard() {
    Sectors card{QByteArray(headSectors * sectorSize, '\0'), QByteArray(tailSectors * sectorSize, '\0')};
    // Recognisable content, to see later whether the first 446 bytes are kept.
    card.head.replace(0, 4, "BOOT");
    card.head[450] = 7;
    // The partition ends at sector 32,768 + 60,000 = 92,768, which leaves 7232 sectors free behind
    // it.
    qToLittleEndian(quint32(32'768), card.head.data() + 454);
    qToLittleEndian(quint32(60'000), card.head.data() + 458);
    card.head.replace(510, 2, "\x55\xaa");
    return card;
}

// Moves the partition but keeps its type. Both values are stored with the low byte first.
void setPartition(Sectors& card, quint32 start, quint32 count) {
    qToLittleEndian(start, card.head.data() + 454);
    qToLittleEndian(count, card.head.data() + 458);
}

TEST(PartitionTable, RefusesEveryCardButThoseThatCamerasFormat) {
    struct Case {
        std::function<void(Sectors&)> change;
        QString refusal;
        quint64 sectors = cardSize;
        qint64 blockSize = 512;
    };
    // Limits are tested one step beyond: a start of 33 where 34 is the first allowed, byte 17,407
    // as the last of sector 33, and an end at 2048 + 97,953 = 100,001 on a card of 100,000
    // sectors. Byte 466 is the type of the second entry, 16 bytes behind that of the first. In the
    // last case, start and count add up to more than 32 bits can hold.
    const Case cases[] = {
        {[](Sectors&) {}, "Sector size 4096 instead of 512 bytes.", cardSize, 4096},
        {[](Sectors&) {}, "Card too small or not readable.", 64},
        {[](Sectors& card) { card = {}; }, "Card too small or not readable."},
        {[](Sectors& card) { card.head[511] = 0; }, "No MBR at the start of the card."},
        {[](Sectors& card) {
             card.head.replace(512, 8, "EFI PART");
             card.head[450] = char(0xee);
         },
         "The card already has a GPT (locked or formatted differently)."},
        {[](Sectors& card) { card.head[450] = 0x0c; }, "Partition is not exFAT/NTFS (type 0x0C)."},
        {[](Sectors& card) { card.head[466] = 7; }, "More than one partition."},
        {[](Sectors& card) { setPartition(card, 2048, 0); }, "Partition is empty."},
        {[](Sectors& card) { setPartition(card, 33, 1000); }, "Partition starts before sector 34."},
        {[](Sectors& card) { card.head[17'407] = 1; }, "Sectors 1 to 33 are not empty."},
        {[](Sectors& card) { setPartition(card, 2048, cardSize - 2047); },
         "Partition extends past the end of the card."},
        {[](Sectors& card) { setPartition(card, 0xffffffff, 0xffffffff); },
         "Partition extends past the end of the card."},
    };
    for (const Case& wrong : cases) {
        // A fresh card for each case, so that the changes do not add up.
        Sectors card = cameraCard();
        wrong.change(card);
        try {
            analyse(card, wrong.sectors, wrong.blockSize);
            ADD_FAILURE() << "not refused: " << wrong.refusal.toStdString();
        } catch (const LockError& error) {
            EXPECT_EQ(error.kind(), LockError::Kind::layout);
            EXPECT_EQ(error.message().en, wrong.refusal);
        }
    }
}

TEST(PartitionTable, UsesTheEndOfTheCardOnlyWhereItIsFree) {
    Sectors card = cameraCard();
    EXPECT_EQ(analyse(card, cardSize, 512),
              (Layout{.totalSectors = cardSize, .start = 32'768, .count = 60'000, .backupGPT = true}));
    // Leaves 33 sectors free, exactly what the backup table needs. One sector more in the
    // partition leaves 32, and there is no backup.
    setPartition(card, 34, cardSize - 34 - 33);
    EXPECT_TRUE(analyse(card, cardSize, 512).backupGPT);
    setPartition(card, 34, cardSize - 34 - 32);
    EXPECT_FALSE(analyse(card, cardSize, 512).backupGPT);
    setPartition(card, 34, cardSize - 34);
    EXPECT_FALSE(analyse(card, cardSize, 512).backupGPT);
    card = cameraCard();
    // The partition leaves room here, but one byte other than zero in the last 33 sectors is
    // enough to count them as used.
    card.tail[100] = 1;
    EXPECT_FALSE(analyse(card, cardSize, 512).backupGPT);
}

// Whether the kernel and other tools accept the whole table is tested with real cards.
TEST(PartitionTable, KeepsWhatBelongsToTheCardAndWritesItsOwnIds) {
    // The customary check value of CRC-32.
    EXPECT_EQ(crc32("123456789"), 0xcbf43926);
    EXPECT_EQ(crc32({}), 0u);

    const QByteArray head = cameraCard().head;
    const QUuid disk(u"{00112233-4455-6677-8899-AABBCCDDEEFF}"_s), partition = QUuid::createUuid();
    // 6,000,000,000 sectors do not fit into 32 bits, so the entry in sector 0 has to hold ffffffff
    // as its count. The layout asks for no backup table, hence the empty tail.
    const Layout large{.totalSectors = 6'000'000'000, .start = 32'768, .count = 60'000};
    const Sectors locked = lockedSectors(head, large, disk, partition);
    EXPECT_EQ(locked.head.size(), headSectors * sectorSize);
    EXPECT_TRUE(locked.tail.isEmpty());
    EXPECT_EQ(locked.head.first(446), head.first(446));
    EXPECT_EQ(locked.head.mid(446, 66).toHex().first(32), "00000200eeffffff01000000ffffffff");
    // The first three parts of the id are stored with the low byte first, 00112233 as 33221100,
    // and the rest in reading order.
    EXPECT_EQ(locked.head.mid(512 + 56, 16).toHex(), "33221100554477668899aabbccddeeff");
    EXPECT_EQ(diskGUIDOf(locked.head), disk);
    EXPECT_EQ(partitionGUIDOf(locked.head), partition);
}

}  // namespace
