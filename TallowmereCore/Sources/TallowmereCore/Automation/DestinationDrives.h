#pragma once

#include "Automation/CardBoard.h"
#include "Automation/DiskWatcher.h"

// Keeps the drives of the active project in step with those that are connected. Main thread.
class DestinationDrives {
public:
    // `prepareAgain` is told of cards that were planned without a drive which is there now.
    DestinationDrives(CardBoard& board, DiskWatcher& watcher,
                      std::function<void(const CardItemPtr&)> prepareAgain);

    // Tells the watcher which drives hold backups, so that they are never taken for cards.
    void refreshProtected();

    void connected(const QString& volumeUUID);  // a drive that is new here
    void returned(const QString& volumeUUID);   // one that holds backups
    void gone();                                // any of them
    void choose();                              // from those that are connected
    void use(const VolumeInfo& volume);         // as the user wants it

    // The queue changed the drives of a project.
    void projectChanged();
    std::function<void()> onProjectChanged;

    void setNote(const std::optional<LText>& note);
    const std::optional<LText>& note() const { return note_; }

private:
    struct Outcome {
        std::optional<LText> refusal;
        bool hasChanged = false;
        QList<MountedDestination> drives;  // the project's that are mounted now
    };
    void run(const std::function<Outcome()>& work);
    void finish(const Outcome& outcome);
    void tellOfChange();
    bool lacksDrive(const CardItemPtr& card) const;

    CardBoard& board;
    DiskWatcher& watcher;
    const std::function<void(const CardItemPtr&)> prepareAgain;
    std::optional<LText> note_;
    // A choice is queued that has not begun: it will see whatever has come or gone until then.
    const std::shared_ptr<std::atomic<bool>> isQueued = std::make_shared<std::atomic<bool>>(false);
};
