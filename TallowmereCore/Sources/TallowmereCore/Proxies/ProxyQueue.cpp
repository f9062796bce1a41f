/*
 * Feeds the clips of backed-up cards, one after another, to ProxyMaker::make on a detached worker
 * thread. add() turns a card into tasks under the lock and starts the thread if none is running;
 * State::run() takes tasks from the front until none are left, then ends. Results travel back as
 * closures that publish() posts to the main thread, where the counters and error lines of the
 * queue are changed. The worker holds State by shared pointer, so the queue can be destroyed
 * without waiting for it. Cancelling swaps the shared token, so tasks added later start with a
 * fresh one.
 */
#include "Proxies/ProxyQueue.h"

#include <errno.h>

#include <QPointer>
#include <QStandardPaths>
#include <deque>
#include <thread>

#include "Cards/ClipFileNames.h"
#include "Cards/MediaTypes.h"
#include "Planning/CardListing.h"
#include "Platform/DriveReader.h"
#include "Platform/Host.h"
#include "Platform/Mounts.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportWriter.h"
#include "Support/MainThread.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"

namespace {

constexpr std::chrono::hours longest(24);  // for one proxy: it only gets what others leave of the computer

struct Task {
    QString clip;
    QString output;
    ProxyMaker::Size size;
    std::optional<ProxyMaker::LUT> lut;
    QString roll;
    QString rollPath;
    VolumeFolder::Volume volume;   // of the copy
    bool onDrive = false;          // whether the proxy goes there too
    std::optional<QString> drive;  // where the clip lies
};

// The clips' paths below the roll folder.
QStringList clipsOf(const CardRecord& record) {
    // A record with test results keeps its whole list. Without them, the list is narrowed to the
    // files that MediaTypes marks for proxies.
    QStringList clips = CardListing::clipsOf(record);
    if (record.clipTests.isEmpty())
        clips.removeIf([](const QString& clip) { return !MediaTypes::ofFile(clip).is(MediaUse::proxy); });
    return clips;
}

QString lineOf(const Task& task, const std::exception& error) {
    return Paths::name(task.clip) + u": "_s + errorDescription(error);
}

}  // namespace

// Shared with the thread that makes proxies: it may be stuck in a dead drive when the queue goes.
struct ProxyQueue::State : std::enable_shared_from_this<State> {
    const QPointer<ProxyQueue> queue;  // looked at on the main thread only
    std::mutex lock;                   // guards what follows
    std::deque<Task> tasks;
    bool isRunning = false;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();

    explicit State(ProxyQueue* queue) : queue(queue) {}

    // The plain members of the queue are changed in these closures only, never straight from the
    // worker, so the getters need no lock. Counts are captured by value, since the task list may
    // have changed by the time the closure runs.
    void publish(std::function<void(ProxyQueue&)> change) const {
        MainThread::post(queue, [queue = queue, change = std::move(change)] {
            change(*queue);
            emit queue->changed();
        });
    }

    // The drive is to be unmounted. What waits for it would only take hold of it again.
    void leave(const std::optional<QString>& drive) {
        QStringList left;
        const std::lock_guard guard(lock);
        // The clip being made has already left the list, so it isn't touched here; its own token
        // ends it.
        std::erase_if(tasks, [&](const Task& task) {
            const bool isThere = task.drive == drive;
            if (isThere) left << lineOf(task, TMError::cancelled());
            return isThere;
        });
        publish([left, waiting = int(tasks.size())](ProxyQueue& queue) {
            queue.errors_ << left;
            queue.waiting_ = waiting;
        });
    }

    // On a thread of its own: a drive that hangs must not hold up the other clips once this one is stopped.
    void make(const Task& task, const std::shared_ptr<CancelToken>& cancel) {
        // Checks the roll folder and its volume with a short limit first, so a missing drive is
        // noticed without waiting for the long one. The task is captured by copy because a stuck
        // call can outlast this method.
        const auto isThere = callWithin(
            devicePatience, [=] { VolumeFolder::require(task.rollPath, task.volume); }, cancel.get());
        if (!isThere) throw TMError::io(u"open "_s + task.rollPath, ETIMEDOUT);
        // Owns all it uses: the state, a copy of the task and a token chained to the shared one.
        // Cancelling `stop` ends this proxy alone, while cancelling the shared token reaches it
        // too.
        const auto work = [state = shared_from_this(), task, stop = std::make_shared<CancelToken>(cancel)] {
            const DriveReader reader(task.rollPath, [&] {
                // Drops the waiting tasks of the drive before stopping this one. The other way
                // round, run() could already have begun the next clip from the same drive.
                state->leave(task.drive);
                stop->cancel();
            });
            ProxyMaker::make(task.clip, task.output, task.size, task.lut, stop.get(),
                             task.onDrive ? task.volume : VolumeFolder::Volume());
        };
        if (!callWithin(longest, work, cancel.get())) throw TMError::io(u"read "_s + task.clip, ETIMEDOUT);
    }

    void run() {
        std::unique_lock guard(lock);
        while (!tasks.empty()) {
            const Task task = std::move(tasks.front());
            tasks.pop_front();
            // Taken under the same lock as the task. If cancelAll() comes after this, it cancels
            // exactly this token; if it came before, the task was already gone from the list.
            const auto token = cancel;
            publish([waiting = int(tasks.size()),
                     current = task.roll + u" · "_s + Paths::name(task.clip)](ProxyQueue& queue) {
                queue.waiting_ = waiting;
                queue.current_ = current;
            });
            // The lock is free during the work, which can take hours, so that add(), leave() and
            // cancelAll() can get in.
            guard.unlock();
            try {
                make(task, token);
                // Counts a proxy that was there already as well, since the result of
                // ProxyMaker::make is not passed on.
                publish([](ProxyQueue& queue) { ++queue.finished_; });
            } catch (const std::exception& error) {
                publish([line = lineOf(task, error)](ProxyQueue& queue) { queue.errors_ << line; });
            }
            guard.lock();
        }
        // Cleared under the lock that also covered the check for an empty list. So add() either
        // finds a worker that will still see its tasks, or starts a new one.
        isRunning = false;
        publish([](ProxyQueue& queue) {
            queue.waiting_ = 0;
            queue.current_.reset();
        });
    }
};

ProxyQueue::ProxyQueue(QObject* parent) : Observable(parent), state(std::make_shared<State>(this)) {}

ProxyQueue::~ProxyQueue() {
    cancelAll();
}

std::optional<QString> ProxyQueue::add(const CardRecord& record, const Project& project) {
    if (!project.proxyEnabled.value_or(false) || record.kind != CardKind::video || record.copies.isEmpty())
        return std::nullopt;
    std::optional<ProxyMaker::LUT> lut;
    // The table is read before the lock is taken, so a slow disk doesn't hold up the worker. If it
    // can't be read, nothing of the card is queued and the reason is returned.
    if (const QString path = project.proxyLUTPath.value_or(QString()); !path.isEmpty()) {
        try {
            lut = ProxyMaker::LUT::load(path);
        } catch (const ProxyMaker::ProxyError& error) {
            return u"LUT %1: %2"_s.arg(Paths::name(path), errorDescription(error));
        }
    }
    const VerifiedCopy& copy = record.copies.first();
    const QString folder = ProxyQueue::folder(project, record, copy.rollPath);
    const auto drive = Mounts::driveRoot(copy.rollPath);
    const auto size = fromRawValue<ProxyMaker::Size>(project.proxySizeRaw.value_or(QString()));

    const QStringList clips = clipsOf(record);
    const QHash<QString, QString> names = ClipFileNames::of(clips);
    // Names held by clips that keep theirs are collected in a pass of their own, so the result
    // doesn't depend on the order of the clips. A clip that leaves its name is then skipped if one
    // of these has it.
    QSet<QString> taken;
    for (const QString& path : clips)
        if (!ClipFileNames::leavesName(path)) taken << names[path];
    const std::lock_guard guard(state->lock);
    for (const QString& path : clips) {
        if (ClipFileNames::leavesName(path) && taken.contains(names[path])) continue;
        state->tasks.push_back({copy.rollPath + u'/' + path, ProxyMaker::proxyFile(names[path], folder),
                                size.value_or(ProxyMaker::Size::hd), lut, record.roll, copy.rollPath,
                                VolumeFolder::Volume{copy.mountPath(), copy.volumeUUID},
                                project.proxyOnDrive.value_or(false), drive});
    }
    if (state->tasks.empty()) return std::nullopt;
    state->publish([waiting = int(state->tasks.size())](ProxyQueue& queue) { queue.waiting_ = waiting; });
    // exchange() gives the former value, so only the call that finds no worker starts one.
    if (!std::exchange(state->isRunning, true)) {
        std::thread thread([state = state] { state->run(); });
        Host::nameThread(thread, u"proxies"_s);
        thread.detach();
    }
    return std::nullopt;
}

void ProxyQueue::cancelAll() {
    const std::lock_guard guard(state->lock);
    state->tasks.clear();
    // What is added from now on is not meant.
    std::exchange(state->cancel, std::make_shared<CancelToken>())->cancel();
}

// On the drive, a roll at "/Volumes/SSD/Day 1/A001" gets "/Volumes/SSD/Day 1/Proxy/A001".
// Otherwise the proxies go below the movies folder, by project, day and roll; if the report folder
// isn't found or lies outside the local root, project name and day are put together here.
QString ProxyQueue::folder(const Project& project, const CardRecord& card, const QString& rollPath) {
    if (project.proxyOnDrive.value_or(false))
        return u"%1/Proxy/%2"_s.arg(Paths::parent(rollPath), Paths::name(rollPath));
    const QString movies = QStandardPaths::writableLocation(QStandardPaths::MoviesLocation);
    // Named like the folder with the card's report, which keeps its name when the project gets another.
    const auto reports = LocalReports::folder(card, project.name, {});
    const QString usual = FolderTemplate::sanitize(project.name) + u'/' + FolderTemplate::sanitize(card.day);
    const QString day = reports ? Paths::below(*reports, ReportWriter::localRoot()).value_or(usual) : usual;
    return u"%1/Vasterline Proxys/%2/%3"_s.arg(movies, day, FolderTemplate::sanitize(card.roll));
}
