#include "Model/Onboarding.h"

#include "Platform/Preferences.h"

bool Onboarding::isDone() const {
    return Preferences::boolean(u"onboarding.done"_s).value_or(false);
}

void Onboarding::show(int step) {
    if (std::exchange(step_, step) != step) emit changed();
}

void Onboarding::close() {
    if (!step_) return;
    step_.reset();
    Preferences::set(u"onboarding.done"_s, true);
    emit changed();
}
