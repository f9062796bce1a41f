/*
 * Measures how fast a card or drive reads and writes, and notices when it hangs or disconnects.
 * run starts the work, normally measure, on a detached thread and waits for it with a Watch that
 * both sides share: the worker sends heartbeats and at last its outcome, and the waiting side
 * cancels through the worker's own token. measure reads earlier results first, then tests, and
 * notes a drive's new figures for later comparisons.
 */
#include "Workflow/DeviceTest.h"

#include <QFileInfo>
#include <condition_variable>
#include <thread>

#include "Platform/DriveReader.h"
#include "Platform/Mounts.h"
#include "Support/TimedCall.h"
#include "Volumes/IOKitDevice.h"
#include "Workflow/ReaderDiagnosis.h"
#include "Workflow/WriteTest.h"

using namespace std::chrono_literals;

namespace {

// How long run still waits for the worker to end by itself after a cancel.
constexpr auto patienceWithCancelled = 3s;

std::optional<double> measuredSpeed(quint64 bytes, double seconds) {
    // Small amounts count only if they took at least 2 seconds, as short bursts say little:
    // 50,000,000 bytes in 1 second give none, in 2 seconds 25 MB/s. From 100,000,000 bytes on, any
    // time above zero will do.
    if (bytes == 0 || seconds <= 0 || (bytes <= 99'999'999 && seconds < 2)) return std::nullopt;
    return double(bytes) / seconds / 1e6;
}

void noteDrive(const VolumeInfo& drive, const QString& key, const DeviceTest::Outcome& outcome) {
    const auto add = [&](quint64 bytes, double seconds, const QString& source) {
        // Without bytes there is no entry, so a test that only read adds nothing under “write”.
        // The errors are those of the whole test and go with either entry.
        if (bytes > 0)
            ReaderDiagnosis::add({.date = currentDate(),
                                  .card = drive.name,
                                  .bytes = bytes,
                                  .seconds = seconds,
                                  .errors = outcome.errors,
                                  .source = source},
                                 key);
    };
    add(outcome.readBytes, outcome.readSeconds, u"read"_s);
    add(outcome.writeBytes, outcome.writeSeconds, u"write"_s);
}

void take(const ReadTest& test, DeviceTest::Outcome& outcome) {
    outcome.readBytes = test.bytes;
    outcome.readSeconds = test.seconds;
    outcome.errors = test.errors;
    outcome.fromMemory = test.fromMemory;
}

}  // namespace

std::optional<double> DeviceTest::Outcome::readMBps() const {
    return measuredSpeed(readBytes, readSeconds);
}

std::optional<double> DeviceTest::Outcome::writeMBps() const {
    return measuredSpeed(writeBytes, writeSeconds);
}

DeviceTest::Outcome DeviceTest::measure(const Target& target, const Limits& limits, const CancelToken& cancel,
                                        const Progress& progress) {
    const VolumeInfo& volume = target.volume;
    Outcome outcome;
    if (volume.capacity > 0) outcome.used = double(volume.used()) / double(volume.capacity);
    if (!volume.physicalDisks.isEmpty()) outcome.link = IOKitDevice::usbLink(volume.physicalDisks.first());

    if (target.kind == Kind::card) {
        // Asked before the test, so that errors of this run are not taken for earlier ones.
        outcome.previousErrors = ReaderDiagnosis::recentErrors(ReaderDiagnosis::readerKey(volume));
        const auto result = ReaderDiagnosis::test(volume, limits.bytes, limits.seconds, cancel, progress);
        take(result.measured, outcome);
        outcome.usualRead = result.usualMBps;
        return outcome;
    }

    const QString key = u"drive:"_s + volume.uuid.value_or(volume.name);
    // Read before noteDrive adds this run, or the new speed would be part of what it is compared
    // with.
    outcome.usualRead = ReaderDiagnosis::usual(key, u"read"_s);
    outcome.usualWrite = ReaderDiagnosis::usual(key, u"write"_s);
    // Twice the test size and 2 % of the capacity must stay clear. With the default limit and a
    // drive of 1,000,000,000,000 bytes, more than 22,147,483,648 bytes have to be available;
    // otherwise the test only reads.
    const quint64 room = 2 * limits.bytes + quint64(double(volume.capacity) * 0.02);
    if (target.mayWrite && !volume.isReadOnly && room < volume.available &&
        QFileInfo(volume.mountPath).isWritable())
        writeAndRead(volume, limits, cancel, progress, outcome);
    else
        take(ReadTest::run(volume.mountPath, limits.bytes, limits.seconds, cancel, progress), outcome);
    // A cancelled test is not noted. run cancels this token after a stall as well, so a worker
    // that wakes up later does not spoil the usual values.
    if (!cancel.isCancelled()) noteDrive(volume, key, outcome);
    return outcome;
}

std::optional<DeviceTest::Outcome> DeviceTest::run(const Target& target, const Limits& limits,
                                                   const CancelToken& cancel, const Progress& progress,
                                                   const Work& work) {
    struct Watch {
        Heartbeat heart;
        CancelToken cancel;  // the worker's own
        std::mutex lock;
        std::condition_variable ended;
        std::optional<Outcome> result;  // guarded by the lock
    };
    // Shared ownership keeps the lock, the token and the result alive for a detached worker that
    // ends long after run has returned.
    const auto watch = std::make_shared<Watch>();
    // Taken before the test starts, to be checked against the state afterwards.
    const auto mount = Mounts::holding(target.volume.mountPath);
    // An unmount request cancels the worker through its own token. The caller's token stays
    // untouched, which is why both are checked at the end.
    const DriveReader reader(target.volume.mountPath, [watch] { watch->cancel.cancel(); });
    std::thread([watch, target, limits, progress, work] {
        Outcome outcome;
        try {
            outcome = work(target, limits, watch->cancel, [&](double fraction) {
                watch->heart.beat();
                if (progress && !watch->cancel.isCancelled()) progress(fraction);
            });
        } catch (const std::exception&) {
            // The outcome was not assigned when work threw, so it holds a single error and no
            // figures.
            outcome.errors = 1;
        }
        const std::lock_guard guard(watch->lock);
        watch->result = outcome;
        watch->ended.notify_all();
    }).detach();

    std::optional<Heartbeat::Clock::time_point> cancelled;
    std::unique_lock guard(watch->lock);
    // Wakes at least every 100 ms to look at the caller's token and the heartbeat. The lock is
    // released while waiting, so the worker can store its result.
    while (!watch->ended.wait_for(guard, 100ms, [&] { return watch->result.has_value(); })) {
        const auto now = Heartbeat::Clock::now();
        if (cancel.isCancelled()) {
            watch->cancel.cancel();
            // Keeps the time at which the cancel was first seen; renewing it on each round would
            // never let the patience run out.
            if (!cancelled) cancelled = now;
            if (now - *cancelled > patienceWithCancelled) return std::nullopt;
        } else if (now - watch->heart.lastBeat() > limits.stall) {
            watch->cancel.cancel();
            // Returned without waiting for the worker, so stalled is the only finding and no
            // speeds come with it.
            return Outcome{.stalled = true};
        }
    }
    if (cancel.isCancelled() || watch->cancel.isCancelled()) return std::nullopt;
    Outcome outcome = *watch->result;
    // A drive that was pulled out may stay in the list of mounts.
    outcome.vanished = !mount || mount->mountPoint != target.volume.mountPath || !Mounts::isConnected(*mount);
    return outcome;
}
