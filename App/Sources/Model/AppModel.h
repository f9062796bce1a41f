#pragma once

#include "Model/AppSettings.h"
#include "Model/BackgroundWork.h"
#include "Model/BrowserModel.h"
#include "Model/CardRecheck.h"
#include "Model/CardRecords.h"
#include "Model/DayDelivery.h"
#include "Model/DeviceTestModel.h"
#include "Model/DockProgress.h"
#include "Model/DriveChecks.h"
#include "Model/DriveWarnings.h"
#include "Model/Ejector.h"
#include "Model/LoginItem.h"
#include "Model/LongWork.h"
#include "Model/Maintenance.h"
#include "Model/Notifier.h"
#include "Model/Onboarding.h"
#include "Model/PowerWatch.h"
#include "Model/ProjectActions.h"
#include "Model/RemoteController.h"
#include "Model/SidebarItem.h"
#include "Model/UnfinishedCopies.h"
#include "Model/Updates.h"
#include "Model/WebAccount.h"
#include "Proxies/ProxyQueue.h"

// The application behind its windows: it owns everything that lives as long as the process, and each of its
// parts does one thing. Screens get this one object; they read from the parts and call them.
//
// It lives on the main thread. changed() is emitted when any part has changed, so that a screen can watch the
// model as a whole; the cards of the queue announce their own progress, and so does the media browser.
class AppModel : public Observable {
public:
    explicit AppModel(ContextPtr opened = openStores());
    ~AppModel() override;

    // Reads the history and the projects, which may take long after a year of work. Any thread.
    static ContextPtr openStores();

    void start();  // once: from now on cards are taken in and the timers run
    // The last things before the process ends:
    void flush();  // waits until everything is written
    void letGo();  // of the port for phones, and of the cards that the desktop may mount again

    // Something that a user would not want to interrupt: copies, checks, proxies.
    bool copiesBusy() const;

    SidebarItem selection() const { return selection_; }
    void select(SidebarItem item);

    QSet<QUuid> shownResults;  // cards whose result was shown large already

    const ContextPtr context;  // the stores, and what the core works with

private:
    const std::shared_ptr<GlobalSettingsStore> globalStore;

public:
    AutomationController controller;  // the cards in the queue
    AppSettings settings;
    LoginItem login;
    AppMessage message;
    BackgroundWork backgroundWork;
    ProxyQueue proxies;
    Notifier notifier;
    DriveList drives;
    DeviceTestModel deviceTest;
    BrowserModel browser;
    Ejector ejector;
    Maintenance maintenance;
    PowerWatch power;
    UnfinishedCopies unfinished;
    ProjectActions projects;
    DriveWarnings driveWarnings;
    CardRecords records;
    Onboarding onboarding;
    CardRecheck recheck;
    DriveChecks driveChecks;
    LongWork thirdCopy, archive;  // copies to further drives
    WebAccount account;
    RemoteController remote;  // phones
    Updates updates;
    DayCloser dayCloser;
    DayDelivery dayDelivery;

private:
    void startScreenshotDemo();
    void finished(const CardState& card);
    void tick();
    bool otherWorkRuns() const;  // than cards

    DockProgress dock;
    SidebarItem selection_ = SidebarItem::today;
};
