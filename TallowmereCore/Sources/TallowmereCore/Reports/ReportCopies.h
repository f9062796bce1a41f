#pragma once

#include <QSet>
#include <QUuid>

#include "Support/TimedCall.h"
#include "Volumes/VolumeFolder.h"

// A report of this computer that goes to a drive as it is.
struct ReportCopy {
    QString file;                          // on this computer
    QSet<QString> versions;                // the checksums of all that is known of it
    std::optional<QUuid> card = {};        // whose report it is; none for that of the day
    QString place = {}, placeSHA256 = {};  // where it lies in the end
};

// An earlier version is replaced. What else has the name stays: another computer's card can be called alike.
// Gives those that lie there in the end.
QList<ReportCopy> putReports(const QList<ReportCopy>& reports, const QString& folder,
                             const VolumeFolder::Volume& volume, Heartbeat& heart);
