#pragma once

#include "Support/Date.h"
#include "Volumes/USBLink.h"
#include "Volumes/VolumeInfo.h"
#include "Workflow/ReadTest.h"

// Finds out how fast and how reliably a card reader or a backup drive works: a bad cable, a port that only
// does USB 2, a drive that hangs, disconnects or returns other bytes. What it means for the user is said by
// DeviceTest::judge.
namespace DeviceTest {

using Progress = ReadTest::Progress;  // told on another thread

enum class Kind { card, drive };

struct Target {
    Target(const VolumeInfo& volume, Kind kind, bool mayWrite)
        : volume(volume), kind(kind), mayWrite(mayWrite && kind == Kind::drive) {}

    VolumeInfo volume;
    Kind kind;
    bool mayWrite;  // a file of our own; never on a card
};

struct Limits {
    quint64 bytes = 1 << 30;
    double seconds = 6;                       // for reading, and for writing
    std::chrono::duration<double> stall{20};  // without any progress, the device hangs
};

struct Outcome {
    quint64 readBytes = 0;
    double readSeconds = 0;
    quint64 writeBytes = 0;
    double writeSeconds = 0;  // until everything is on the medium
    qint64 errors = 0;
    qint64 previousErrors = 0;  // of a reader, in its latest tests and copies
    bool wrongData = false;     // the drive returned other bytes than were written
    bool vanished = false;
    bool stalled = false;
    bool fromMemory = false;  // see ReadTest; reading was not measured
    std::optional<double> usualRead;
    std::optional<double> usualWrite;
    std::optional<USBLink> link;
    std::optional<double> used;  // how full the volume is, 0 to 1
    Date finishedAt = currentDate();

    // None when too little was transferred to tell.
    std::optional<double> readMBps() const;
    std::optional<double> writeMBps() const;
};

// The worker owns all that it touches, since one that hangs in a dead device outlives the test.
using Work = std::function<Outcome(const Target&, const Limits&, const CancelToken&, const Progress&)>;

// On the calling thread.
Outcome measure(const Target& target, const Limits& limits, const CancelToken& cancel,
                const Progress& progress);

// Waits for the test of one device, though never for one that hangs. None when it was cancelled, or when the
// device was to be unmounted.
std::optional<Outcome> run(const Target& target, const Limits& limits, const CancelToken& cancel,
                           const Progress& progress, const Work& work = measure);

}  // namespace DeviceTest
