/*
 * Holds the plan for one shooting day as plain data that can be compared and saved: a day and the
 * devices expected to deliver cards on it.
 */
#pragma once

#include <QUuid>

#include "Support/Date.h"
#include "Support/LText.h"

// A new kind also needs a case in label(), or it is shown as "Other".
enum class DeviceKind { camera, sound, drone, actionCam, photo, other };
RAW_VALUES(DeviceKind, camera, sound, drone, actionCam, photo, other)

LText label(DeviceKind kind);

// One device that will deliver cards.
struct DayPlanEntry {
    // Tells apart entries that are otherwise alike, such as two unnamed devices of one kind.
    QUuid id = QUuid::createUuid();
    DeviceKind kind = DeviceKind::other;
    QString label;
    std::optional<QString> letter;
    std::optional<QString> model;
    qint64 expectedCards = 0;

    JSON_FIELDS(DayPlanEntry, id, kind, label, letter, model, expectedCards)
    bool operator==(const DayPlanEntry&) const = default;
};

// What is expected on one shooting day of a project.
struct DayPlan {
    QString day;  // "yyyy-MM-dd"
    QList<DayPlanEntry> entries;
    Date createdAt = currentDate();

    qint64 expectedTotal() const;

    JSON_FIELDS(DayPlan, day, entries, createdAt)
    bool operator==(const DayPlan&) const = default;
};
