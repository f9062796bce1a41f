#pragma once

#include "Window/Page.h"

class AppModel;

// The table of all screens that exist: whoever writes one adds its line there.
QList<Page> pages(AppModel& model);
