#pragma once

#include "Support/Record.h"

enum class CopyMode {
    simultaneous,  // one read of the card feeds every destination at once
    sequential,    // one transfer with its own read of the card per destination, in turn
};
RAW_VALUES(CopyMode, simultaneous, sequential)
