#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

#include "Shell/TrayPanel.h"

// The program's symbol in the desktop's tray, for as long as it runs. A click opens the panel; trays that
// only know menus open one. Desktops without a tray show nothing.
class TrayItem : public QObject {
    Q_OBJECT
public:
    TrayItem();

    void displayState(TrafficLight worst);
    void display(const TrayContent& content) { panel.display(content); }
    bool isOpen() const { return panel.isVisible(); }  // else its content is not needed

signals:
    void opens();  // the panel needs its content now
    void automationToggled();
    void windowRequested();
    void quitRequested();

private:
    void open();

    TrayPanel panel;
    QMenu menu;
    QSystemTrayIcon icon;
};
