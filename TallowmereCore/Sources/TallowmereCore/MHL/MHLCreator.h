#pragma once

#include <optional>

#include "Support/MachineName.h"

// Who writes a hash list, as every list says.
struct MHLCreator {
    QString tool = u"Vasterline"_s;
    QString toolVersion = u"1.0"_s;
    std::optional<QString> author;
    std::optional<QString> location;
    std::optional<QString> comment;
    QString hostname = MachineName::localHostName();
};
