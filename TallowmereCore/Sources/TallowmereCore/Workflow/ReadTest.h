#pragma once

#include <QStringList>
#include <functional>

#include "Support/CancelToken.h"

// Reads the largest files on a card or a drive, to see how fast and how cleanly they come from the medium.
struct ReadTest {
    using Progress = std::function<void(double)>;  // 0 to 1; also a sign of life

    quint64 bytes = 0;  // 0 with `fromMemory`: a speed that includes the system's memory says nothing
    double seconds = 0;
    qint64 errors = 0;        // files that could not be opened or read on
    bool fromMemory = false;  // the system may not forget what it knows of this device

    // Ends at the first of the two limits. Never throws.
    static ReadTest run(const QString& folder, quint64 maxBytes, double maxSeconds, const CancelToken& cancel,
                        const Progress& progress);

    // Those that were found within the time, nothing hidden.
    static QStringList largestFiles(const QString& folder, double seconds);
};
