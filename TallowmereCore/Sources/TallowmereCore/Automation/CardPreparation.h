#pragma once

#include "Automation/BackupRechecks.h"
#include "Automation/CopyScheduler.h"
#include "Automation/Countdowns.h"
#include "Automation/DestinationDrives.h"

// The way of a card until it is queued: planned, looked for on the drives, counted down. Main thread.
class CardPreparation {
public:
    CardPreparation(CardBoard& board, Countdowns& countdowns, CopyScheduler& scheduler,
                    BackupRechecks& backups, std::function<void()> projectChanged);

    // Plans the card, again if it was planned before. What waits for the user goes on waiting. A queued card
    // keeps its place.
    void prepare(const CardItemPtr& card);

    // Queues a card that is ready, unless the user has to decide something first.
    void start(const CardItemPtr& card);

    void copyAnyway(const CardItemPtr& card);
    // Ends whatever is under way for a card that is not copied yet, and takes it out of the queue.
    void cancel(const CardItemPtr& card);

    bool automationOn = false;
    bool isBlockedByDataLoss() const;
    static LText dataLossNote();

    std::function<void(const CardItemPtr&, const QList<Issue>&)> onBlocked;

private:
    // What a preparation planned, for the cards after it.
    struct Planned {
        QUuid project;
        QString roll, folder, fingerprint;
    };
    using PlannedCards = QMap<QUuid, Planned>;
    struct Outcome {
        std::optional<PreparedCard> card;
        LText error;
        bool projectChanged = false;
    };

    std::optional<Project> projectOf(const CardItemPtr& card) const;
    void stop(const CardItemPtr& card);
    static PlanOverrides withReserved(PlanOverrides overrides, const PlannedCards& planned,
                                      const QUuid& project);
    void finish(const CardItemPtr& card, const Outcome& outcome);
    void fail(const CardItemPtr& card, const LText& message);
    void search(const CardItemPtr& card);  // for its copies
    void endSearch(const CardItemPtr& card);
    void finishSearch(const CardItemPtr& card, const ExistingCopies::Result& result);
    void decide(const CardItemPtr& card);

    CardBoard& board;
    Countdowns& countdowns;
    CopyScheduler& scheduler;
    BackupRechecks& backups;
    const std::function<void()> projectChanged;
    const std::shared_ptr<PlannedCards> planned = std::make_shared<PlannedCards>();  // the prepare thread's
};
