#pragma once

#include "Automation/CardBoard.h"

// Looks again and again whether the copies that made cards safe are still there: for cards that wait, and for
// the safe records of the active project. A long history takes minutes. So it is looked at in short turns,
// each of which gives its answers at once, and the cards that wait are never asked later for it.
class BackupRechecks {
public:
    explicit BackupRechecks(CardBoard& board) : board(board) {}
    ~BackupRechecks() { stopChangeLook(); }

    // 0: now, or right after the turn that is under way.
    void check(double minInterval);

    QMap<QUuid, BackupCheck> records;

private:
    using Moment = std::chrono::steady_clock::time_point;
    struct Turn {
        QMap<QUuid, BackupCheck> answers;     // by record
        std::optional<QSet<QUuid>> safeOnes;  // of the project, when a new round through them began
        QList<CardRecord> rest;               // of the round
        bool isOfRound = false;
    };

    bool isCopying() const;
    void look(bool atCards, bool newRound);
    QMap<CardItemPtr, CardRecord> waiting() const;  // cards, with the record that calls them safe
    void lookForChanges();
    void stopChangeLook();
    void withdraw();
    void publish(const Turn& turn);

    CardBoard& board;
    std::optional<Moment> started;  // while a turn is under way
    bool again = false;
    QList<CardRecord> rest;                            // what the round through the records has not reached
    std::optional<Moment> lastCheck, lastRecordCheck;  // when the cards were asked, and when a round ended
    std::shared_ptr<CancelToken> changeLook;           // the latest, see ChangedFiles
    std::optional<Moment> lastChangeLook;
};
