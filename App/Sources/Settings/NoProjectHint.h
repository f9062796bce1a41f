#pragma once

#include "Design/Label.h"
#include "Projects/Project.h"

// Says for which project the settings below it count.
class NoProjectHint : public Label {
    Q_OBJECT
public:
    NoProjectHint() : Label(DS::caption, DS::textSecondary, Fit::wrapped) {}
    void display(const std::optional<Project>& active);
};
