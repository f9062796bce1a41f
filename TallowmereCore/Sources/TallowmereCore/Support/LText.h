#pragma once

#include "Support/ReportLanguage.h"

// One text in German and English, German first.
struct LText {
    QString de;
    QString en;

    QString text(ReportLanguage language) const { return language == ReportLanguage::en ? en : de; }
    QString current() const { return text(uiLanguage()); }

    JSON_FIELDS(LText, de, en)
    bool operator==(const LText&) const = default;
};
