#pragma once

#include <QString>

#include "Support/Date.h"

namespace DateText {

// A moment on this computer's clock: "yyyy-MM-dd HH:mm".
QString local(Date date, const QString& pattern);

}  // namespace DateText
