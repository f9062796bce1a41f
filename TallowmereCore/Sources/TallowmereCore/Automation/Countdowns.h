#pragma once

#include <QTimer>

#include "Automation/CardBoard.h"

// Cards that start by themselves in some seconds.
class Countdowns {
public:
    // `atEnd` starts the card.
    Countdowns(CardBoard& board, std::function<void(const CardItemPtr&)> atEnd);

    void start(const CardItemPtr& card);  // anew, when it counts down already
    void stop(const CardItemPtr& card);   // without a word; the card may start otherwise

    qint64 seconds;

private:
    void tick(const QUuid& card);

    CardBoard& board;
    const std::function<void(const CardItemPtr&)> atEnd;
    QMap<QUuid, std::shared_ptr<QTimer>> timers;
};
