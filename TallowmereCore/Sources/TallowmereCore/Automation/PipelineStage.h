#pragma once

#include "Support/Record.h"

// Where a card stands on its way, in the order of the way.
enum class PipelineStage {
    detected,   // found, not yet prepared
    waiting,    // prepared; waits for its countdown, its turn or the user
    preflight,  // the run has begun
    copying,
    verifying,   // the copies are read back
    secondRead,  // the card is read a second time
    mhl,         // hash lists are written
    analysing,   // clips are tested
    reports,     // reports, card lock, edit lists
    done,        // ended with at least one verified copy
    failed,
    cancelled,
};
RAW_VALUES(PipelineStage, detected, waiting, preflight, copying, verifying, secondRead, mhl, analysing,
           reports, done, failed, cancelled)
