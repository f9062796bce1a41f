#pragma once

#include "Components/NoticeLine.h"
#include "Design/Card.h"
#include "Design/ListBox.h"
#include "DeviceTest/DeviceTestRow.h"

struct DeviceTestState {
    QList<TestedDevice> devices;    // that are connected
    QList<TestedDevice> lost = {};  // dropped out during their test
    bool isRunning = false;
    std::optional<QString> current = {};  // the mount path of the one that is tested now
    double progress = 0;
    bool isBlocked = false;
    bool isCopying = false;   // cards are copied, or wait for their turn
    bool holdsCards = false;  // cards that could start wait because of what was found
    bool onToday = false;     // the page where it only shows when it can be of use
};

struct DeviceTestContent {
    QString title;
    QString subtitle;
    bool isRunning = false;
    QString test;  // the button, unless it runs
    bool canTest = false;
    QList<DeviceTestRowContent> devices;
    Notice held;
};
std::optional<DeviceTestContent> deviceTest(const DeviceTestState& state);  // none: nothing to show

// Offers to test all readers and drives, and says what to do about those that make trouble.
class DeviceTestPanel : public Card {
    Q_OBJECT
public:
    DeviceTestPanel();
    void display(const std::optional<DeviceTestContent>& content);

signals:
    void testRequested(const QString& mountPath);  // of one device; empty for all
    void cancelled();

private:
    DeviceTestRow* makeDevice(const QString& mountPath);

    Label* title;
    Label* subtitle;
    Button* test;
    Button* cancel;
    ListBox<DeviceTestRow, DeviceTestRowContent>* devices;
    NoticeLine* held;
};
