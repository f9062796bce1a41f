/*
 * A stored preference settles the language by itself; the system's list counts only when none is
 * stored.
 */
#include "TallowmereRemote/RL.h"

#include "Platform/Host.h"
#include "Platform/Preferences.h"

ReportLanguage remoteLanguage() {
    if (const auto chosen = Preferences::appLanguage.stored())
        return *chosen == "de"_L1 ? ReportLanguage::de : ReportLanguage::en;
    return languageFor(Host::preferredLanguages());
}
