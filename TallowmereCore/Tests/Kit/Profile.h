#pragma once

#include "Automation/TestProfile.h"
#include "Files/AppPaths.h"
#include "Kit/TestFolder.h"

// The application keeps its files in a folder of the test while the object lives. In a fixture it stands
// before the model.
class Profile {
public:
    explicit Profile(const QString& folder = TestFolder::path()) { TestProfile::setDirectory(folder); }
    ~Profile() {
        TestProfile::setDirectory(std::nullopt);
        AppPaths::setOverride(std::nullopt);
    }
    Profile(const Profile&) = delete;
    Profile& operator=(const Profile&) = delete;
};
