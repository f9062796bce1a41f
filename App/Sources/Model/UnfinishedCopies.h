#pragma once

#include "Automation/TallowmereContext.h"
#include "Engine/PartialCopyCleaner.h"
#include "Support/Observable.h"

// Copies that were interrupted: which there are, and how to take back what they left on the drives.
class UnfinishedCopies : public Observable {
public:
    explicit UnfinishedCopies(ContextPtr context);

    // Those that nothing has settled since.
    const QList<JobState>& jobs() const { return jobs_; }
    void refreshUnfinishedJobs();

    // What the interrupted copies of a card left on the drives. Takes time; the answer comes on the main
    // thread.
    void planCleanup(const CardRecord& record, std::function<void(const PartialCopyCleaner::Plan&)> done);

    struct Outcome {
        QString text;  // for the user
        // Something was copied there since the plan was made: nothing was touched, and this plan takes its
        // place.
        std::optional<PartialCopyCleaner::Plan> newPlan;
    };
    void runCleanup(const CardRecord& record, const PartialCopyCleaner::Plan& plan,
                    std::function<void(const Outcome&)> done);

private:
    const ContextPtr context;
    QList<JobState> jobs_;
};
