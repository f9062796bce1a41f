#pragma once

#include "Cards/CardInfo.h"
#include "History/CardRecord.h"
#include "Scan/ScanResult.h"

// A folder on the drives that already holds some of a card's files.
struct ExistingRollFolder {
    QString name;             // as planned, before any number was added
    QList<QString> drives;    // where it exists and is not empty
    qint64 matchedFiles = 0;  // the most files of the same path and size on any one drive
    qint64 totalFiles = 0;    // of the card

    bool operator==(const ExistingRollFolder&) const = default;
};

// An earlier copy of the card that was interrupted and goes on now.
struct ResumedCopy {
    QString roll;
    qint64 matchedFiles = 0;  // as above
    qint64 totalFiles = 0;

    LText text() const;

    bool operator==(const ResumedCopy&) const = default;
};

// Everything that is decided about a card before it is copied. Folders are below a drive's root, one
// component each.
struct CardPlan {
    CardInfo card;
    ScanResult scan;
    QUuid projectID;
    QString day;  // the shooting day, "yyyy-MM-dd"
    qint64 dayNumber = 0;
    QString letter;
    QString cameraName;
    QString model;  // may be empty
    QString roll;
    QString cardName;
    std::optional<QString> cardVolumeUUID;
    QString fingerprint;
    QList<QString> rollComponents;
    std::optional<ExistingRollFolder> existingRoll;
    std::optional<ResumedCopy> resumed;
    QList<QString> reportComponents;  // may be empty
    QList<QList<QString>> extraFolders;
    QList<Issue> issues;
    std::optional<CardRecord> previous;    // the card's earlier offload
    QUuid recordID = QUuid::createUuid();  // of the record that its copy goes on with, or begins
    bool holdsNothingNew = false;          // since then
    bool unknownCamera = false;            // copied under the letter X
    bool autoStart = false;                // needs no answer from the user first

    QString rollPath() const { return rollComponents.join(u'/'); }

    // Nothing has come onto the card since its earlier offload.
    bool isUnchanged() const;
    // The earlier offload, when it is safe and nothing has come onto the card since: nothing is left to do.
    std::optional<CardRecord> unchangedSafeRecord() const;
};
