#pragma once

#include "Cards/ClipMetadata.h"
#include "Support/Issue.h"

// Looks over the timecode of a shooting day.
namespace TimecodeChecker {

struct CameraClips {
    QString cameraName;
    QList<ClipMetadata> clips;
};

// First what concerns each camera, in their order, then what concerns them together.
QList<Issue> check(const QList<CameraClips>& cameras);

}  // namespace TimecodeChecker
