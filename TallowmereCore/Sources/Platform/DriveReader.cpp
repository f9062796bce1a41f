/*
 * Keeps a list of present readers for the whole process, so that sendAway() can ask those below
 * some mount points to stop and wait until they have left. The entries are shared, so one that
 * sendAway() has copied outlives its reader.
 */
#include "Platform/DriveReader.h"

#include <QDir>

#include "Support/Paths.h"

using namespace std::chrono_literals;

struct DriveReader::Entry {
    const QString path;
    std::mutex lock;
    std::function<void()> letGo;  // guarded by the lock; none once the reader is gone

    static inline std::mutex listLock;  // guards what follows
    static inline std::condition_variable changed;
    static inline QList<std::shared_ptr<Entry>> present;
};

DriveReader::DriveReader(const QString& path, std::function<void()> letGo)
    : entry(new Entry{QDir::cleanPath(path), {}, std::move(letGo)}) {
    const std::lock_guard guard(Entry::listLock);
    Entry::present << entry;
}

DriveReader::~DriveReader() {
    {
        // Waits for a letGo that is just running. After this block it is not called again, so what
        // it captured may go.
        const std::lock_guard guard(entry->lock);
        entry->letGo = nullptr;
    }
    const std::lock_guard guard(Entry::listLock);
    Entry::present.removeOne(entry);
    Entry::changed.notify_all();
}

void DriveReader::sendAway(const QStringList& mountPoints) {
    std::unique_lock guard(Entry::listLock);
    auto readers = Entry::present;
    readers.removeIf([&](const std::shared_ptr<Entry>& reader) {
        return std::none_of(mountPoints.begin(), mountPoints.end(), [&](const QString& mountPoint) {
            return Paths::liesIn(reader->path, mountPoint);
        });
    });
    // The list must be free during the calls, or readers that end meanwhile could not take
    // themselves off it.
    guard.unlock();
    for (const auto& reader : std::as_const(readers)) {
        const std::lock_guard calling(reader->lock);
        if (reader->letGo) reader->letGo();
    }
    guard.lock();
    // Waits for the readers asked above, not for later ones, and returns after 2 s even if some
    // remain.
    Entry::changed.wait_for(guard, 2s, [&] {
        return std::none_of(readers.begin(), readers.end(),
                            [](const auto& reader) { return Entry::present.contains(reader); });
    });
}
