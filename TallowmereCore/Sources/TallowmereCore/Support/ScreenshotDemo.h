#pragma once

namespace ScreenshotDemo {

// The process was started to show demonstration data. Fixed for the life of the process.
bool isOn();

}  // namespace ScreenshotDemo
