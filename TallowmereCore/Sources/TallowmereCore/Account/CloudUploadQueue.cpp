/*
 * Keeps a list of reports that are still to be uploaded, stores it as JSON and works it off in the
 * background, one run at a time. add() and process() only note what is wanted and start a run if
 * none is under way; run() then has uploadAll() take entry after entry through next() and
 * deliver(), and failed() decides what becomes of one that did not get through. The lock guards
 * the list and the two flags, and is released during uploads and file access, so entries may be
 * added meanwhile.
 */
#include "Account/CloudUploadQueue.h"

#include <errno.h>

#include "Account/ICloudDrive.h"
#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/JSONStore.h"
#include "Files/RawIO.h"

namespace {

using Item = CloudUploadQueue::Item;

// An entry at 18 goes to 19 and stays; one at 19 reaches 20 and is given up.
constexpr int mostAttempts = 20;

// Tells whether a report was written anew.
struct Version {
    // None when the file can't be examined, so two failed looks compare as equal. The inode tells
    // a replaced file from the old one even if size and time agree.
    std::optional<quint64> inode;
    qint64 size = 0, seconds = 0, nanoseconds = 0;
    bool operator==(const Version&) const = default;
};

Version versionOf(const QString& file) {
    const auto status = RawIO::stat(file);
    if (!status) return {};
    return {status->st_ino, status->st_size, status->st_mtim.tv_sec, status->st_mtim.tv_nsec};
}

// Nobody waits for a report that was deleted. One that can't be reached right now is another matter.
bool isGone(const QString& file) {
    return !RawIO::stat(file) && (errno == ENOENT || errno == ENOTDIR);
}

// Reports that nobody owns yet are for any account.
bool isFor(const Item& item, const std::optional<QString>& account) {
    return !item.account || item.account == account;
}

// The same file and path may wait once for each of two accounts. An entry without an owner matches
// whatever account the item has, but an item without an account matches only such an entry.
auto find(QList<Item>& items, const Item& item) {
    return std::find_if(items.begin(), items.end(), [&](const Item& other) {
        return other.file == item.file && other.path == item.path && isFor(other, item.account);
    });
}

}  // namespace

CloudUploadQueue::CloudUploadQueue(AccountClient& client, const QString& path, Observer onChange)
    : client(client),
      path(path),
      onChange(std::move(onChange)),
      saver(path,
            [this] {
                std::unique_lock guard(lock);
                const QList<Item> present = items;
                // The file is written from the copy, so that nobody waits for the disk while
                // holding the lock.
                guard.unlock();
                JSONStore::save(present, this->path);
            }),
      queue(u"tallowmere.uploads"_s) {
    try {
        items = JSONStore::load<QList<Item>>(path);
        const QString support = AppPaths::support();
        for (Item& item : items) item.file = AppPaths::present(item.file, support);
    } catch (const std::exception&) {
        // There is none yet, or it is damaged and was set aside.
    }
}

qsizetype CloudUploadQueue::waiting() const {
    const auto account = client.account();
    const std::lock_guard guard(lock);
    return std::ranges::count_if(items, [&](const Item& item) { return isFor(item, account); });
}

void CloudUploadQueue::add(const QString& file, const QString& path) {
    // The owner is fixed now, so a later change of account does not redirect the report. If no
    // account is known, assignTo() fills it in later.
    const Item item{.file = file, .path = path, .account = client.account()};
    {
        const std::lock_guard guard(lock);
        if (find(items, item) == items.end()) items << item;
    }
    save();
    process();
}

void CloudUploadQueue::process() {
    const std::lock_guard guard(lock);
    // Set even when a run is under way: that run sees it at its end and goes round once more.
    isWanted = true;
    if (isRunning || items.isEmpty()) return;
    isRunning = true;
    queue.async([this] { run(); });
}

void CloudUploadQueue::flush() {
    saver.flush();
}

void CloudUploadQueue::run() {
    for (bool again = true; again;) {
        {
            const std::lock_guard guard(lock);
            // Cleared before the work starts. A process() that comes during the upload sets it
            // again and is not lost.
            isWanted = false;
        }
        // The keyring may take its time, so it is asked here and not where the run began.
        const bool isLinked = client.isLinked();
        const auto error = isLinked ? uploadAll() : std::nullopt;
        {
            const std::lock_guard guard(lock);
            // Both change under one lock, so process() either finds a run that will still notice
            // it or starts a new one. Entries left after a failure don't keep the loop going by
            // themselves; they wait for the next process().
            again = isRunning = isWanted && !items.isEmpty();
        }
        if (isLinked && onChange) onChange(waiting(), error);
    }
}

// Stops at the first failure and returns its text; the remaining entries wait for another round.
std::optional<LText> CloudUploadQueue::uploadAll() {
    while (const auto item = next()) {
        const Version before = versionOf(item->file);
        try {
            // A deleted report skips the upload and is then dropped below, since both versions are
            // empty.
            if (!isGone(item->file)) deliver(*item);
        } catch (const std::exception& error) {
            failed(*item, error);
            return errorText(error);
        }
        // A report that was written anew meanwhile goes once more.
        if (versionOf(item->file) == before) {
            const std::lock_guard guard(lock);
            // Looked up again, because add() may have changed the list during the upload.
            items.erase(find(items, *item));
        }
        save();
    }
    return std::nullopt;
}

std::optional<Item> CloudUploadQueue::next() {
    const auto account = client.account();
    if (account) assignTo(*account);
    const std::lock_guard guard(lock);
    const auto item = std::ranges::find_if(items, [&](const Item& item) { return isFor(item, account); });
    return item != items.end() ? std::optional(*item) : std::nullopt;
}

// Whoever signs in gets what waits for nobody, all of it: the rest must not go to yet another account.
void CloudUploadQueue::assignTo(const QString& account) {
    {
        const std::lock_guard guard(lock);
        // Nothing to assign, also with an empty list, so nothing needs saving.
        if (std::ranges::all_of(items, [](const Item& item) { return item.account.has_value(); })) return;
        for (Item& item : items)
            if (!item.account) item.account = account;
    }
    save();
}

void CloudUploadQueue::deliver(const Item& item) {
    try {
        client.upload(item.file, item.path, item.account);
    } catch (const AccountError& error) {
        // With storageLocal the server leaves the filing to this computer. What
        // ICloudDrive::save() throws reaches uploadAll() like a failed upload.
        if (error.reason() != AccountError::Reason::storageLocal) throw;
        ICloudDrive::save(item.file, item.path);
    }
}

void CloudUploadQueue::failed(const Item& item, const std::exception& error) {
    const auto* account = dynamic_cast<const AccountError*>(&error);
    const auto* own = dynamic_cast<const TMError*>(&error);
    // The entry keeps its place and its count, since the report itself is not to blame.
    if ((own && own->isCancelled()) || (account && (account->waitsForAccount() || account->isLimit())))
        return;

    const bool isHopeless = account && account->reason() == AccountError::Reason::tooLarge;
    {
        const std::lock_guard guard(lock);
        const auto place = find(items, item);
        Item later = *place;
        items.erase(place);
        // Errors that are no AccountError count, such as a file that can't be read. Transient ones
        // don't, so a long outage of the server uses up no attempts.
        if (!account || !account->isTransient()) ++later.attempts;
        if (!isHopeless && later.attempts < mostAttempts) {
            items << later;  // so that it holds up nobody else
        } else {
            AppLog::write(u"upload given up: %1: %2"_s.arg(item.file, errorDescription(error)));
        }
    }
    save();
}
