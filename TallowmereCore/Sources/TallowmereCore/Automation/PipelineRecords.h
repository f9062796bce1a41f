#pragma once

#include "Automation/PipelineStage.h"
#include "Engine/CopyProgress.h"
#include "Engine/JobState.h"
#include "History/CardRecord.h"

// What a running pipeline reports.
struct PipelineEvent {
    PipelineStage stage = PipelineStage::preflight;
    std::optional<CopyProgress> progress;  // while something is copied or read back
    std::optional<LText> message;          // for the user, such as the reason of a failure
};

// The switches of one run.
struct PipelineOptions {
    std::optional<bool> lockCard;   // after a verified copy; absent: as in the global settings
    std::optional<bool> ejectCard;  // when it is safe; absent: as in the global settings
    qint64 stillsMaxSize = 480;     // longest edge in pixels
    bool analyseClips = true;
    qint64 analysisWorkers = 4;    // clips that are analysed side by side
    double clipTimeLimit = 45;     // seconds for one clip
    bool mountedWritable = false;  // the run notes an issue for it

    bool operator==(const PipelineOptions&) const = default;
};

// What a run returns.
struct PipelineResult {
    CardRecord record;  // as it is stored at the end of the run
    JobState job;
    QList<QString> reportFiles;
    QList<Issue> issues;
};
