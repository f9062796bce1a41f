/*
 * Takes the closer through check, report and ejecting, and waits for each step before it asks for
 * the next.
 */
#pragma once

#include "Kit/TestDrive.h"
#include "Model/AppModel.h"

// Somebody who closes the day while one of its drives may hang. `comes(condition, limit)` lets the
// application work.
template <class Comes>
void closeDay(AppModel& model, TestDrive* hanging, Comes comes) {
    using namespace std::chrono_literals;
    using Step = DayCloser::Step;
    model.select(SidebarItem::dayClose);
    DayCloser& closer = model.dayCloser;
    const auto reaches = [&](Step step) { return comes([&] { return closer.state().step == step; }, 300s); };
    // Struck before the check begins, so that its reads meet the hanging drive.
    if (hanging) hanging->faults().strike(Fault::Hang, Transfer::Read);
    closer.check(true);
    if (!reaches(Step::report)) std::printf("The check has not ended\n");
    closer.writeReport();
    if (!reaches(Step::wrapUp)) std::printf("The report was not written\n");
    closer.eject();
    // Never true, so this is a pause of five seconds in which the ejecting has to cope with the
    // hanging drive.
    comes([] { return false; }, 5s);
    if (hanging) hanging->faults().heal();
    if (!reaches(Step::done)) std::printf("The drives were not ejected\n");
    model.select(SidebarItem::today);
}
