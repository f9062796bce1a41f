#pragma once

#include <optional>

#include "Support/MachineName.h"

// Who writes a hash list, as every list says.
struct MHLCreator {
    QString tool = QStringLiteral("Vasterline");
    QString toolVersion = QStringLiteral("1.0");
    std::optional<QString> author;
    std::optional<QString> location;
    std::optional<QString> comment;
    QString hostname = MachineName::localHostName();
};
