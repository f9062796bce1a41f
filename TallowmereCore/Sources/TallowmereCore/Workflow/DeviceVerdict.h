#pragma once

#include "Support/LText.h"
#include "Workflow/DeviceTest.h"

namespace DeviceTest {

enum class Verdict { ok, notMeasured, warning, failed };

struct Judgement {
    Verdict verdict = Verdict::notMeasured;
    QList<LText> messages;  // what to suspect, and what to do next
};

// `builtInSlot`: the card is in the computer's own slot, which has no cable.
Judgement judge(const Outcome& outcome, Kind kind, bool builtInSlot);

}  // namespace DeviceTest
