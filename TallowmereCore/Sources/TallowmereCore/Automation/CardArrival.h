#pragma once

#include "Automation/CardPreparation.h"
#include "Automation/CopyRetries.h"
#include "Planning/QuickCardCheck.h"

// Decides for every volume that comes whether it is a camera card, a backup drive or neither. Main thread.
class CardArrival {
public:
    CardArrival(CardBoard& board, DiskWatcher& watcher, DestinationDrives& drives, BackupRechecks& backups,
                CardPreparation& preparation, CopyRetries& retries);

    void begin(const QList<DiskInfo>& mounted, bool takeIn);  // what was there before us
    void mounted(const DiskInfo& disk);
    void unmounted(const DiskInfo& disk);
    void gone(const DiskInfo& disk);
    void heldBack(const DiskInfo& disk, const QString& reason);
    void runEnded(const CardItemPtr& card);

    // A folder that is copied as if it were a card.
    void addManually(const QString& folder);

    // Disks that could not be mounted, by device name, with the reason.
    QMap<QString, QString> heldBack() const;
    void takeHeldBack(const QString& device);     // the user wants it mounted
    void dismissHeldBack(const QString& device);  // or does not want it

    std::function<void(const CardItemPtr&)> onDetected;

    // Whether a volume can be a card, by what is known of it.
    static bool canBeCard(const VolumeInfo& volume, const QSet<QString>& backupDrives);

private:
    struct Look {
        std::optional<VolumeInfo> volume;  // none when it does not answer
        CardAnswer answer = CardAnswer::none;
        bool hasMarkers = false;
        bool isCameras = false;    // a backup drive on which a camera has recorded since
        QList<ScannedFile> clips;  // a camera's, though it is a drive by its make
        bool canTakeBackups = false;
    };
    static Look lookAt(const TallowmereContext& context, const DiskInfo& disk, bool atLaunch,
                       const QSet<QString>& backupDrives);

    // What is known of a device while a medium is in it.
    struct Device {
        quint64 medium = 0;
        QUuid sight;                      // what History::seen keeps of it
        std::optional<LText> silence;     // it does not answer: the note that says so
        std::optional<QString> heldBack;  // nobody could mount it, for this reason
        bool isRemounted = false;         // a card that we unmount for a moment
    };

    Device& deviceOf(const DiskInfo& disk);
    void look(const DiskInfo& disk, bool atLaunch);
    void judge(const DiskInfo& disk, bool atLaunch, const Look& look);
    void lookAgain(const DiskInfo& disk, bool atLaunch);
    void endSilence(Device& device);
    void noteUnread(const DiskInfo& disk);
    void noteDrive(const DiskInfo& disk);
    bool isKnownDrive(const DiskInfo& disk) const;
    bool isStillThere(const DiskInfo& disk) const;
    void add(const DiskInfo& disk, const VolumeInfo& volume, bool atLaunch);

    CardBoard& board;
    DiskWatcher& watcher;
    DestinationDrives& drives;
    BackupRechecks& backups;
    CardPreparation& preparation;
    CopyRetries& retries;
    std::optional<std::chrono::steady_clock::time_point> startedAt;
    QMap<QString, Device> devices;  // by name
    QSet<QString> drivePaths;       // where something was mounted last that is no card
    struct Returned {
        DiskInfo disk;
        VolumeInfo volume;
    };
    // Cards that were pulled while they were copied and came back before that copy had ended, by the item of
    // the copy. Nobody knows what was recorded on them meanwhile.
    QMap<QUuid, Returned> returned;
};
