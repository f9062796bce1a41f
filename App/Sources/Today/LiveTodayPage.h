#pragma once

#include <QTimer>

#include "Model/AppModel.h"
#include "Today/TodayPage.h"

class Redraw;

// The Today page, joined to the application.
class LiveTodayPage : public TodayPage {
    Q_OBJECT
public:
    explicit LiveTodayPage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void draw();
    TodayContent content() const;
    void showNewResults();
    void offerDayPlan();
    bool isTyping() const;
    void editDayPlan();

    AppModel& model;
    Redraw* redraw;
    QTimer clock;
    std::chrono::steady_clock::time_point focusSince;  // that the keyboard writes where it does now
    std::optional<QUuid> result;                       // the card whose result is shown large
};
