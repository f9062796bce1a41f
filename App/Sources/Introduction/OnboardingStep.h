#pragma once

#include "Design/Symbol.h"
#include "Model/SidebarItem.h"

// One card of the introduction, and the page that it talks about.
struct OnboardingStep {
    SidebarItem section;
    Symbol symbol;
    QString title;
    QString text;
};

// All of them in the interface language.
QList<OnboardingStep> onboardingSteps();
