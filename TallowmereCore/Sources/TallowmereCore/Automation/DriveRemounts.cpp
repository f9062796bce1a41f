/*
 * Looks every few seconds for mounts with failed writes, has their disks mounted anew and acts on
 * the outcome. Each look gathers the paths in use first, then lets mountAnew do the slow work in
 * the background on copies of the state, and hands its Outcome to finish. Disks that stay stuck
 * are remembered from one look to the next, so that retries can be asked for and the user's note
 * stays until they are back or gone.
 */
#include "Automation/DriveRemounts.h"

#include "Files/AppLog.h"
#include "Platform/DriveWriter.h"
#include "Platform/FailedMounts.h"

using namespace std::chrono_literals;

namespace {

constexpr auto lookInterval = 5s;
constexpr auto remountPatience = 60s;  // what waits in memory is written first

QString volumeNameOf(const DiskInfo& disk) {
    return disk.volumeName.value_or(disk.name);
}

}  // namespace

DriveRemounts::DriveRemounts(CardBoard& board, DestinationDrives& drives, CopyRetries& retries,
                             std::function<void(const DiskInfo&)> mounted)
    : board(board), drives(drives), retries(retries), mounted(std::move(mounted)) {
    QObject::connect(&timer, &QTimer::timeout, &board, [this] { look(); });
}

void DriveRemounts::start() {
    timer.start(lookInterval);
    look();
}

void DriveRemounts::look() {
    // A look can take longer than the interval: a single disk may use 60 s, in which the timer
    // fires about 12 times. Those calls are dropped, not queued.
    if (std::exchange(isLooking, true)) return;
    inBackground(
        &board, [inUse = inUse(), stuck = stuck] { return mountAnew(inUse, stuck); },
        [this](const Outcome& outcome) {
            isLooking = false;
            finish(outcome);
        });
}

// Where cards are being copied. Once their clips are tested, the drive can do without its copies.
QSet<QString> DriveRemounts::inUse() const {
    QSet<QString> paths;
    for (const CardItemPtr& card : board.items()) {
        const CardState& state = card->state();
        // Any running stage before analysing keeps the drive in use, reading back and writing hash
        // lists included.
        if (!state.isRunning() || state.stage >= PipelineStage::analysing || !state.prepared) continue;
        for (const MountedDestination& drive : state.prepared->destinations) paths << drive.volume.mountPath;
    }
    return paths;
}

DriveRemounts::Outcome DriveRemounts::mountAnew(const QSet<QString>& inUse,
                                                const QList<DiskInfo>& stuckBefore) {
    const auto disks = Disks::current();
    Outcome outcome;
    // One that somebody has ejected is left alone: it may be unplugged at any moment.
    for (const DiskInfo& disk : stuckBefore)
        if (const auto now = disks->describe(disk.name); now && now->medium == disk.medium && !now->mountPath)
            outcome.stuck << disk;
    for (const Mount& mount : FailedMounts::all()) {
        const auto device = Mounts::device(mount);
        const auto disk = device ? disks->describe(*device) : std::nullopt;
        if (!disk || inUse.contains(mount.mountPoint) || DriveWriter::isOn(mount.mountPoint)) continue;
        // It was mounted writable, whatever the system has made of that since.
        const auto failure = disks->mountAnew(disk->name, remountPatience);
        // A failure that repeats is logged at the first look and not again; a success is logged
        // each time.
        if (!failure || std::ranges::find(stuckBefore, disk->name, &DiskInfo::name) == stuckBefore.end())
            AppLog::write(u"drive “%1” could not write something; %2"_s.arg(
                volumeNameOf(*disk),
                failure ? u"it cannot be mounted anew: "_s + *failure : u"mounted anew"_s));
        // Described again, because the mount path may differ now. Without one the disk counts as
        // stuck, even if no failure was reported.
        const auto now = disks->describe(disk->name);
        if (!failure && now && now->mountPath)
            outcome.back << *now;
        else
            outcome.stuck << *disk;
    }
    return outcome;
}

void DriveRemounts::finish(const Outcome& outcome) {
    stuck = outcome.stuck;
    std::optional<LText> next;
    for (const DiskInfo& disk : std::as_const(stuck)) {
        next = text(
            "„%1“ konnte etwas nicht schreiben und lässt sich nicht neu einhängen. Bitte die Platte auswerfen und wieder anstecken.",
            "“%1” could not write something and cannot be mounted anew. Please eject the drive and plug it in again.",
            volumeNameOf(disk));
        retries.askFor(disk, *next);
    }
    // An empty next clears the note only while it is still the one set here; a note that came from
    // elsewhere stays. An unchanged text is not set again.
    if (next != note && (next || drives.note() == note)) drives.setNote(next);
    note = next;
    for (const DiskInfo& disk : outcome.back) mounted(disk);
}
