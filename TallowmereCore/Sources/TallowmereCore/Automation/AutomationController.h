#pragma once

#include "Automation/CardList.h"

class DiskWatcher;

// The queue of cards. Cards that are plugged in are prepared, counted down, copied in order and ejected,
// without a click.
//
// It lives on the main thread, which never waits for a disk here: whatever asks one runs elsewhere, and its
// answer counts only while the card is still the same. Every change raises revision() and is announced by
// changed().
class AutomationController : public Observable {
public:
    explicit AutomationController(ContextPtr context, CardSteps steps = {});
    ~AutomationController() override;

    // Closes what the last run left open, begins to watch the disks, and takes in the cards that are there
    // already.
    void start(bool scanExisting);

    const ContextPtr& context() const;
    DiskWatcher& watcher();

    // --- what screens show ---
    const QList<CardItemPtr>& items() const;  // the newest first
    CardItemPtr item(const QUuid& id) const;  // null when it is not listed any more
    // The one that a record belongs to, and the card in its reader that somebody has left out.
    CardItemPtr itemOf(const CardRecord& record) const;
    CardItemPtr leftOut(const QUuid& sight) const;
    qint64 revision() const;
    const CardStandings& standings() const;  // how each card stands
    const CardList& cards() const;           // of which somebody has to know
    TrafficLight worstStatus() const { return cards().light(); }
    const QMap<QUuid, BackupCheck>& recordChecks() const;  // by record: whether its copies are still there
    QMap<QString, QString> heldBack() const;  // disks that can't be mounted read-only, with the reason
    const std::optional<LText>& destinationNote() const;
    bool devicesInUse() const;  // cards are copied, prepared or looked for: a device test has to wait

    // --- settings ---
    bool automationOn() const;  // cards count down and start by themselves
    void setAutomationOn(bool on);
    qint64 countdownSeconds() const;
    void setCountdownSeconds(qint64 seconds);
    void setGlobal(const GlobalSettings& settings);  // those of copying, which are in the context
    // The history or the projects were lost, perhaps long ago, and nobody has said yet to copy all the same.
    bool blockedByDataLoss() const;
    static LText dataLossNote();  // what a card says that is not started for it
    void acceptDataLoss();

    // --- cards ---
    void prepare(const CardItemPtr& card);  // one that was started stays as it is, while its project exists
    void startNow(const CardItemPtr& card);
    void startAll();
    void stopCountdown(const CardItemPtr& card);
    void change(const CardItemPtr& card,
                const std::function<void(PlanOverrides&)>& edit);  // and plan it again
    void setOptions(const CardItemPtr& card, const std::function<void(PipelineOptions&)>& edit);
    void copyAnyway(const CardItemPtr& card);
    bool isThere(const CardItemPtr& card) const;  // not pulled out, nor in the queue once more
    bool canRetry(const CardItemPtr& card) const;
    void retry(const CardItemPtr& card);
    void cancel(const CardItemPtr& card, bool stopRunningCopy);
    void skipAnalysis(const CardItemPtr& card);
    void remove(const CardItemPtr& card);
    // Somebody knows that these are not backed up: a card that went or was left out, what lacks a copy, and a
    // copied card with all that was seen of it since, unless it is in its reader.
    void takeOff(const QUuid& sight);
    void hide(const QList<QUuid>& records);
    void hideCard(const QUuid& record);
    void addManually(const QString& folder);

    // --- disks ---
    void mountHeldBack(const QString& bsdName);
    void dismissHeldBack(const QString& bsdName);
    void useAsDestination(const VolumeInfo& volume);
    void chooseDestinations();  // for the active project, from the drives that are connected
    void
    refreshProtected();  // after a change of projects: drives that hold backups are never taken for cards
    void recheckBackups(double minInterval);

    // --- the device test, which nothing may disturb ---
    QList<QUuid> holdCountdowns();
    void resumeCountdowns(const QList<QUuid>& cards);

    // Puts these cards in place of the real ones; only in the demo.
    void showScreenshotDemo(const QList<CardItemPtr>& items);

    // --- told on the main thread ---
    std::function<void(const CardItemPtr&)> onDetected;
    std::function<void(const CardItemPtr&, const QList<Issue>&)> onBlocked;  // it can't be copied as it is
    std::function<void(const CardItemPtr&)> onFinished;
    std::function<void()> onProjectChanged;  // the queue changed the drives of a project

    // Told on another thread when a card was copied, to judge its reader. Set before start().
    std::function<void(const VolumeInfo& card, const JobState&)> onCopied;

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
