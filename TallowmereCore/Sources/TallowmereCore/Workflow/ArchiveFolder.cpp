/*
 * Names the archive's folder and takes it off a copy's path, so that archive copies and ordinary
 * ones give the same place.
 */
#include "Workflow/ArchiveFolder.h"

#include "Support/Paths.h"

const QString Archive::folder = u"Archiv"_s;

QString Archive::usualPlace(const VerifiedCopy& copy) {
    const QString place = copy.pathInVolume.value_or(QString());
    return Paths::below(place, folder).value_or(place);
}
