#pragma once

#include <QString>

#include "Support/Date.h"
#include "Support/ReportLanguage.h"

namespace DateText {

// A moment on this computer's clock: "yyyy-MM-dd HH:mm".
QString local(Date date, const QString& pattern);

// How long ago a moment was: "vor 3 Minuten", "yesterday".
QString ago(Date date, Date now, ReportLanguage language);

}  // namespace DateText
