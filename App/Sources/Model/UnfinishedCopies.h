#pragma once

#include "Automation/AutomationController.h"
#include "Engine/PartialCopyCleaner.h"

// Copies that were interrupted: which there are, and how to take back what they left on the drives.
class UnfinishedCopies : public Observable {
public:
    explicit UnfinishedCopies(AutomationController& controller);

    // How many cards wait to be copied on, whatever the number of attempts. One that is being copied now is
    // none of them.
    qsizetype cards() const;
    void refreshUnfinishedJobs();

    // What the interrupted copies of a card left on the drives that are connected. Takes time, since it reads
    // all of it; the answer comes on the main thread.
    void planCleanup(const CardRecord& record, std::function<void(const PartialCopyCleaner::Plan&)> done);

    struct Outcome {
        QString text;  // for the user
        // Something was copied there since the plan was made. Nothing was moved, and this plan takes its
        // place.
        std::optional<PartialCopyCleaner::Plan> newPlan;
    };
    void runCleanup(const CardRecord& record, const PartialCopyCleaner::Plan& plan,
                    std::function<void(const Outcome&)> done);

    void noteRun(const CardState& card);  // a copy has ended

private:
    QStringList foldersInUse() const;
    bool isOutdated(const CardRecord& record, const PartialCopyCleaner::Plan& plan) const;

    AutomationController& controller;
    QSet<QUuid> jobs;  // that were interrupted, and that nothing has settled since
    bool refreshing = false;
    bool refreshAgain = false;

    // Plans and copies are numbered, to tell which came first.
    int count = 0;
    QMap<QUuid, int> plans;     // the last of each record
    QMap<QString, int> copies;  // the last into each roll folder
};
