#pragma once

#include "Automation/CardBoard.h"

// Copies the cards that were started, strictly in that order: as many at once as the user has set and as the
// drives have room for. Main thread.
class CopyScheduler {
public:
    // `ended` is told when a card's result has come. `prepareAgain` is asked for a card that waited until its
    // drives had no room any more.
    CopyScheduler(CardBoard& board, std::function<void(const CardItemPtr&)> ended,
                  std::function<void(const CardItemPtr&)> prepareAgain);

    void add(const CardItemPtr& card);
    void remove(const CardItemPtr& card);  // from those that wait
    void pump();                           // starts whatever can be started now

    // Told on the run's thread, to judge the card's reader.
    std::function<void(const VolumeInfo& card, const JobState&)> onCopied;

private:
    using Bytes = QMap<QString, quint64>;                // by volume UUID
    using Room = QMap<QString, std::optional<quint64>>;  // by mount path; none where the drive is away

    void pump(const std::optional<Room>& room);
    static bool isMeasured(const PreparedCard& card, const std::optional<Room>& room);
    static bool fits(const MountedDestination& drive, const PreparedCard& card, const Bytes& reserved,
                     const Room& room);
    void measureRoom();
    void run(const CardItemPtr& card);
    void take(const CardItemPtr& card, const PipelineEvent& event);
    void finish(const CardItemPtr& card, const PipelineResult& result);
    void eject(const CardItemPtr& card);

    CardBoard& board;
    const std::function<void(const CardItemPtr&)> ended, prepareAgain;
    QList<CardItemPtr> waiting;
    bool hasRun = false;       // so a drive may have less room than when a card was planned
    QSet<QUuid> plannedAgain;  // since then; they may need less than all their files
    bool isMeasuring = false;
};
