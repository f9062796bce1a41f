/*
 * Decides between German and English. The first preferred language counts by its beginning, so
 * "de-AT" gives German, while "en" before "de" gives English, as does an empty list. A stored
 * choice comes first, but only if it is exactly "de" or "en".
 */
#include "Support/ReportLanguage.h"

#include "Platform/Host.h"
#include "Platform/Preferences.h"

ReportLanguage languageFor(const QStringList& preferredLanguages) {
    return !preferredLanguages.isEmpty() && preferredLanguages.first().startsWith(QLatin1String("de"))
               ? ReportLanguage::de
               : ReportLanguage::en;
}

ReportLanguage currentReportLanguage() {
    static const ReportLanguage language = languageFor(Host::preferredLanguages());
    return language;
}

ReportLanguage uiLanguage() {
    return fromRawValue<ReportLanguage>(Preferences::appLanguage.value()).value_or(currentReportLanguage());
}
