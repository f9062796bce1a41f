#pragma once

#include <memory>

#include "Lock/LockError.h"
#include "Platform/RawDisk.h"

namespace CardLock {

// The sectors of a whole card, outside its file system. No card keeps us waiting for ever: one that does not
// answer has failed, and is not asked again. Failures are thrown as LockError::io.
class BlockDevice {
public:
    // For writing, the card must be unmounted. May wait for an administrator's consent.
    BlockDevice(const QString& disk, bool write);

    quint64 sectorCount() const { return raw->sectorCount(); }
    qint64 blockSize() const { return raw->sectorSize(); }

    QByteArray read(quint64 sector, qint64 count);
    void write(quint64 sector, const QByteArray& data);

    // The system looks at the card's partitions again if anything was written.
    void close();

private:
    template <class Work>
    auto ask(const LText& failure, Work work);

    std::shared_ptr<RawDisk> raw;  // shared with a thread that may be stuck in it
    bool isStuck = false;
};

}  // namespace CardLock
