#pragma once

#include "Kit/TestDrive.h"
#include "Model/AppModel.h"

// Somebody who has the backup drives read again and looks on. One of them may hang for a while.
// `comes(condition, limit)` lets the application work.
template <class Comes>
void checkDrives(AppModel& model, TestDrive* hanging, Comes comes) {
    using namespace std::chrono_literals;
    model.select(SidebarItem::drives);
    const Project project = *model.projects.active();
    QList<VolumeInfo> drives;
    for (const ProjectDestination& drive : project.destinations)
        if (const auto volume = model.drives.volume(drive.volumeUUID)) drives << *volume;
    if (hanging) hanging->faults().strike(Fault::Hang, Transfer::Read);
    model.driveChecks.checkDrives(drives);
    if (hanging) {
        comes([] { return false; }, 10s);
        hanging->faults().heal();
    }
    if (!comes([&] { return !model.driveChecks.isRunning(); }, 120s))
        std::printf("The check has not ended\n");
    for (const DriveChecks::Run& check : model.driveChecks.drives())
        if (!check.result || !check.result->isComplete())
            std::printf("“%s” was not read whole\n", qPrintable(check.name));
    model.select(SidebarItem::today);
}
