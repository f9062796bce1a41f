#pragma once

#include "Support/Record.h"

// The user's answer when part of a card already lies in its folder on the drives.
enum class ExistingFolderChoice {
    addMissing,  // copy into that folder: what is there is confirmed by checksum, nothing is overwritten
    newFolder,   // leave it alone and use a folder with a number behind its name
};
RAW_VALUES(ExistingFolderChoice, addMissing, newFolder)

// The user's corrections for one card, applied each time it is planned, and what its neighbours have taken.
struct PlanOverrides {
    std::optional<QString> cameraName;
    std::optional<QString> letter;
    std::optional<QString> roll;
    std::optional<qint64> dayNumber;
    std::optional<QString> day;
    std::optional<ExistingFolderChoice> existingFolder;
    std::optional<QString> folderName;            // in place of the roll folder's own name
    std::optional<QList<QString>> reservedRolls;  // planned for the other unfinished cards of the project
    std::optional<bool> freshCopy;                // as if the card had never been copied
    // CardPlan::rollPath() of the other unfinished cards of all projects, with their fingerprints.
    std::optional<QMap<QString, QString>> reservedFolders;
    std::optional<QUuid> recordID;  // of the attempt that this copy goes on with

    JSON_FIELDS(PlanOverrides, cameraName, letter, roll, dayNumber, day, existingFolder, folderName,
                reservedRolls, freshCopy, reservedFolders, recordID)
    bool operator==(const PlanOverrides&) const = default;
};
