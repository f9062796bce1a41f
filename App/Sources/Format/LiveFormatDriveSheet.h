#pragma once

#include "Format/FormatDriveSheet.h"
#include "Model/AppModel.h"

// Checks a drive, and erases it when the user wants that.
class LiveFormatDriveSheet : public FormatDriveSheet {
    Q_OBJECT
public:
    LiveFormatDriveSheet(AppModel& model, const VolumeInfo& volume, QWidget* window);

private:
    void check(const VolumeInfo& volume);
    void erase(const DriveFormatter::Plan& plan);
    // Why the application itself still needs something on these volumes.
    std::optional<QString> needFor(const QList<VolumeInfo>& volumes) const;

    AppModel& model;
    std::shared_ptr<void> work;  // while the drive is erased
};
