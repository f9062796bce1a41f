#pragma once

#include "Support/ReportLanguage.h"

// A whole number as it is spoken: "zwölf", "twelve". Plain digits where the language data is missing.
QString numberInWords(qint64 number, ReportLanguage language);
