#pragma once

#include "Model/LongWork.h"
#include "Workflow/Archive.h"

// Copies a project to an archive drive.
namespace ArchiveWork {

// `onReport` is told of each report of the cards' days, on the thread of the work. With a `day`, the cards
// are those of that day.
using OnReport = std::function<void(const QString& file, const QString& cloudPath)>;
LongWork::Task task(const ContextPtr& context, const Project& project, const QList<CardRecord>& cards,
                    const VolumeInfo& drive, const OnReport& onReport,
                    const std::optional<QString>& day = std::nullopt);

QString summary(const Archive::Result& result);

}  // namespace ArchiveWork
