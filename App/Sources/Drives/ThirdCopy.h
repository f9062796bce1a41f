#pragma once

#include "Model/LongWork.h"
#include "Workflow/BackupCopier.h"

// Copies cards that are backed up already to one more drive.
namespace ThirdCopy {

// Takes the cards by their rolls, and the reports of their days along.
LongWork::Task task(const ContextPtr& context, const QList<CardRecord>& cards, const VolumeInfo& drive);

// What came of one card.
QString line(const QString& roll, const BackupCopier::Outcome& outcome, const QString& drive);

}  // namespace ThirdCopy
