#include "Support/NameOrder.h"

#include "Support/ReportLanguage.h"

// The language is named because the "C" locale, which a service or a test may run in, ignores the value of
// numbers.
NameOrder::NameOrder()
    : collator(QLocale(uiLanguage() == ReportLanguage::de ? QLocale::German : QLocale::English)) {
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
}

int NameOrder::compare(const QString& a, const QString& b) const {
    const int order = collator.compare(a, b);
    return order != 0 ? order : a.compare(b);
}
