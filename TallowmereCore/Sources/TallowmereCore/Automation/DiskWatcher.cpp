/*
 * Follows disks as they appear, change and go, and keeps camera cards from being mounted writable.
 * When asked whether a volume may be mounted, it refuses one that looks like a card and mounts it
 * read-only itself, on another thread. The watch's handlers and these threads share one State,
 * which lives on after the DiskWatcher if a thread still needs it. Until the watch has begun,
 * volumes are merely collected; begin() tells of them together, and see() and lose() tell of what
 * happens afterwards.
 */
#include "Automation/DiskWatcher.h"

#include <mutex>
#include <thread>

#include "Account/Distribution.h"
#include "Files/AppLog.h"
#include "Volumes/DiskUtil.h"

using namespace std::chrono_literals;

namespace {

// Given to each mount and unmount separately. remountReadOnly() may need three of them, so 60
// seconds in all.
constexpr std::chrono::seconds patience(20);
constexpr quint64 largestCard = 1'100'000'000'000;
constexpr quint64 largestRemovable = 4'000'000'000'000;

bool canRemount() {
    return currentDistribution() == Distribution::direct;
}

// Device names are used again at once, so a name stands for one medium only.
class Media {
public:
    void add(const DiskInfo& disk) { media[disk.name] = disk.medium; }
    // If disk4 was noted with medium 7 and now carries medium 9, the answer is no: marks do not
    // pass to the next card under the same name.
    bool contains(const DiskInfo& disk) const {
        const auto found = media.constFind(disk.name);
        return found != media.constEnd() && *found == disk.medium;
    }
    bool remove(const DiskInfo& disk) { return contains(disk) && media.remove(disk.name); }

private:
    QMap<QString, quint64> media;
};

}  // namespace

struct DiskWatcher::State : std::enable_shared_from_this<State> {
    const std::shared_ptr<Disks> disks = Disks::current();
    Callbacks callbacks;

    mutable std::mutex lock;  // guards what follows; never held while a disk is asked or a callback runs
    bool hasStarted = false, hasBegun = false;
    bool isEnabled = canRemount();
    QSet<QString> protectedVolumes;
    // The last description by device name, including disks that are not mounted.
    QMap<QString, DiskInfo> known;
    Media preexisting;
    // Exempt from wantsReadOnly(), because mounting read-only failed or the user asked for a
    // normal mount.
    Media leftWritable;
    Media madeReadOnly;

    // Takes both new and changed disks. A new one has an empty `before`, so it is told only if it
    // is mounted.
    void see(const DiskInfo& disk) {
        DiskInfo before;
        {
            const std::lock_guard guard(lock);
            before = std::exchange(known[disk.name], disk);
            if (!hasBegun) {
                if (disk.mountPath) preexisting.add(disk);
                return;
            }
            // Other changes are stored in `known` but not told.
            if (before.mountPath == disk.mountPath && before.isMountedReadOnly == disk.isMountedReadOnly)
                return;
        }
        DiskUtil::forget(disk.name);
        // A move from one path to another is told as unmounted, then mounted. If just the write
        // protection changes, mounted alone is told.
        if (before.mountPath && before.mountPath != disk.mountPath) callbacks.unmounted(before);
        if (disk.mountPath) callbacks.mounted(disk);
    }

    void begin() {
        QList<DiskInfo> mounted;
        {
            const std::lock_guard guard(lock);
            // Set under the same lock under which the list is made, so a disk is either in the
            // list or told by see(), and none falls between the two.
            hasBegun = true;
            for (const DiskInfo& disk : std::as_const(known))
                if (disk.mountPath) mounted << disk;
        }
        callbacks.begun(mounted);
    }

    void lose(const DiskInfo& disk) {
        {
            const std::lock_guard guard(lock);
            known.remove(disk.name);
            // Marks are removed only if the medium matches, so news of an old card cannot clear
            // those of its successor.
            for (Media* media : {&preexisting, &leftWritable, &madeReadOnly}) media->remove(disk);
        }
        DiskUtil::forget(disk.wholeDisk);
        callbacks.gone(disk);
    }

    // Answers at once, from what is known.
    bool mayMount(const DiskInfo& disk) {
        if (!wantsReadOnly(disk)) return true;
        // The mount may take as long as `patience`, and the answer must not wait for it. If it
        // fails, the card stays unmounted and is told as held back.
        run(disk, [](State& state, const DiskInfo& disk) {
            if (const auto failure = state.mountReadOnly(disk)) state.holdBack(disk, *failure);
        });
        return false;
    }

    bool wantsReadOnly(const DiskInfo& disk) const {
        const std::lock_guard guard(lock);
        // A volume without a UUID cannot be protected, so its looks decide.
        return isEnabled && !(disk.volumeUUID && protectedVolumes.contains(*disk.volumeUUID)) &&
               !leftWritable.contains(disk) && looksLikeCard(disk);
    }

    // On a thread of its own, unless another medium has taken the place of this one.
    void run(const DiskInfo& disk, void (*task)(State&, const DiskInfo&)) {
        // Detached, so nobody waits for a stuck disk; `self` keeps the State alive until the task
        // ends.
        std::thread([self = shared_from_this(), disk, task] {
            if (self->disks->medium(disk.name) == disk.medium) task(*self, disk);
        }).detach();
    }

    Disks::Failure mountReadOnly(const DiskInfo& disk) {
        {
            const std::lock_guard guard(lock);
            // Noted before the mount, so that remountWritable() already works for whoever hears of
            // the volume before mount() returns.
            madeReadOnly.add(disk);
        }
        const auto failure = disks->mount(disk.name, true, patience);
        if (!failure) return failure;
        AppLog::write(u"%1 cannot be mounted read-only: %2"_s.arg(nameOf(disk), *failure));
        const std::lock_guard guard(lock);
        // From now on mayMount() lets the volume through, which a later writable mount relies on.
        leftWritable.add(disk);
        return failure;
    }

    // If the unmount is refused, the volume stays mounted as it was. If only the read-only mount
    // fails, it is mounted writable again, and held back if that fails too.
    void remountReadOnly(const DiskInfo& disk) {
        if (const auto refusal = disks->unmount(disk.name, patience)) {
            AppLog::write(u"%1 cannot be unmounted, to mount it read-only: %2"_s.arg(nameOf(disk), *refusal));
            const std::lock_guard guard(lock);
            leftWritable.add(disk);
        } else if (!mountReadOnly(disk)) {
            return;
        } else if (const auto failure = disks->mount(disk.name, false, patience)) {
            return holdBack(disk, *failure);
        }
        // It is mounted as before. Unless the watch has seen it unmounted, nobody else tells.
        {
            const std::lock_guard guard(lock);
            // No path here means that the watch saw the unmount, and see() will tell of the new
            // mount. With the path still there, see() would find nothing changed and stay silent,
            // so it is told below.
            if (!known.value(disk.name).mountPath) return;
        }
        const auto now = disks->describe(disk.name);
        if (now && now->mountPath && now->medium == disk.medium) callbacks.mounted(*now);
    }

    void holdBack(const DiskInfo& disk, const QString& reason) {
        // The attempt may have lasted a while; a card that was swapped meanwhile is not reported.
        if (disks->medium(disk.name) == disk.medium) callbacks.heldBack(disk, reason);
    }

    static QString nameOf(const DiskInfo& disk) {
        return u"“%1” (%2)"_s.arg(disk.volumeName.value_or(QString()), disk.name);
    }
};

DiskWatcher::DiskWatcher() : state(std::make_shared<State>()) {}

DiskWatcher::~DiskWatcher() {
    if (!watch) return;
    watch.reset();
    state->disks->holdCards(false);
}

void DiskWatcher::start(Callbacks callbacks) {
    state->callbacks = std::move(callbacks);
    {
        const std::lock_guard guard(state->lock);
        // Set before the switch is read below: an earlier change is picked up there, a later one
        // is passed on by setEnabledReadOnlyMount() itself.
        state->hasStarted = true;
    }
    state->disks->holdCards(enabledReadOnlyMount());
    watch = state->disks->watch({
        .appeared = [state = state](const DiskInfo& disk) { state->see(disk); },
        .begun = [state = state] { state->begin(); },
        .changed = [state = state](const DiskInfo& disk) { state->see(disk); },
        .gone = [state = state](const DiskInfo& disk) { state->lose(disk); },
        .mayMount = [state = state](const DiskInfo& disk) { return state->mayMount(disk); },
        .notMounted =
            [](const DiskInfo& disk, const QString& reason) {
                AppLog::write(u"%1 cannot be mounted: %2"_s.arg(State::nameOf(disk), reason));
            },
    });
}

bool DiskWatcher::enabledReadOnlyMount() const {
    const std::lock_guard guard(state->lock);
    return state->isEnabled;
}

void DiskWatcher::setEnabledReadOnlyMount(bool on) {
    on = on && canRemount();
    {
        const std::lock_guard guard(state->lock);
        // The exchange comes first, so a value set before the start is stored for start() to pass
        // on.
        if (std::exchange(state->isEnabled, on) == on || !state->hasStarted) return;
    }
    state->disks->holdCards(on);
}

QSet<QString> DiskWatcher::protectedVolumes() const {
    const std::lock_guard guard(state->lock);
    return state->protectedVolumes;
}

void DiskWatcher::setProtectedVolumes(const QSet<QString>& uuids) {
    const std::lock_guard guard(state->lock);
    state->protectedVolumes = uuids;
}

bool DiskWatcher::wantsReadOnly(const DiskInfo& disk) const {
    return state->wantsReadOnly(disk);
}

bool DiskWatcher::looksLikeCard(const DiskInfo& disk) {
    const QString image = u"Disk Image"_s;
    // Built-in disks are ruled out, except removable ones and those in a Secure Digital slot.
    if (disk.isInternal && !disk.isRemovable && disk.busProtocol != u"Secure Digital"_s) return false;
    if (disk.busProtocol == image || disk.mediaName == image) return false;
    static const QSet<QString> ofCameras{u"exfat"_s, u"msdos"_s, u"udf"_s};
    // An unknown file system counts as no card.
    if (!ofCameras.contains(disk.fileSystem.value_or(QString()).toLower())) return false;
    // A size of 2'000'000'000'000 passes for a removable disk, but not for a fixed one.
    return disk.size <= (disk.isRemovable ? largestRemovable : largestCard);
}

bool DiskWatcher::wasMountedBeforeStart(const DiskInfo& disk) const {
    const std::lock_guard guard(state->lock);
    return state->preexisting.contains(disk);
}

bool DiskWatcher::isLeftWritable(const DiskInfo& disk) const {
    const std::lock_guard guard(state->lock);
    return state->leftWritable.contains(disk);
}

void DiskWatcher::remountReadOnly(const DiskInfo& disk) {
    state->run(disk, [](State& state, const DiskInfo& disk) { state.remountReadOnly(disk); });
}

void DiskWatcher::remountWritable(const DiskInfo& disk) {
    {
        const std::lock_guard guard(state->lock);
        // Taking the mark away is what makes this work once: a second call finds none and returns.
        if (!state->madeReadOnly.remove(disk)) return;
    }
    state->run(disk, [](State& state, const DiskInfo& disk) {
        auto failure = state.disks->unmount(disk.name, patience);
        if (!failure) {
            failure = state.disks->mount(disk.name, false, patience);
            // Better read-only again than not mounted at all. The log gives the reason why the
            // writable mount failed, not how this attempt ends.
            if (failure) state.disks->mount(disk.name, true, patience);
        }
        if (failure) AppLog::write(u"%1 cannot be made writable: %2"_s.arg(State::nameOf(disk), *failure));
    });
}

void DiskWatcher::mountNormally(const QString& name) {
    DiskInfo disk;
    {
        const std::lock_guard guard(state->lock);
        if (!state->known.contains(name)) return;
        disk = state->known[name];
        // Marked before the mount, or mayMount() would refuse the volume again.
        state->leftWritable.add(disk);
    }
    state->run(disk, [](State& state, const DiskInfo& disk) {
        if (const auto failure = state.disks->mount(disk.name, false, patience))
            state.holdBack(disk, *failure);
    });
}
