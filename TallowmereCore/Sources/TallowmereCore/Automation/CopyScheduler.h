#pragma once

#include "Automation/CardBoard.h"

// Copies the cards that were started, strictly in that order: as many at once as the user has set and as the
// drives have room for. Main thread.
class CopyScheduler {
public:
    // `ended` is told when a card's result has come.
    CopyScheduler(CardBoard& board, std::function<void(const CardItemPtr&)> ended);

    void add(const CardItemPtr& card);
    void remove(const CardItemPtr& card);  // from those that wait
    void pump();                           // starts whatever can be started now

    // Told on the run's thread, to judge the card's reader.
    std::function<void(const VolumeInfo& card, const JobState&)> onCopied;

private:
    using Bytes = QMap<QString, quint64>;  // by mount path or volume UUID

    void pump(const std::optional<Bytes>& room);
    static bool isMeasured(const PreparedCard& card, const std::optional<Bytes>& room);
    static bool fits(const PreparedCard& card, const Bytes& reserved, const Bytes& room);
    void measureRoom();
    void run(const CardItemPtr& card);
    void take(const CardItemPtr& card, const PipelineEvent& event);
    void finish(const CardItemPtr& card, const PipelineResult& result);
    void eject(const CardItemPtr& card);

    CardBoard& board;
    const std::function<void(const CardItemPtr&)> ended;
    QList<CardItemPtr> waiting;
    bool isMeasuring = false;
};
