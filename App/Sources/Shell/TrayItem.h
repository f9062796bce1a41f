#pragma once

#include <QMenu>
#include <QSystemTrayIcon>
#include <QTimer>

#include "Shell/TrayPanel.h"

// The program's symbol in the desktop's tray, for as long as it runs. A click opens the panel; trays that
// only know menus open one. Desktops without a tray show nothing.
class TrayItem : public QObject {
    Q_OBJECT
public:
    TrayItem();

    void displayState(TrafficLight worst);
    void display(const TrayContent& content) { panel.display(content); }

signals:
    void contentNeeded();  // by the panel: when it opens, and while it is open
    void automationToggled();
    void windowRequested();
    void quitRequested();

private:
    void open();

    TrayPanel panel;
    QMenu menu;
    QSystemTrayIcon icon;
    QTimer whileOpen;
};
