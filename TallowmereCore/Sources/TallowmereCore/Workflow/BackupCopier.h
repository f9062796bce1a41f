#pragma once

#include "Automation/TallowmereContext.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// Makes further copies of cards from their backups, without the cards: for a third drive, or for the archive.
// They count like the first ones, so they are proved like them: every file has the checksum that was once
// read from the card, and is read back from the new drive.
//
//     const auto outcome = BackupCopier{.context = context, .cancel = cancel}.copy(record, drive);
//
// Works for as long as copying takes: never on the main thread.
struct BackupCopier {
    struct Outcome {
        enum class Kind {
            copied,
            backupDiffers,     // so many files of the backup are not what was read from the card
            backupIncomplete,  // every connected backup lacks files, the best one so many
            failed,
            alreadyThere,
            noBackupConnected,
        };
        Kind kind = Kind::failed;
        std::optional<VerifiedCopy> copy = {};  // the new one
        qint64 files = 0;
        QString reason = {};             // of a failure, in the interface language
        QStringList damagedDrives = {};  // whose backups were tried, and differ from the card

        bool isOnTarget() const { return kind == Kind::copied || kind == Kind::alreadyThere; }
        bool operator==(const Outcome&) const = default;
    };

    ContextPtr context;
    QString subfolder = {};  // of the target, in which the card's usual folders are made
    std::shared_ptr<CancelToken> cancel = {};
    std::chrono::duration<double> patience{devicePatience};

    // Takes the record as the history has it by now. What it makes or finds out is in the history when it
    // returns: the new copy, and a backup that turned out to be damaged. Nothing is written to a card, nor to
    // the backup. A copy that was interrupted is carried on by the next call. Never throws.
    Outcome copy(const CardRecord& record, const VolumeInfo& target) const;

    // How many of the card's files a folder lacks, or has in another size.
    static qint64 missing(const ScanResult& folder, const CardRecord& record);

    // Takes the reports of the records' days along. Gives those that lie on the target then. The records know
    // them from now on, so that they are renewed with the others.
    QList<QString> copyReports(const QList<CardRecord>& records, const Project& project,
                               const VolumeInfo& target) const;
};
