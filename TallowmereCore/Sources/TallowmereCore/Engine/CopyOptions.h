#pragma once

#include <QtGlobal>

// By so many seconds may a copy's date differ from that of its file: FAT counts in steps of two.
constexpr double copyDateTolerance = 3;

// How a copy is made. The defaults suit a camera card and a few hard disks.
struct CopyOptions {
    qint64 blockSize = 16 * 1024 * 1024;  // one read from the card
    qint64 buffersPerDestination = 6;     // how many blocks the card may be ahead of a drive
    bool verify = true;                   // read every written copy back
    bool secondSourceRead = false;        // read the card a second time
    double slowDiskRatio = 0.35;          // a drive below this share of the fastest one is reported as slow
};
