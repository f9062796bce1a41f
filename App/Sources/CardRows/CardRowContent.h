#pragma once

#include "Automation/CardList.h"
#include "CardRows/CardCommands.h"
#include "CardRows/CardDetails.h"
#include "CardRows/CardNotices.h"
#include "CardRows/CopyBars.h"
#include "CardRows/ExistingFolderChoiceView.h"
#include "Components/CardVisualState.h"

// One card of the queue, and what its row needs to know besides.
struct CardRowState {
    CardState card;
    QString otherProject = {};             // its name, when the card is not of the one that is open
    std::optional<CardStanding> standing;  // what the application knows, else what the card itself tells
    QList<VolumeInfo> volumes;             // those that are mounted
    GlobalSettings global;
    QStringList lockTestedModels;  // cameras on which the card lock is known to work
    bool canTest = false;          // readers and drives, right now
    bool isAutomationOn = true;    // cards start by themselves
    bool isDrive = false;          // as far as the system tells: it could take backups
    Date now = currentDate();
};

// What its row shows.
struct CardRowContent {
    QUuid id;
    Symbol kind;
    QString roll;
    QString camera;  // its name and model
    QStringList facts;
    QString volume;
    CardVisualState state;
    QString headline;  // all of this in one line, for screen readers

    std::optional<CopyBarsContent> progress;  // while the card is copied and checked
    QList<Notice> notices;
    std::optional<ExistingCopiesContent> existingCopies;
    std::optional<ExistingFolderContent> existingFolder;
    QString countdown;
    bool canTest = false;
    std::optional<CardDetails> details;  // for when they are open
    QList<CardButton> buttons;
};
CardRowContent cardRow(const CardRowState& state);

// The row of a card of which no copy began, and which is in no list of the queue any more. All that people
// know it by is its label, which may be the name of another one.
// `isThere`: it is still in its reader, and can be copied after all.
CardRowContent notCopiedRow(const KnownCard& card, bool isThere, bool hasNamesake,
                            const QString& otherProject = {});
