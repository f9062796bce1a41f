#pragma once

#include "Support/Record.h"

// The language in which texts are shown and reports are written.
enum class ReportLanguage { de, en };
RAW_VALUES(ReportLanguage, de, en)

// The default language: German when the user's first preferred language is, else English. Worked out once.
ReportLanguage currentReportLanguage();

// The interface language: the user's choice, else the default. Read anew on every call, so that a change of
// the setting applies to the next text.
ReportLanguage uiLanguage();

// The rule behind currentReportLanguage().
ReportLanguage languageFor(const QStringList& preferredLanguages);
