#pragma once

#include <QHash>
#include <QSet>
#include <mutex>

#include "Volumes/VolumeInfo.h"

class TallowmereContext;

// Backup drives on which a camera has recorded since somebody chose them: whoever owns the camera may format
// them there. Such a drive leaves its projects, until somebody chooses it again. Its copies go on counting.
// Any thread.
class CameraDrives {
public:
    // Looks at what lies at the drive's top, for some seconds at most. What appears there while it stays
    // connected was not recorded by a camera. One that no project knows is a camera's if it has anything of
    // that kind. Never on the main thread.
    bool look(const TallowmereContext& context, const VolumeInfo& drive);

    // The volumes of those that were found, by UUID. They take no backups by themselves.
    QSet<QString> found() const;
    // The folder or the clip at the top of such a drive by which it was found.
    QString signOn(const QString& uuid) const;
    // Whether one that holds copies is among them. One that has just come is looked at first. Never on the
    // main thread.
    bool hasRecordedOn(const TallowmereContext& context, const VolumeInfo& drive);
    // The others. Only there does a report take the place of an earlier one. Never on the main thread.
    QList<VolumeInfo> leaveOut(const TallowmereContext& context, QList<VolumeInfo> volumes);

private:
    struct Answer {
        quint64 medium = 0;
        QString sign;  // none if it is not a camera's

        bool isCameras() const { return !sign.isEmpty(); }
    };
    mutable std::mutex lock;         // guards what follows
    QHash<QString, Answer> answers;  // of the latest looks, by the volume's UUID
};
