#pragma once

#include <optional>

#include "Support/Observable.h"

// Which step of the introduction is shown. Once somebody has closed it, it never comes back unasked.
class Onboarding : public Observable {
public:
    const std::optional<int>& step() const { return step_; }  // from 0; none while it is not shown
    bool isDone() const;

    void show(int step);
    void close();

private:
    std::optional<int> step_;
};
