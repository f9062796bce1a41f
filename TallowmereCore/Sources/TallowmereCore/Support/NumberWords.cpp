/*
 * Has ICU spell the number out by its rules for German or British English, and copies the result
 * into a QString.
 */
#include "Support/NumberWords.h"

#include <unicode/rbnf.h>

QString numberInWords(qint64 number, ReportLanguage language) {
    const icu::Locale locale =
        language == ReportLanguage::de ? icu::Locale::getGermany() : icu::Locale::getUK();
    // ICU reports failure through this value, which must hold a success before the call.
    UErrorCode error = U_ZERO_ERROR;
    const icu::RuleBasedNumberFormat words(icu::URBNF_SPELLOUT, locale, error);
    if (U_FAILURE(error)) return QString::number(number);
    icu::UnicodeString spoken;
    words.format(int64_t(number), spoken);
    // German words come with marks for where they may be hyphenated.
    return QString(reinterpret_cast<const QChar*>(spoken.getBuffer()), spoken.length())
        .remove(QChar::SoftHyphen);
}
