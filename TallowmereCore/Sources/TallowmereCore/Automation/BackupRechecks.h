#pragma once

#include "Automation/CardBoard.h"

// Looks again and again whether the copies that made cards safe are still there: for cards that wait, and for
// the safe records of the active project. One look at a time.
class BackupRechecks {
public:
    explicit BackupRechecks(CardBoard& board) : board(board) {}

    // 0: now, or right after the look that is under way.
    void check(double minInterval);

    QMap<QUuid, BackupCheck> records;

private:
    using Moment = std::chrono::steady_clock::time_point;
    struct Answers {
        QMap<QUuid, BackupCheck> cards;                   // by card
        std::optional<QMap<QUuid, BackupCheck>> records;  // none when they were not looked at
    };

    void withdraw();
    void publish(Answers answers);

    CardBoard& board;
    std::optional<Moment> started;  // while a look is under way
    bool again = false;
    std::optional<Moment> lastCheck, lastRecordCheck;
};
