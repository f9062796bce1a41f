#pragma once

#include "Automation/AutomationController.h"
#include "Support/ScreenshotDemo.h"

// What the demo shows: a production with two drives, two finished cards and one that is being copied. Nothing
// of it is real, and no file of the user is touched.
namespace ScreenshotDemo {

// Moves the application's own files into a new temporary folder, before any store is opened. Only in the
// demo.
void prepareStorage();

const QList<VolumeInfo>& drives();

// Fills the stores and the queue; gives the volumes to show. The copy goes on by itself, but never ends.
QList<VolumeInfo> populate(TallowmereContext& context, AutomationController& controller, Date now);

}  // namespace ScreenshotDemo
