#pragma once

#include "Platform/DriveReader.h"
#include "Support/CancelToken.h"

// All that the media browser reads from one card or drive. Whoever reads there holds the visit meanwhile and
// ends when its token says so: then the drive can be unmounted at any time.
class DriveVisit {
public:
    // `onLeave` is called from another thread, when the drive is about to be unmounted.
    DriveVisit(const QString& mountPath, std::function<void()> onLeave)
        : reader(mountPath, [end = end, onLeave = std::move(onLeave)] {
              end->cancel();
              onLeave();
          }) {}

    const std::shared_ptr<CancelToken> end = std::make_shared<CancelToken>();

private:
    const DriveReader reader;
};
using DriveVisitPtr = std::shared_ptr<const DriveVisit>;
