#pragma once

#include <optional>

#include "Support/MachineName.h"
#include "Support/Program.h"

// Who writes a hash list, as every list says.
struct MHLCreator {
    QString tool = Program::name();
    QString toolVersion = Program::version();
    std::optional<QString> author;
    std::optional<QString> location;
    std::optional<QString> comment;
    QString hostname = MachineName::localHostName();
};
