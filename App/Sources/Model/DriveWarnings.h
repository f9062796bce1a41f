#pragma once

#include "Model/DriveList.h"

class ProjectActions;

// What the project's drives say of their own health. Each is asked once when it comes, which may take a
// minute. Most cannot say anything, and are never heard of here.
class DriveWarnings : public Observable {
public:
    DriveWarnings(const DriveList& drives, const ProjectActions& projects);

    // Only for a drive that is about to fail.
    std::optional<LText> of(const VolumeInfo& volume) const;

private:
    void askNew();
    void ask(const VolumeInfo& volume);

    const DriveList& drives;
    const ProjectActions& projects;
    QMap<QString, std::optional<LText>> answers;  // of those that were asked and are still there
};
