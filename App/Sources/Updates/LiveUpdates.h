#pragma once

#include <QTimer>

#include "Updates/UpdateBanner.h"
#include "Updates/UpdateSheet.h"

class AppModel;
class Redraw;

// Joins the banner to the application.
void join(UpdateBanner& banner, AppModel& model);
std::optional<UpdateOffer> offeredOnToday(const AppModel& model);

// Opens the sheet about a newer version over the window. One that comes unasked waits until no dialog is open
// and nobody types.
class LiveUpdateSheet : public QObject {
    Q_OBJECT
public:
    LiveUpdateSheet(AppModel& model, QWidget* window);

private:
    void draw();
    bool isWelcome() const;
    void open();

    AppModel& model;
    QWidget* window;
    Redraw* redraw;
    QPointer<UpdateSheet> sheet;
    QTimer later;
};
