#pragma once

#include "Support/LText.h"

// The text in the language of the phone's user: the one that is set in the preferences, where anything but
// "de" means English, else the user's first preferred language. Read anew for every text.
ReportLanguage remoteLanguage();

inline QString RL(const QString& de, const QString& en) {
    return remoteLanguage() == ReportLanguage::de ? de : en;
}

inline QString RL(const LText& text) {
    return text.text(remoteLanguage());
}
