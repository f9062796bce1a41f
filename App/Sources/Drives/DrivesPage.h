#pragma once

#include "DeviceTest/DeviceTestPanel.h"
#include "Drives/ArchiveSection.h"
#include "Drives/CheckSection.h"
#include "Drives/ThirdCopySection.h"
#include "Window/ScrollPage.h"

// The tools for backup drives, one below the other.
class DrivesPage : public ScrollPage {
    Q_OBJECT
public:
    DrivesPage();

    CheckSection* const check;
    ThirdCopySection* const third;
    ArchiveSection* const archive;
    DeviceTestPanel* const deviceTest;
};
