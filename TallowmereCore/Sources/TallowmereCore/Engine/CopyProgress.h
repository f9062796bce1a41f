#pragma once

#include <QMap>

#include "Engine/JobState.h"

// Where a running copy stands.
struct CopyProgress {
    JobPhase phase = JobPhase::copying;  // the phase that the numbers belong to
    quint64 bytesDone = 0;
    quint64 bytesTotal = 0;
    qint64 filesDone = 0;
    qint64 filesTotal = 0;
    std::optional<QString> currentFile;
    double bytesPerSecond = 0;
    quint64 cardBytesDone = 0;  // of the second read of the card
    quint64 cardBytesTotal = 0;
    double cardBytesPerSecond = 0;
    QList<double> perDestination;      // share of the read-back done, in job order
    QMap<QString, double> slowDrives;  // drives that write slowly right now, with their speed

    double fraction() const {
        if (bytesTotal > 0) return double(bytesDone) / double(bytesTotal);
        return filesTotal > 0 ? double(filesDone) / double(filesTotal) : 1;
    }
    double cardFraction() const {
        return cardBytesTotal > 0 ? double(cardBytesDone) / double(cardBytesTotal) : 0;
    }
};
