#pragma once

#include "Workflow/ArchiveFolder.h"
#include "Workflow/BackupCopier.h"

// The long-term archive of a production: one more proved copy of every card, with the reports, in a folder of
// its own on the archive drive.
namespace Archive {

struct Line {
    QString roll;
    BackupCopier::Outcome outcome;
};

struct Result {
    QList<Line> lines;             // of the cards that were tried
    QList<QString> reportsCopied;  // those that are in the archive now
    QStringList notCopied;         // the project's cards that have no copy yet, and so can't be archived
    bool isStopped = false;        // before every card was tried

    bool ok() const;  // every card is in the archive
};

// `index` counts from 0. The last call has no roll, and the index is the total.
using Progress = std::function<void(qsizetype index, qsizetype total, const QString& roll)>;

// Archives the cards that have copies, by day and roll. Takes hours: never on the main thread. `progress` is
// called on the calling thread. With a `day`, the records are those of that day, and no other card is missed.
Result run(const QList<CardRecord>& records, const Project& project, const VolumeInfo& drive,
           const ContextPtr& context, const std::shared_ptr<CancelToken>& cancel = nullptr,
           const Progress& progress = nullptr, const std::optional<QString>& day = std::nullopt);

struct LocalReport {
    QString day;
    QString file;

    bool operator==(const LocalReport&) const = default;
};
// The reports of these cards, and of their days.
QList<LocalReport> localReportPDFs(const Project& project, const QList<CardRecord>& cards);

// Where the file lies in the account's storage.
QString cloudPath(const QString& project, const QString& day, const QString& file);

}  // namespace Archive
