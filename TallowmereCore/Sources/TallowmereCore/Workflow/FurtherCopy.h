#pragma once

#include "Engine/JobState.h"
#include "MHL/MHLReader.h"
#include "Platform/Mounts.h"
#include "Workflow/BackupCopier.h"
#include "Workflow/CopySearch.h"

// One further copy of one card, step by step.
class FurtherCopy {
public:
    using Outcome = BackupCopier::Outcome;

    FurtherCopy(const BackupCopier& how, const CardRecord& record, const VolumeInfo& target);

    Outcome run();  // throws the reason of a failure

private:
    using Checksums = QMap<QString, MHLHashValue>;  // by relative path

    // A connected backup that holds the whole card.
    struct Source {
        VerifiedCopy copy;
        QString folder;
        ScanResult files;
        Checksums checksums;  // of the card's files, as they were once read from the card
    };

    Outcome copyFromSource();

    bool isOnTarget() const;
    std::optional<Outcome> chooseSource();  // what to say when there is none
    std::optional<Checksums> checksums(const QString& folder, const ScanResult& files) const;
    MHLReader::Entries listed(const QString& folder) const;

    QString newFolder() const;
    void refuseForeignFolder(const QString& folder) const;
    void requireRoom(const QString& folder) const;
    void makeFolders(const QString& folder) const;
    void copyFiles(const QString& folder);

    QStringList differingFiles() const;
    QStringList unreadableFiles() const;
    void removeBadCopies(const QStringList& differing) const;
    LText whyFailed() const;

    QString writeHashLists() const;
    void tidy(const QString& folder) const;
    void remember(const VerifiedCopy& copy) const;

    const BackupCopier& how;
    const CardRecord record;
    const VolumeInfo target;
    const CopySearch search;
    Source source;
    QList<FolderPlace> damaged;  // backups that were tried, and are not what was read from the card
    std::optional<Mount> sourceMount;
    JobState job;
};
