#pragma once

#include "Introduction/OnboardingCard.h"

class AppModel;
class MainWindow;

// Shows a step of the introduction, and the page that it talks about.
void showOnboardingStep(AppModel& model, int step);

// Lays the introduction over the window's page, in the lower right corner. It begins by itself when the
// window is opened for the first time ever.
class LiveOnboarding : public QObject {
    Q_OBJECT
public:
    LiveOnboarding(AppModel& model, MainWindow& window);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void draw();
    void place();

    AppModel& model;
    MainWindow& window;
    OnboardingCard* card;
};
