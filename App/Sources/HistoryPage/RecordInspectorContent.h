#pragma once

#include "Components/CardVisualState.h"
#include "Components/NoticeLine.h"
#include "Model/CardRecheck.h"
#include "Model/CardRecords.h"

// One card of the history, and what its details need to know besides.
struct RecordInspectorState {
    CardRecord record;
    CardStanding standing;
    QString stills;                           // the folder with the stills of its clips
    std::optional<CardRecords::Reach> reach;  // none: nobody knows yet
    QList<VolumeInfo> volumes;                // that are mounted
    bool isChecking = false;
    bool canCheck = true;  // nothing else reads drives
    std::optional<CardRecheck::Result> checkResult;
};

// What they show.
struct RecordInspectorContent {
    struct Action {
        QString text;
        QString help;  // why it is not there now
        bool isEnabled = true;
        bool operator==(const Action&) const = default;
    };
    struct Copy {
        int id;  // its place in the record
        QString drive;
        QString folder;
        QString problem;  // none while it counts
        bool operator==(const Copy&) const = default;
    };
    struct Clip {
        QString still;
        QString name;
        QString result;
        DS::Color color;
        bool isDefective = false;
        bool operator==(const Clip&) const = default;
    };

    QUuid id;
    QString roll;
    CardVisualState state;
    QString camera;
    QString reason;  // why the card may not be formatted
    Action report;
    Action copiesFolder;
    Action check;
    bool canUnlock = false;
    Notice checkResult;
    QList<Copy> copies;
    QList<Issue> issues;
    QString moreIssues;  // how many are left out
    QList<Clip> clips;
};
RecordInspectorContent recordInspector(const RecordInspectorState& state);
