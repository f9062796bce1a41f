/*
 * Runs one thread that waits until the kernel, udev or the mount table stirs, or a time runs out,
 * and then reads the whole list of disks afresh and compares it with the last one. What an event
 * says is thrown away. Differences are told to the callbacks, then unmounted volumes are offered,
 * and accepted ones are mounted on threads of their own. The known, offered and ours members are
 * touched by the watch's thread alone and so need no lock.
 */
#include "Platform/DiskWatch.h"

#include <fcntl.h>
#include <linux/netlink.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

#include "Support/TMError.h"

using namespace std::chrono_literals;

namespace {

// Tells of devices that come, change and go.
int openDeviceEvents() {
    const int events = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_KOBJECT_UEVENT);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = 1 | 2;  // the kernel's own, and udev's once it has looked at the device
    if (events >= 0) bind(events, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    return events;
}

// ENOBUFS means that the queue overflowed and events were lost. That does no harm, as look() reads
// everything anew, so emptying goes on.
void drain(int events) {
    char event[8192];
    while (recv(events, event, sizeof event, 0) > 0 || errno == ENOBUFS) {
    }
}

}  // namespace

DiskWatch::DiskWatch(std::shared_ptr<Disks> disks, DiskEvents events, std::chrono::milliseconds retryAfter)
    : disks(std::move(disks)), events(std::move(events)), retryAfter(retryAfter) {
    if (pipe2(stop, O_CLOEXEC) != 0) throw TMError::io(u"pipe"_s, errno);
    // Started last, since run() uses the pipe and the other members at once.
    thread = std::thread([this] { run(); });
}

DiskWatch::~DiskWatch() {
    // This hangs up the pipe, which poll reports for stop[0] although no events are asked for
    // there. The reading end must stay open until the thread has ended.
    close(stop[1]);
    thread.join();
    close(stop[0]);
}

void DiskWatch::run() {
    const int devices = openDeviceEvents();
    const int mounts = ::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    for (bool first = true;; first = false) {
        // Both sources are open before the first look, so what happens during it still wakes the
        // poll.
        look(first);
        pollfd sources[] = {{stop[0], 0, 0}, {devices, POLLIN, 0}, {mounts, POLLPRI, 0}};
        // Containers may get no events at all.
        poll(sources, std::size(sources), ours.isEmpty() ? 5000 : 500);
        if (sources[0].revents) break;
        drain(devices);
    }
    close(devices);
    close(mounts);
}

void DiskWatch::look(bool first) {
    QMap<QString, DiskInfo> present;
    for (const DiskInfo& disk : disks->all()) present[disk.name] = disk;

    const auto tell = [](const auto& event, const DiskInfo& disk) {
        if (event) event(disk);
    };
    for (const DiskInfo& disk : std::as_const(known)) {
        // Another medium under the same name, say 8 after 7 for "sdb", counts as gone here and as
        // appeared below, and may be offered again.
        if (present.contains(disk.name) && present[disk.name].medium == disk.medium) continue;
        offered.remove(disk.name);
        ours.remove(disk.name);
        tell(events.gone, disk);
    }
    for (const DiskInfo& disk : std::as_const(present)) {
        const auto before = known.constFind(disk.name);
        if (before == known.constEnd() || before->medium != disk.medium)
            tell(events.appeared, disk);
        else if (*before != disk)
            tell(events.changed, disk);
    }
    // Must come before mountOurs(), which looks up its volumes in known.
    known = present;
    if (first && events.begun) events.begun();
    for (const DiskInfo& disk : std::as_const(present)) offer(disk);
    mountOurs();
}

// Asks once for each volume. What is unmounted later shall stay so.
void DiskWatch::offer(const DiskInfo& disk) {
    if (offered.contains(disk.name) || (!disk.mountPath && !disk.leftToUs)) return;
    offered << disk.name;
    if (!disk.mountPath && events.mayMount && events.mayMount(disk)) ours[disk.name] = {};
}

// Each on a thread of its own: UDisks2 may be busy with a drive that hangs.
void DiskWatch::mountOurs() {
    const auto now = std::chrono::steady_clock::now();
    for (auto our = ours.begin(); our != ours.end();) {
        const DiskInfo& disk = known[our.key()];
        Attempt& attempt = our.value();
        const bool hasEnded =
            attempt.result.valid() && attempt.result.wait_for(0s) == std::future_status::ready;
        const auto failure = hasEnded ? attempt.result.get() : std::nullopt;
        if (disk.mountPath || (hasEnded && !failure)) {
            our = ours.erase(our);
            continue;
        }
        if (failure) {
            qWarning("Vasterline: cannot mount %s: %s", qUtf8Printable(disk.name), qUtf8Printable(*failure));
            if (events.notMounted) events.notMounted(disk, *failure);
            // The fresh attempt has no result, so a later look starts the next mount once
            // retryAfter has passed.
            attempt = {.next = now + retryAfter};
        } else if (!attempt.result.valid() && now >= attempt.next) {
            // The task holds its own copies, because the detached thread may outlive the watch.
            // Dropping its future does not wait for it.
            std::packaged_task<Disks::Failure()> task(
                [disks = disks, name = disk.name] { return disks->mount(name, false, 60s); });
            attempt.result = task.get_future().share();
            std::thread(std::move(task)).detach();
        }
        ++our;
    }
}
