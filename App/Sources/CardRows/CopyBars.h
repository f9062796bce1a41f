#pragma once

#include "Components/CardProgress.h"
#include "Components/NoticeLine.h"
#include "Components/TrackBar.h"
#include "Design/WidgetList.h"

class CombinedProgressBar;

// How a copy gets on: as a whole, on each drive, and with the second read of the card.
struct CopyBarsContent {
    CardProgress whole;
    QList<TrackBarContent> drives;
    Notice slowDrives;
    std::optional<TrackBarContent> secondRead;
    QString file;
};
// None while the card is not copied.
std::optional<CopyBarsContent> copyBars(const CardState& card, const QList<VolumeInfo>& volumes);

class CopyBars : public QWidget {
    Q_OBJECT
public:
    CopyBars();
    void display(const CopyBarsContent& content);

private:
    CombinedProgressBar* whole;
    QVBoxLayout* drives;
    WidgetList<TrackBar, TrackBarContent> driveList;
    NoticeLine* slowDrives;
    TrackBar* secondRead;
    Label* file;
};
