#pragma once

#include "Engine/Conductor.h"
#include "Engine/JobRecorder.h"
#include "Engine/ReadPass.h"
#include "Support/Clock.h"

// The second half of a job: proves that what lies on the drives is what the card holds.
class CheckPhase {
public:
    CheckPhase(Conductor& conductor, JobRecorder& recorder, JobState& job,
               std::function<void()> onStateChange, const Clock& clock);

    // Reads every copy back and the card a second time, all at once, as far as the options say so.
    void verifyAndSecondRead();
    // Lists the card and looks for every copy once more.
    void finalCheck();

private:
    struct ReadBack {
        qsizetype destination;
        ReadPassPtr pass;
    };

    std::vector<ReadBack> startReadBack();
    void awaitReadBack(const std::vector<ReadBack>& readBacks, const ReadPassPtr& card);
    void applyReadBack(const ReadBack& readBack);
    void judge(qsizetype destination, const ReadPass::File& file, const ReadFileResult& read);
    ReadPassPtr startSecondRead();
    void awaitSecondRead(const ReadPassPtr& pass);
    void applySecondRead(const ReadPass& pass);
    bool hasAllChecksums() const;
    void cardHung();
    void warnOfDoubt();
    QString cardName() const;
    bool cardIsUnchanged();
    void cardGone();
    bool copiesAreComplete();

    Conductor& conductor;
    JobRecorder& recorder;
    JobState& job;
    const std::function<void()> onStateChange;
    const Clock& clock;
    const CopyContextPtr context;
    bool cardGaveUp = false;
    QList<QString> perhapsFromMemory;  // the names of those whose second reading may prove nothing
};
