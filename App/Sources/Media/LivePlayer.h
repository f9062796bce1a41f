#pragma once

#include "Media/PlayerSheet.h"
#include "Model/BrowserModel.h"

// Opens the player over the window while the browser plays a clip.
class LivePlayer : public QObject {
    Q_OBJECT
public:
    LivePlayer(BrowserModel& browser, QWidget* page);  // belongs to the page

private:
    void follow();
    void open();
    void draw();

    BrowserModel& browser;
    QWidget* const page;
    std::shared_ptr<ClipPlayer> player;
    BrowseEntry clip;
    QPointer<PlayerSheet> sheet;
};
