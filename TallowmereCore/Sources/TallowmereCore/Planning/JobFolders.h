#pragma once

#include "Planning/CardPlan.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeInfo.h"

// The folders of a planned card on one backup drive.
namespace JobFolders {

struct Created {
    QString roll;
    QString reports;
    QList<QString> extras;
};

// Where the card's files go. Touches no disk. Throws TMError::message for a name that would lead elsewhere.
QString rollFolder(const CardPlan& plan, const QString& destinationRoot);

// Makes what is missing, never outside the drive. Throws TMError, also when the drive is gone or silent.
Created create(const CardPlan& plan, const VolumeInfo& drive,
               std::chrono::duration<double> patience = devicePatience);

}  // namespace JobFolders
