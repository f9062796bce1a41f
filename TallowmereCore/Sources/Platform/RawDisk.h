#pragma once

#include <QByteArray>
#include <QString>

// The sectors of a whole disk, outside every file system. What is read comes from the medium, not from
// memory. Used by one thread at a time. Failures are thrown as TMError::io, after which the disk is still
// open.
class RawDisk {
public:
    // For writing, nobody else may use the disk, so its volumes must be unmounted. May wait for an
    // administrator's consent. Throws for the operation "open /dev/sdb" or "size".
    RawDisk(const QString& disk, bool write);
    ~RawDisk();
    RawDisk(const RawDisk&) = delete;
    RawDisk& operator=(const RawDisk&) = delete;

    quint64 sectorCount() const { return sectors; }
    qint64 sectorSize() const { return bytesPerSector; }

    QByteArray read(quint64 sector, qint64 count);
    // Whole sectors only. They are on the medium when this returns.
    void write(quint64 sector, const QByteArray& data);

    // The system looks at the partition table again if anything was written. When it can't, because a
    // partition is in use, the disk is closed all the same, and this throws.
    void close();

private:
    template <class Call>
    void transfer(const char* operation, Call call, quint64 sector, char* data, qint64 size);

    int device;
    quint64 sectors = 0;
    qint64 bytesPerSector = 0;
    bool isChanged = false;
};
