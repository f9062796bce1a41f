#pragma once

#include "Model/BackgroundWork.h"
#include "Model/DriveList.h"

class Maintenance;

// Reads every copy of a card again, and notes in the history what it finds: one card at a time, and none
// while something else reads drives for long. It ends when one of the drives is ejected.
class CardRecheck : public Observable {
public:
    CardRecheck(const ContextPtr& context, const DriveList& drives, BackgroundWork& backgroundWork,
                Maintenance& maintenance);

    void start(const CardRecord& card);
    bool canStart() const;
    const std::optional<QUuid>& running() const { return running_; }  // the card

    struct Result {
        QUuid card;
        QString text;  // for people
        bool isComplete = false;
    };
    // Of the last check, until somebody has seen it.
    const std::optional<Result>& result() const { return result_; }
    void forgetResult() { result_.reset(); }

private:
    const ContextPtr context;
    const DriveList& drives;
    BackgroundWork& backgroundWork;
    Maintenance& maintenance;
    std::optional<QUuid> running_;
    std::optional<Result> result_;
    std::shared_ptr<void> work;  // while it runs
};
