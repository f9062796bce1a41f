#pragma once

// For documentation: "-screenshotDemoPNG FILE" writes a picture of the main window, and beside it a list of
// all windows, 4 seconds after the demo has started.
namespace DemoPicture {

void scheduleIfAsked();

}  // namespace DemoPicture
