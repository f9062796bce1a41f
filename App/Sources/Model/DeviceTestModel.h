#pragma once

#include "Model/DriveList.h"
#include "Model/TestedDevice.h"

class BackgroundWork;
struct DiskInfo;

// Tests the readers and drives that are connected, one after the other, before the copies of the day depend
// on them. No card starts by itself meanwhile. After a problem, the cards that were about to start wait for
// the user.
class DeviceTestModel : public Observable {
public:
    // Waits for the test of one device; see DeviceTest::run.
    using Test = std::function<std::optional<DeviceTest::Outcome>(
        const DeviceTest::Target&, const CancelToken&, const DeviceTest::Progress&)>;

    DeviceTestModel(AutomationController& controller, DriveList& drives, BackgroundWork& backgroundWork,
                    Test test = {});

    // Cards first, then the destinations of the project, then other drives.
    QList<TestedDevice> devices() const;
    QList<TestedDevice> lost() const;  // dropped out during their test, and have not come back

    bool isRunning() const { return work != nullptr; }
    bool isBlocked() const;  // nothing can be tested now
    // The mount path of the device that is tested now, and how far that is. The progress changes without a
    // signal, many times a second.
    const std::optional<QString>& current() const { return current_; }
    double progress() const { return progress_; }
    bool holdsCards() const { return holdsCards_; }  // the last test has found a problem

    void start(const std::optional<DeviceTest::Target>& only = {});  // unless it is blocked
    void cancel() { token->cancel(); }
    void stop();  // when the program ends: waits until nothing is left of the test on a drive

private:
    QList<DeviceTest::Target> targets() const;
    void begin(const QString& mountPath);
    void finish(const QList<DeviceTest::Target>& tested, bool isCancelled);
    void followQueue();
    void watchMounts();
    void note(const DiskInfo& disk, bool isThere);

    AutomationController& controller;
    DriveList& drives;
    BackgroundWork& backgroundWork;
    const Test test;
    QMap<QString, TestedDevice> results;  // by mount path
    QSet<QString> waiting;                // mount paths
    std::optional<QString> current_;
    double progress_ = 0;
    bool holdsCards_ = false;
    QList<QUuid> held;  // the cards whose countdown this test has stopped
    std::shared_ptr<CancelToken> token = std::make_shared<CancelToken>();
    std::shared_ptr<void> work;  // while it runs

    struct Mount {
        QString path;
        bool isReadOnly = false;
        bool operator==(const Mount&) const = default;
    };
    QMap<QString, Mount> mounts;  // by the device's name
    bool knowsMounts = false;
    std::shared_ptr<void> watch;  // last: it ends before what it changes
};
