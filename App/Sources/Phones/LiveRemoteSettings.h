#pragma once

#include <QTimer>

#include "Model/RemoteController.h"
#include "Phones/RemoteSettingsView.h"

class Redraw;

// The phone tab, joined to the application.
class LiveRemoteSettings : public RemoteSettingsView {
    Q_OBJECT
public:
    explicit LiveRemoteSettings(RemoteController& remote);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void choose(Choice choice, bool isOn);

    RemoteController& remote;
    Redraw* redraw;
    QTimer clock;  // the network comes and goes, and time passes
};
