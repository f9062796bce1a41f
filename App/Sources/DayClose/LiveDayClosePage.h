#pragma once

#include "DayClose/DayClosePage.h"

class AppModel;

// The day close, joined to the application.
class LiveDayClosePage : public DayClosePage {
    Q_OBJECT
public:
    explicit LiveDayClosePage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;

private:
    DayCloseState state() const;
    void chooseHandoverFolder();

    AppModel& model;
};
