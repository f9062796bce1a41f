#include "Projects/DayPlan.h"

#include <numeric>

LText label(DeviceKind kind) {
    switch (kind) {
        case DeviceKind::camera:
            return {QStringLiteral("Kamera"), QStringLiteral("Camera")};
        case DeviceKind::sound:
            return {QStringLiteral("Ton"), QStringLiteral("Sound")};
        case DeviceKind::drone:
            return {QStringLiteral("Drohne"), QStringLiteral("Drone")};
        case DeviceKind::actionCam:
            return {QStringLiteral("Action Cam"), QStringLiteral("Action cam")};
        case DeviceKind::photo:
            return {QStringLiteral("Foto"), QStringLiteral("Photo")};
        case DeviceKind::other:
            break;
    }
    return {QStringLiteral("Sonstiges"), QStringLiteral("Other")};
}

qint64 DayPlan::expectedTotal() const {
    return std::accumulate(entries.begin(), entries.end(), qint64(0),
                           [](qint64 sum, const DayPlanEntry& entry) { return sum + entry.expectedCards; });
}
