#pragma once

#include <functional>
#include <memory>

#include "Scan/ScanResult.h"
#include "Support/CancelToken.h"

// Finds copies of a card that already lie on the connected drives.
namespace ExistingCopies {

struct Drive {
    QString name;
    QString root;
    QString physicalIdentity;  // of the drive that counts: Preflight::physicalKey
};

// A roll folder that holds files of the card.
struct Match {
    QString driveName;
    QString rollFolder;
    qint64 matched = 0;  // files with the same size and checksum that still lie there
    qint64 total = 0;    // files of the card
    QString physicalIdentity;

    bool operator==(const Match&) const = default;
};

struct Result {
    QList<Match> matches;

    bool complete() const { return !completeDrives().isEmpty(); }
    std::optional<Match> best() const;  // the first of those with the most files
    QList<Match> completeDrives() const;
    bool isBackedUp() const;  // completely, on two separate drives
};

// Never throws: what cannot be read is no match. `progress` gets counts of files, on the calling thread.
Result check(const ScanResult& scan, const QString& cardRoot, const QList<Drive>& drives,
             const std::shared_ptr<CancelToken>& cancel = nullptr,
             const std::function<void(qint64 done, qint64 total)>& progress = nullptr);

// The roots of all hash lists on a drive, each once, looking at no more than `limit` entries. `alive` is told
// for each folder that the drive still answers.
QStringList rollFolders(const QString& drive, int maxDepth, qint64 limit,
                        const std::shared_ptr<CancelToken>& cancel = nullptr,
                        const std::function<void()>& alive = nullptr);

}  // namespace ExistingCopies
