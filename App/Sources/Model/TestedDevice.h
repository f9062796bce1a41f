#pragma once

#include "Workflow/DeviceVerdict.h"

// A card or a drive, with what its last test has found.
struct TestedDevice {
    DeviceTest::Target target;
    std::optional<DeviceTest::Outcome> outcome = {};
    bool isWaiting = false;  // for its turn in the test that runs

    std::optional<DeviceTest::Judgement> judgement() const {
        if (!outcome) return std::nullopt;
        return DeviceTest::judge(*outcome, target.kind, target.volume.isBuiltInCardSlot());
    }
    bool hasProblem() const {
        const auto found = judgement();
        return found && found->verdict >= DeviceTest::Verdict::warning;
    }
};
