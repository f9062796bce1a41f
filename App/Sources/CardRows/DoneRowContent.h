#pragma once

#include "Components/CardVisualState.h"
#include "Components/NoticeLine.h"
#include "Engine/PartialCopyCleaner.h"

// One finished card of the day, and what its row needs to know besides.
struct DoneRowState {
    CardRecord record;
    QString otherProject = {};  // its name, when the card is not of the one that is open
    CardStanding standing;
    std::optional<BackupCheck> check;
    std::optional<QString> backedUpAs;  // another roll, under which all of the card is backed up
    bool canResume = false;
    bool canHide = false;
    std::optional<LText> message;  // of the card, while it can go on
    bool isCardInserted = false;
    QList<VolumeInfo> volumes;  // those that are mounted
};

// What its row shows.
struct DoneRowContent {
    struct Copy {
        int id;  // its place in the record
        Symbol symbol;
        DS::Color color;
        QString drive;
        QString folder;
        QString checked;
        bool canShow = false;  // its drive is there
        bool operator==(const Copy&) const = default;
    };

    QUuid id;
    Symbol kind;
    QString roll;
    QString camera;
    QString size;
    CardVisualState state;
    QString noReport;  // why there is none
    bool hasClipNotes = false;
    QString noClips;  // why there is nothing to note
    Notice reportNote;
    bool canResume = false;
    bool canHide = false;  // somebody can say that it need not be named any more
    QString resumeMessage;
    bool canRemove = false;  // what an interrupted copy left on the drives
    QList<Notice> missingCopies;

    // for when the details are open
    QList<Copy> copies;
    QString secondRead;

    // with the details, and whenever something needs attention
    QString reason;  // why the card is not safe to format
    QList<Issue> issues;
    QString moreIssues;
    bool needsAttention = false;
};
DoneRowContent doneRow(const DoneRowState& state);

// What is asked before an interrupted copy is removed.
QString removalTitle(const QString& roll);
QString removalMessage(const PartialCopyCleaner::Plan& plan);
