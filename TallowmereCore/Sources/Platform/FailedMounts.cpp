/*
 * Keeps one list per process of external mounts that have failed or were noted as writable, and
 * answers which of them have failed. The functions at the end filter what they are told and pass
 * it to a single object, built on first use, whose lock guards the list. Its queries first drain
 * the kernel's inotify events, so that file systems which have gone are forgotten before the
 * answer is given. The keys of failed drives go to the preferences and are matched with the
 * mounted drives when the object is built.
 */
#include "Platform/FailedMounts.h"

#include <errno.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <QFile>
#include <mutex>

#include "Platform/DeviceTree.h"
#include "Platform/FileIO.h"
#include "Platform/Preferences.h"
#include "Support/TimedCall.h"

namespace {

// Adding a watch has to look up the mount point, which can block on a drive that hangs. After this
// time the drive is entered without a watch.
constexpr std::chrono::seconds patience(5);

// EROFS is left out because it proves nothing by itself: FailedMounts::note weighs it against what
// is known of the mount.
bool isOfDrive(int error) {
    return error == EIO || error == ENODATA || error == EREMOTEIO || error == ETIMEDOUT || error == ENOLINK;
}

// Which volume it is, on which medium: one that is plugged in again is mounted anew.
QString keyOf(const Mount& mount) {
    const auto device = Mounts::device(mount);
    const auto disk =
        device ? DeviceTree(DeviceTree::Contents::overview).describe(*device) : std::optional<DiskInfo>();
    // UUID "1A2B-3C4D" on medium 7 gives "1A2B-3C4D 7". Without a UUID the key is empty: the drive
    // is still tracked in this process, but store() leaves it out.
    return disk && disk->volumeUUID ? u"%1 %2"_s.arg(*disk->volumeUUID).arg(disk->medium) : QString();
}

// Shares have no device.
bool canBeMountedAnew(const Mount& mount) {
    return Mounts::isExternal(mount.mountPoint) && Mounts::device(mount);
}

class Failures {
public:
    Failures() {
        const QStringList before = Preferences::drivesFailedMounts.value();
        if (before.isEmpty()) return;
        for (const Mount& mount : Mounts::all())
            if (Mounts::isExternal(mount.mountPoint))
                if (const QString key = keyOf(mount); before.contains(key)) watch(mount, key, true);
        // Only drives found again were entered above, so this drops the keys of all others. No
        // lock is needed: nobody else can reach the object while it is being built.
        store();
    }

    // watch() takes the lock itself, and the mutex is not recursive, so it must be called without
    // it. Should two threads pass the check together, watch() merges them into one entry.
    void note(const Mount& mount) {
        if (contains(mount)) return;
        watch(mount, keyOf(mount), true);
        const std::lock_guard guard(lock);
        store();
    }

    // An entry that has not failed records that the drive could be written to. That is what later
    // turns an EROFS into a failure.
    void noteWritable(const Mount& mount) {
        if (!isWatched(mount)) watch(mount, keyOf(mount), false);
    }

    bool isWatched(const Mount& mount) {
        const std::lock_guard guard(lock);
        forgetUnmounted();
        return find(mount) != drives.end();
    }

    QList<Mount> all() {
        const std::lock_guard guard(lock);
        forgetUnmounted();
        QList<Mount> mounts;
        for (const Drive& drive : std::as_const(drives))
            if (drive.hasFailed) mounts << drive.mount;
        return mounts;
    }

    bool contains(const Mount& mount) {
        const std::lock_guard guard(lock);
        forgetUnmounted();
        const auto drive = find(mount);
        return drive != drives.end() && drive->hasFailed;
    }

private:
    struct Drive {
        Mount mount;
        QString key;
        int watch;  // below 0 when there is none left, or the drive does not answer
        bool hasFailed;

        bool isUnwatched() const { return watch < 0; }
        // No other file system gets the number of its device while it is there.
        bool isAt(const Mount& other) const {
            return mount.major == other.major && mount.minor == other.minor;
        }
    };

    QList<Drive>::iterator find(const Mount& mount) {
        return std::ranges::find_if(drives, [&](const Drive& drive) { return drive.isAt(mount); });
    }

    // The kernel tells who watches a folder when its file system has gone, which no table does: the next one
    // may have the same place, device and number. Without a watch, it has to be missed in the table.
    void watch(const Mount& mount, const QString& key, bool hasFailed) {
        // The descriptor and the path are copied into the call, so that it needs neither this
        // object nor the mount if it outlasts the wait.
        const auto watch =
            callWithin(patience, [events = events, path = QFile::encodeName(mount.mountPoint)] {
                // A watch has to ask for some event. IN_UNMOUNT and IN_IGNORED, which matter in
                // forgetUnmounted(), come unasked.
                return inotify_add_watch(events, path.constData(), IN_DELETE_SELF);
            });
        const std::lock_guard guard(lock);
        // The drive may be here already, noted as writable or added by another thread meanwhile. A
        // failure once set is not taken back.
        if (const auto drive = find(mount); drive != drives.end())
            drive->hasFailed |= hasFailed;
        else
            drives.append({mount, key, watch.value_or(-1), hasFailed});
    }

    // The caller holds the lock. The read does not block: it returns -1 once the queue is empty,
    // which ends the loop.
    void forgetUnmounted() {
        if (drives.isEmpty()) return;
        const qsizetype before = drives.size();
        alignas(inotify_event) char buffer[4096];
        for (ssize_t size; (size = read(events, buffer, sizeof buffer)) > 0;)
            for (const char* at = buffer; at < buffer + size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(at);
                // An unmount sends both events; the second finds nothing left to remove.
                if (event->mask & (IN_UNMOUNT | IN_IGNORED))
                    drives.removeIf([&](const Drive& drive) { return drive.watch == event->wd; });
                // Events vary in length: a fixed head, then as many bytes of name as it says.
                at += sizeof(inotify_event) + event->len;
            }
        if (std::ranges::any_of(drives, &Drive::isUnwatched))
            drives.removeIf([mounts = Mounts::all()](const Drive& drive) {
                // An empty table is taken for one that could not be read, not for every drive
                // having gone.
                return drive.isUnwatched() && !mounts.isEmpty() &&
                       std::ranges::none_of(mounts, [&](const Mount& mount) { return drive.isAt(mount); });
            });
        if (drives.size() != before) store();
    }

    void store() const {
        QStringList keys;
        for (const Drive& drive : drives)
            if (drive.hasFailed && !drive.key.isEmpty()) keys << drive.key;
        Preferences::drivesFailedMounts.set(keys);
    }

    // If this fails, adding watches fails too, and all entries are checked against the mount table
    // instead.
    const int events = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    std::mutex lock;
    QList<Drive> drives;  // guarded by the lock
};

Failures& failures() {
    static Failures failures;
    return failures;
}

}  // namespace

void FailedMounts::note(int fd, int error) {
    if (!isOfDrive(error) && error != EROFS) return;
    const auto mount = Mounts::holding(QFile::symLinkTarget(FileIO::heldPath(fd)));
    if (!mount || !canBeMountedAnew(*mount)) return;
    // A drive mounted read-only from the start is not watched, so its EROFS is ignored. After
    // noteWritable() the same error marks it as failed, unless the mount is meant to be read-only.
    // EIO counts in either case.
    const bool isMeant = mount->isMeantReadOnly || !failures().isWatched(*mount);
    if (error != EROFS || !isMeant) failures().note(*mount);
}

void FailedMounts::noteWritable(const Mount& mount) {
    if (!mount.readOnly && canBeMountedAnew(mount)) failures().noteWritable(mount);
}

bool FailedMounts::contains(const Mount& mount) {
    return failures().contains(mount);
}

QList<Mount> FailedMounts::all() {
    return failures().all();
}
