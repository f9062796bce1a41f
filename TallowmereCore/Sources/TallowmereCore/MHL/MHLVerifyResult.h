#pragma once

#include <functional>

#include "History/FolderCheck.h"

// The outcome of checking a folder against its hash lists. Paths are relative to the root.
struct MHLVerifyResult {
    QString root;
    qint64 checkedFiles = 0;
    quint64 checkedBytes = 0;
    QList<QString> ok;
    QList<QString> mismatched;  // another checksum, or none to compare with
    QList<QString> missing;
    QList<QString> notInMHL;
    QList<QString> sizeMismatch;
    QList<QString> chainProblems;  // lists that are missing, changed or unreadable, as texts
    Date date;                     // when the check began

    // Files without a checksum do not fail a check, but something must have been compared.
    bool passed() const {
        return checkedFiles > 0 && mismatched.isEmpty() && missing.isEmpty() && sizeMismatch.isEmpty() &&
               chainProblems.isEmpty();
    }

    // Files that are different for a good reason.
    void leaveOut(const std::function<bool(const QString&)>& isMeant) {
        mismatched.removeIf(isMeant);
        sizeMismatch.removeIf(isMeant);
    }

    // What the history has to know. A check that only read some of the files proves no copy intact.
    FolderCheck forHistory(const FolderPlace& folder, bool readAll = true) const {
        return {.folder = folder,
                .startedAt = date,
                .damaged = mismatched + missing + sizeMismatch,
                .passed = readAll && passed()};
    }
    // `volume` is the drive on which the root lies.
    FolderCheck forHistory(const VolumeInfo& volume, bool readAll = true) const {
        return forHistory(FolderPlace::on(volume, root), readAll);
    }

    JSON_FIELDS(MHLVerifyResult, root, checkedFiles, checkedBytes, ok, mismatched, missing, notInMHL,
                sizeMismatch, chainProblems, date)
    bool operator==(const MHLVerifyResult&) const = default;
};
