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
    const auto chosen = Preferences::string(u"app.language"_s);
    return fromRawValue<ReportLanguage>(chosen.value_or(QString())).value_or(currentReportLanguage());
}
