#pragma once

#include "Automation/TrafficLight.h"
#include "Design/DS.h"

// The state of the whole queue in one line, in the window and in the tray.
struct QueueStatus {
    QString text;
    DS::Color color;

    static QueueStatus of(TrafficLight worst);
    bool operator==(const QueueStatus&) const = default;
};
