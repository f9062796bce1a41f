#pragma once

#include "Automation/CardPreparation.h"

// Goes on with copies that did not get everything done: by itself when a drive had dropped out, or when the
// user asks for it. Main thread.
class CopyRetries {
public:
    CopyRetries(CardBoard& board, CardPreparation& preparation) : board(board), preparation(preparation) {}

    // Whether the card lies where it was found. By now another one may be mounted there.
    bool isThere(const CardItemPtr& card) const;

    // Something of it was not copied, or not to all drives that are there now.
    bool canRetry(const CardItemPtr& card) const;
    void retry(const CardItemPtr& card);

    void runEnded(const CardItemPtr& card);
    void driveCame();
    // Cards whose copy will go on once this drive is plugged in again say so.
    void askFor(const DiskInfo& drive, const LText& message);

private:
    bool lacksACopy(const CardRecord& record) const;
    void offer(const CardItemPtr& card, const LText& message);
    bool waitsForADrive(const CardItemPtr& card);
    bool mayRetryByItself(const CardItemPtr& card);

    CardBoard& board;
    CardPreparation& preparation;
    QMap<QUuid, std::shared_ptr<QTimer>> scheduled;  // cards that go on by themselves in a moment
};
