#pragma once

#include <QUuid>

#include "Lock/LockError.h"
#include "Support/Record.h"

// What a lock replaces: the old partition table (MBR) of a card as cameras format it becomes a new one (GPT)
// over exactly the same partition. Nothing here touches a disk.
namespace CardLock {

constexpr qint64 sectorSize = 512;
constexpr qint64 headSectors = 34;  // the MBR, and the header and entries of a GPT
constexpr qint64 tailSectors = 33;  // the entries and header of its second copy

// The only sectors of a card that are ever written.
struct Sectors {
    QByteArray head;  // from sector 0 on
    QByteArray tail;  // up to the last sector; empty where it stays as it is

    bool operator==(const Sectors&) const = default;
};

struct Layout {
    quint64 totalSectors = 0;
    quint64 start = 0;  // of the partition
    quint64 count = 0;
    bool backupGPT = false;  // the end of the card is free for the second copy

    quint64 end() const { return start + count - 1; }

    JSON_FIELDS(Layout, totalSectors, start, count, backupGPT)
    bool operator==(const Layout&) const = default;
};

// Throws LockError::layout for any card but one with a single exFAT or NTFS partition and nothing around it.
Layout analyse(const Sectors& card, quint64 totalSectors, qint64 blockSize);

// The ids make a locked card unlike any other.
Sectors lockedSectors(const QByteArray& head, const Layout& layout, const QUuid& diskGUID,
                      const QUuid& partitionGUID);

// The ids in the head of a locked card.
QUuid diskGUIDOf(const QByteArray& head);
QUuid partitionGUIDOf(const QByteArray& head);

quint32 crc32(const QByteArray& data);  // IEEE 802.3

}  // namespace CardLock
