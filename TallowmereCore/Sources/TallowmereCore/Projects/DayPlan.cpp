/*
 * Supplies the German and English names of the device kinds and adds up the cards a day plan
 * expects.
 */
#include "Projects/DayPlan.h"

#include <numeric>

LText label(DeviceKind kind) {
    switch (kind) {
        case DeviceKind::camera:
            return {u"Kamera"_s, u"Camera"_s};
        case DeviceKind::sound:
            return {u"Ton"_s, u"Sound"_s};
        case DeviceKind::drone:
            return {u"Drohne"_s, u"Drone"_s};
        case DeviceKind::actionCam:
            return {u"Action Cam"_s, u"Action cam"_s};
        case DeviceKind::photo:
            return {u"Foto"_s, u"Photo"_s};
        case DeviceKind::other:
            break;
    }
    return {u"Sonstiges"_s, u"Other"_s};
}

qint64 DayPlan::expectedTotal() const {
    // The qint64 start value makes the whole sum run in 64 bits; a plan without entries gives 0.
    return std::accumulate(entries.begin(), entries.end(), qint64(0),
                           [](qint64 sum, const DayPlanEntry& entry) { return sum + entry.expectedCards; });
}
