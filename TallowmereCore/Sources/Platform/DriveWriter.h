#pragma once

#include <QString>

// Somebody who writes to a drive for a long time, such as a further copy. Unlike a DriveReader, nobody sends
// him away: as long as the object lives, the drive is neither ejected nor erased. What the card queue writes
// to, it says itself.
class DriveWriter {
public:
    explicit DriveWriter(const QString& path);
    ~DriveWriter();
    DriveWriter(const DriveWriter&) = delete;
    DriveWriter& operator=(const DriveWriter&) = delete;

    static bool isOn(const QString& mountPoint);

private:
    const QString path;
};
