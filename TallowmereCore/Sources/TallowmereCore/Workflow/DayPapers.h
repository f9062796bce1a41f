#pragma once

#include "Automation/TallowmereContext.h"
#include "Reports/DayReport.h"

// Puts the report of a shooting day where it is looked for: on this computer, and on every connected drive
// that holds copies of the day.
namespace DayPapers {

struct File {
    QString path;
    std::optional<QString> drive = {};  // the name of the drive that holds it; none: on this computer
    bool operator==(const File&) const = default;
};

struct Result {
    QList<File> files;               // first those on the drives
    std::optional<QString> failure;  // why there is none on this computer, for people
    QStringList withoutReport;       // the names of connected drives that got none
};

// Renders pages and writes to drives, also to one that hangs: never on the main thread.
Result write(const DayReport& report, const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
             const TallowmereContext& context);

// Beside the cameras' folders of the day, but never above the drive's root.
QString folderFor(const QString& rollFolder, const QString& driveRoot, ReportLanguage language);

}  // namespace DayPapers
