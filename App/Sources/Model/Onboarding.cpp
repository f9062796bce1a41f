/*
 * Holds the shown step in memory; closing a shown introduction marks it as done in the
 * preferences.
 */
#include "Model/Onboarding.h"

#include "Platform/Preferences.h"

bool Onboarding::isDone() const {
    return Preferences::onboardingDone.value();
}

void Onboarding::show(int step) {
    if (std::exchange(step_, step) != step) emit changed();
}

void Onboarding::close() {
    if (!step_) return;
    step_.reset();
    Preferences::onboardingDone.set(true);
    emit changed();
}
