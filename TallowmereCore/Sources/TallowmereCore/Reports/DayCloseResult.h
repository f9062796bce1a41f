#pragma once

#include <QSet>

#include "History/CardRecord.h"
#include "MHL/MHLVerifyResult.h"

// What the check at the end of a shooting day found.
struct DayCloseResult {
    struct CopyCheck {
        QString roll;
        QString drive;
        std::optional<QString> root;            // none: the copy was not found
        std::optional<MHLVerifyResult> result;  // none: not found, or its check failed
        std::optional<LText> problem;           // why there is no result
        bool isFolderGone = false;              // the drive is there, but the roll folder is not
        bool isFull = false;                    // every file was read again, not only a few
        QUuid record;                           // whose copy it is
        VerifiedCopy copy;
        std::optional<FolderCheck> forHistory;  // for History::noteCheck; none: nothing was found out

        bool passed() const { return !problem && result && result->passed(); }
        LText finding() const;  // what is wrong with it
    };

    QList<CopyCheck> checks;         // by roll, then by drive
    QList<QString> crossMismatches;  // "A001/Clip/A001C001.MXF": drives that hold different things
    QList<Issue> issues;
    QSet<QString> drivesChecked;  // by volume UUID, else by name: every copy was found and passed
    QList<QString> notConnected;
    QList<QString> uncheckedCards;  // rolls with copies, none of which was found
    bool isStopped = false;         // cancelled before every copy was checked
    bool wasSentAway = false;       // … because a drive was ejected

    QList<CopyCheck> connectedChecks() const;
    bool passed() const;    // everything that was found is as it should be
    bool complete() const;  // … and every drive was there
};
