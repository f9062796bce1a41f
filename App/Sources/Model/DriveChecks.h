#pragma once

#include "Support/Observable.h"
#include "Workflow/DriveCheck.h"

class BackgroundWork;
class Maintenance;

// Backup drives, or one folder, that are read again because somebody asked for it. A check goes on whatever
// page is shown, and what it found stays until the next one or forget(). Drives are read at the same time.
class DriveChecks : public Observable {
public:
    using Clock = std::chrono::steady_clock;

    struct Run {
        QString id;  // of the drive, else the path of the folder
        QString name;
        Clock::time_point started = Clock::now();  // the reading, once it is known how much there is
        DriveCheck::Progress progress = {};
        std::optional<DriveCheck::Result> result = {};  // once it has ended
    };

    // The drive at its place. Others may be mounted there later, and copied disks share their UUID.
    static QString idOf(const VolumeInfo& drive) {
        return drive.mountPath + u'\n' + drive.uuid.value_or(QString());
    }

    DriveChecks(ContextPtr context, BackgroundWork& backgroundWork, Maintenance& maintenance);

    // The progress changes without a signal, many times a second.
    const QList<Run>& drives() const { return drives_; }
    const std::optional<Run>& folder() const { return folder_; }
    bool isRunning() const { return work != nullptr; }

    // Each does nothing while a check runs.
    void checkDrives(const QList<VolumeInfo>& drives);
    void checkFolder(const QString& folder);  // keeps what was found on drives
    void cancel() { token->cancel(); }
    void forget();  // what has ended

private:
    void begin();
    template <class Check>
    void start(const QString& id, Check check);
    Run* find(const QString& id);
    void end(const QString& id, const DriveCheck::Result& result);

    const ContextPtr context;
    BackgroundWork& backgroundWork;
    Maintenance& maintenance;
    QList<Run> drives_;
    std::optional<Run> folder_;
    std::shared_ptr<CancelToken> token = std::make_shared<CancelToken>();
    std::shared_ptr<void> work;  // while a check runs
};
