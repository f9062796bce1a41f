#pragma once

#include <QPointer>

#include "Automation/AutomationController.h"

// What is mounted, as screens show it. The system is asked again every few seconds, never on the main thread;
// a drive that does not answer for a moment stays listed.
class DriveList : public Observable {
public:
    explicit DriveList(AutomationController& controller);

    const QList<VolumeInfo>& volumes() const { return volumes_; }
    const QSet<QString>& backupCandidates() const { return backupCandidates_; }  // UUIDs of those that may
    // Those of them that need a click, since they are empty and made like cards.
    const QSet<QString>& blankDrives() const { return blankDrives_; }
    const QSet<QString>& busyDrives() const {
        return busyDrives_;
    }  // mount paths of those that are too busy
       // to answer
    // Where a volume with this UUID is mounted.
    std::optional<VolumeInfo> volume(const QString& uuid) const;
    // Those that could take backups, but belong neither to the active project nor to a card.
    QList<VolumeInfo> otherDrives() const;
    // Those that could if they did not have the id of another disk.
    QList<VolumeInfo> twins() const;
    bool cardInserted(const CardRecord& record) const;
    // About how many more cards of the active project fit on it; none when there is nothing to go by.
    std::optional<qint64> cardsLeft(const VolumeInfo& volume) const;

    void refreshVolumes();
    // Calls it, for as long as `receiver` lives, once the drives are known. A drive that hangs can hold up
    // the first listing, and until then none seems to be connected.
    void whenListed(QObject* receiver, const std::function<void()>& then);
    void forget(const QString& mountPath);  // it was ejected
    // Shows these in place of what is mounted; only in the demo.
    void showScreenshotDemo(const QList<VolumeInfo>& drives);

private:
    struct Listing {
        QList<VolumeInfo> volumes;
        QSet<QString> candidates;
        QSet<QString> blank;
        QSet<QString> stillMounted;  // not in the listing, but there
    };
    void apply(Listing listing);
    QList<VolumeInfo> freeDrives() const;

    AutomationController& controller;
    QList<VolumeInfo> volumes_;
    QSet<QString> backupCandidates_;
    QSet<QString> blankDrives_;
    QSet<QString> busyDrives_;
    QMap<QString, int> missedRefreshes;  // by mount path
    bool isListed = false;
    std::vector<std::pair<QPointer<QObject>, std::function<void()>>> waiting;  // for the first listing
    bool refreshing = false;
    bool isOutdated = false;  // the listing that is being made
};
