#pragma once

#include "Kit/TestDrive.h"

// A card with the layout that cameras make, which is the one that can be locked.
inline TestDrive::Options camera(bool faulty = false) {
    return {.name = "A001",
            .fileSystem = "exfat",
            .size = 32 << 20,
            .firstSector = 32'768,
            .sectorsBehind = 1000,
            .byDesktop = true,
            .faulty = faulty};
}
