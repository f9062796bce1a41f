#pragma once

#include <QTimer>
#include <QWidget>

#include "Components/CardProgress.h"
#include "Components/EtaSmoother.h"

class HalvesBar;
class Label;

// The progress of one card: what happens, how long it still takes, and one bar for the whole backup.
class CombinedProgressBar : public QWidget {
    Q_OBJECT
public:
    CombinedProgressBar();
    void display(const CardProgress& next);

private:
    void tick();

    CardProgress progress;
    std::shared_ptr<EtaSmoother> eta = std::make_shared<EtaSmoother>();
    QTimer seconds;
    Label* phase;
    Label* time;
    Label* percent;
    HalvesBar* backup;
    HalvesBar* clips;
};
