#pragma once

#include "Support/Record.h"

// How the application reached this computer. One from an application store runs in a sandbox: it neither
// updates itself nor touches disks beyond their files.
enum class Distribution { direct, appStore };
RAW_VALUES(Distribution, direct, appStore)

// Of the running program; fixed for the life of the process.
Distribution currentDistribution();

constexpr bool ownUpdater(Distribution distribution) {
    return distribution == Distribution::direct;
}
