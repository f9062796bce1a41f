#pragma once

#include "Support/Record.h"

// How a phone wants a card to be copied. What is absent stays as it is set at the computer.
struct RemoteStartOptions {
    enum class Mode {
        simultaneous,  // one read of the card feeds all targets
        sequential,
    };

    std::optional<Mode> mode;
    std::optional<bool> lock;   // once the card is safe to format
    std::optional<bool> eject;  // once the card is safe to format
    std::optional<QString> cameraName;

    JSON_FIELDS(RemoteStartOptions, mode, lock, eject, cameraName)
    bool operator==(const RemoteStartOptions&) const = default;
};
RAW_VALUES(RemoteStartOptions::Mode, simultaneous, sequential)
