#pragma once

#include "Projects/DayPlan.h"
#include "Projects/Project.h"

// A day plan as it is edited: numbers of cards for each kind of device.
struct DayPlanForm {
    struct Camera {
        QUuid id = QUuid::createUuid();
        QString letter;
        QString name;
        QString model;
        int cards = 1;
        bool operator==(const Camera&) const = default;
    };

    QList<Camera> cameras;
    int soundCards = 0;
    bool drone = false;
    int droneCards = 1;
    int actionCams = 0;
    int actionCards = 1;  // of each
    int photoCards = 0;

    // The stored plan, else a suggestion from the project's cameras.
    static DayPlanForm of(const Project& project, const std::optional<DayPlan>& plan);

    void addCamera(const QList<CameraEntry>& known);  // with the next free letter
    int total() const;
    DayPlan plan(const QString& day) const;
};
