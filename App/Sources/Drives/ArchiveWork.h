#pragma once

#include "Model/LongWork.h"
#include "Workflow/Archive.h"

// Copies a project to an archive drive.
namespace ArchiveWork {

// `onReport` is told of each report of the cards' days, on the thread of the work.
using OnReport = std::function<void(const QString& file, const QString& cloudPath)>;
LongWork::Task task(const ContextPtr& context, const Project& project, const QList<CardRecord>& cards,
                    const VolumeInfo& drive, const OnReport& onReport);

QString summary(const Archive::Result& result);

}  // namespace ArchiveWork
