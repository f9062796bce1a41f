/*
 * Looks for the start argument once and keeps the answer.
 */
#include "Support/ScreenshotDemo.h"

#include "Platform/Host.h"

bool ScreenshotDemo::isOn() {
    static const bool on = Host::arguments().contains(QLatin1String("-screenshotDemo"));
    return on;
}
