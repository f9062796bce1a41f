/*
 * Tests the connected devices one after the other on a background thread, while this object stays
 * on the main thread. start() takes what a run needs: a fresh token, a handle on background work
 * and the countdowns of the cards. The run then posts begin() before each test and the outcome
 * after it, and finish() gives back the handle and settles the countdowns. Results are kept by
 * mount path, so a watch on the mounts, set up by the first start(), drops those whose device has
 * changed.
 */
#include "Model/DeviceTestModel.h"

#include <QDeadlineTimer>

#include "Model/BackgroundWork.h"
#include "Platform/Disks.h"
#include "Support/InBackground.h"

using namespace std::chrono_literals;
using DeviceTest::Kind;
using DeviceTest::Target;

namespace {

std::optional<DeviceTest::Outcome> testForReal(const Target& target, const CancelToken& cancel,
                                               const DeviceTest::Progress& progress) {
    return DeviceTest::run(target, {}, cancel, progress);
}

}  // namespace

// An empty test stands for testForReal. The name in the initializer's brackets is the parameter,
// not the member.
DeviceTestModel::DeviceTestModel(AutomationController& controller, DriveList& drives,
                                 BackgroundWork& backgroundWork, Test test)
    : controller(controller),
      drives(drives),
      backgroundWork(backgroundWork),
      test(test ? std::move(test) : testForReal) {
    // Later, since this changes the queue again.
    connect(&controller, &Observable::changed, this, &DeviceTestModel::followQueue, Qt::QueuedConnection);
    // A drive that somebody else reads would seem slow.
    connect(&backgroundWork, &Observable::changed, this, [this] {
        // This only sets the token. The run notices it and still ends through finish(), which lets
        // the held cards go on.
        if (isRunning() && this->backgroundWork.isReading()) cancel();
    });
}

// The order of the steps decides more than the list's order: the first entry for a mount path
// wins, with its kind and its right to write. A card at /media/A001 that is also a destination is
// added as a card with mayWrite false, and the later add() for the same path does nothing.
QList<Target> DeviceTestModel::targets() const {
    QList<VolumeInfo> cards;
    for (const CardItemPtr& item : controller.items())
        if (const auto& volume = item->state().volume; volume && controller.isThere(item)) cards << *volume;
    // Stable, so that cards of the same name stay in the order of the queue.
    std::stable_sort(cards.begin(), cards.end(),
                     [](const VolumeInfo& a, const VolumeInfo& b) { return a.name < b.name; });

    QList<Target> targets;
    const auto add = [&](const VolumeInfo& volume, Kind kind, bool mayWrite) {
        if (std::ranges::none_of(
                targets, [&](const Target& other) { return other.volume.mountPath == volume.mountPath; }))
            targets << Target(volume, kind, mayWrite);
    };
    // First, so that a card is only read, even if it is a destination too.
    for (const VolumeInfo& card : std::as_const(cards))
        if (std::ranges::any_of(drives.volumes(), [&](const VolumeInfo& volume) {
                // The volume in a card's state must match a drive that is listed now, by path and
                // by device. Otherwise the card is not offered for a test.
                return volume.mountPath == card.mountPath && volume.bsdName == card.bsdName;
            }))
            add(card, Kind::card, false);
    // Only destinations of the active project may be written to.
    if (const auto project = controller.context()->projects->active())
        for (const ProjectDestination& destination : project->destinations)
            if (const auto drive = drives.volume(destination.volumeUUID)) add(*drive, Kind::drive, true);
    const QList<VolumeInfo> others = drives.otherDrives();
    for (const VolumeInfo& drive : others) add(drive, Kind::drive, false);
    return targets;
}

QList<TestedDevice> DeviceTestModel::devices() const {
    QList<TestedDevice> devices;
    const QList<Target> targets = this->targets();
    for (const Target& target : targets) {
        TestedDevice device{.target = target, .isWaiting = waiting.contains(target.volume.mountPath)};
        // Another device may be mounted there by now.
        const auto last = results.find(target.volume.mountPath);
        if (last != results.end() && last->target.volume.bsdName == target.volume.bsdName &&
            last->target.volume.uuid == target.volume.uuid)
            device.outcome = last->outcome;
        devices << device;
    }
    return devices;
}

QList<TestedDevice> DeviceTestModel::lost() const {
    QList<TestedDevice> lost;
    // The outcome can be read without asking, because the run stores a device only when its test
    // gave one.
    for (const TestedDevice& device : results)
        if (device.outcome->vanished && std::ranges::none_of(drives.volumes(), [&](const VolumeInfo& volume) {
                return volume.mountPath == device.target.volume.mountPath;
            }))
            lost << device;
    return lost;
}

bool DeviceTestModel::isBlocked() const {
    return isRunning() || controller.devicesInUse() || backgroundWork.isRunning() ||
           backgroundWork.isReading();
}

void DeviceTestModel::start(const std::optional<Target>& only) {
    const QList<Target> targets = only ? QList<Target>{*only} : this->targets();
    if (isBlocked() || targets.isEmpty()) return;
    watchMounts();
    // A test of one device leaves the results of the others as they are.
    if (only)
        results.remove(only->volume.mountPath);
    else
        results.clear();
    progress_ = 0;
    holdsCards_ = false;
    // A new token for each run, since the last one may still be cancelled. The run gets its own
    // copy, by which stop() sees that it is still there.
    token = std::make_shared<CancelToken>();
    work = backgroundWork.begin();
    held = controller.holdCountdowns();
    for (const Target& target : targets) waiting << target.volume.mountPath;
    emit changed();

    const auto progress = [self = QPointer(this)](const QString& mountPath) {
        using Clock = std::chrono::steady_clock;
        // Each device has its own closure, and with it its own time of the last report. At most
        // one report in 200 ms is posted.
        return [self, mountPath, last = Clock::time_point()](double fraction) mutable {
            if (Clock::now() - last < 200ms) return;
            last = Clock::now();
            MainThread::post(self, [self, mountPath, fraction] {
                // A report can arrive when the next device has already begun. It must not move
                // that one's progress.
                if (self->current_ == mountPath) self->progress_ = fraction;
            });
        };
    };
    // Works on copies and reaches the model only through posted calls, as its members belong to
    // the main thread.
    const auto run = [self = QPointer(this), targets, token = token, test = test, progress] {
        for (const Target& target : targets) {
            if (token->isCancelled()) break;
            const QString path = target.volume.mountPath;
            if (!Disks::current()->isMounted(path, {})) continue;  // taken out before its turn
            MainThread::post(self, [self, path] { self->begin(path); });
            const auto outcome = test(target, *token, progress(path));
            // Without an outcome nothing is stored, and the device shows no result.
            if (!outcome) continue;
            MainThread::post(self, [self, path, device = TestedDevice{target, outcome}] {
                self->results.insert(path, device);
                emit self->changed();
            });
        }
        return token->isCancelled();
    };
    inBackground(this, run, [this, targets](bool isCancelled) { finish(targets, isCancelled); });
}

void DeviceTestModel::stop() {
    cancel();
    const QDeadlineTimer patience(4s);
    // The member holds one reference, so more than one means that the run still has its copy.
    // Without a run this returns at once, and after four seconds it gives up waiting.
    while (token.use_count() > 1 && !patience.hasExpired())  // the run has it until it ends
        std::this_thread::sleep_for(10ms);
}

void DeviceTestModel::begin(const QString& mountPath) {
    waiting.remove(mountPath);
    current_ = mountPath;
    progress_ = 0;
    emit changed();
}

void DeviceTestModel::finish(const QList<Target>& tested, bool isCancelled) {
    // Looks in the stored results, so a device that was skipped, or whose result was dropped
    // meanwhile, counts as no problem.
    const bool hasProblem = std::ranges::any_of(tested, [this](const Target& target) {
        const auto result = results.find(target.volume.mountPath);
        return result != results.end() && result->hasProblem();
    });
    waiting.clear();
    current_.reset();
    // From here on isRunning() is false, and followQueue() holds no more cards.
    work.reset();
    const QList<QUuid> cards = std::exchange(held, {});
    // After a problem the cards stay held and their list is given up: nothing here resumes them. A
    // cancelled run resumes them even if it had found a problem.
    if (hasProblem && !isCancelled)
        holdsCards_ = !cards.isEmpty();
    else
        controller.resumeCountdowns(cards);
    drives.refreshVolumes();
    emit changed();
}

void DeviceTestModel::followQueue() {
    if (!isRunning()) return;
    const auto& cards = controller.items();
    // Somebody has started a card by hand: it comes first.
    if (std::ranges::any_of(cards, [](const CardItemPtr& card) { return card->state().isRunning(); }))
        return cancel();
    // Cards that began their countdown during the test are held too, and join the list that
    // finish() resumes.
    const QList<QUuid> more = controller.holdCountdowns();
    for (const QUuid& card : more)
        if (!held.contains(card)) held << card;
}

// --- a result holds for as long as its device stays connected ----------------------------------------------

void DeviceTestModel::watchMounts() {
    if (watch) return;
    const auto tell = [self = QPointer(this)](bool isThere) {
        return [self, isThere](const DiskInfo& disk) {
            MainThread::post(self, [self, disk, isThere] { self->note(disk, isThere); });
        };
    };
    watch = Disks::current()->watch(
        {.appeared = tell(true),
         .begun = [self = QPointer(this)] { MainThread::post(self, [self] { self->knowsMounts = true; }); },
         .changed = tell(true),
         .gone = tell(false)});
}

void DeviceTestModel::note(const DiskInfo& disk, bool isThere) {
    // Stays empty for a disk that is gone or has no mount path.
    Mount now;
    if (isThere && disk.mountPath) now = {*disk.mountPath, disk.isMountedReadOnly};
    const Mount before = std::exchange(mounts[disk.name], now);
    // Until the watch has reported that it has begun, mounts are only noted. Afterwards a change
    // of the path or of the read-only state counts, and an unchanged report does nothing.
    if (!knowsMounts || before == now) return;
    // Of a device that dropped out during its test, people want to know why.
    const auto old = results.constFind(before.path);
    bool isForgotten = old != results.constEnd() && !old->outcome->vanished && results.remove(before.path);
    // Whatever is mounted at a path now ends the old result there, even that of a device that had
    // vanished.
    isForgotten |= results.remove(now.path) > 0;
    if (isForgotten) emit changed();
}
