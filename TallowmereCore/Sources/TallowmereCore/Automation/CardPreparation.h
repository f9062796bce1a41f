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

    // These copies were under way when the program ended last time. They go on as soon as the card and all
    // their drives are found.
    void resumeLater(const QList<CardRecord>& interrupted);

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
        QStringList missingDrives;            // of the interrupted copy that the card goes on with
        QMap<QString, QString> silentDrives;  // their names by UUID
        bool waits = false;                   // for one of them, and nothing is planned
    };

    std::optional<Project> projectOf(const CardItemPtr& card) const;
    void leaveDeletedProject(const CardItemPtr& card);
    void findInterrupted(const CardItemPtr& card);
    static QStringList missingDrives(const TallowmereContext& context, const PreparedCard& card);
    static QMap<QString, QString> silentDrives(const TallowmereContext& context, const QUuid& project);
    QSet<QString> givenUp() const;
    void waitFor(const QMap<QString, QString>& drives, const CardItemPtr& card);
    void goOn(const CardItemPtr& card, const QStringList& missingDrives);
    void stop(const CardItemPtr& card);
    static PlanOverrides withReserved(PlanOverrides overrides, const PlannedCards& planned,
                                      const QUuid& project);
    void finish(const CardItemPtr& card, const Outcome& outcome);
    void block(const CardItemPtr& card);  // it can't be copied as it is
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
    QList<CardRecord> interrupted;                                     // whose cards have not been found yet
    QMap<QString, std::chrono::steady_clock::time_point> silentSince;  // drives, by UUID
    const std::shared_ptr<PlannedCards> planned = std::make_shared<PlannedCards>();  // the prepare thread's
};
