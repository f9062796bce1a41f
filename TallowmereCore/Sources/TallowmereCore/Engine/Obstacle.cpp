/*
 * Finds out whether a file or folder could not be made because of its path, and words that for the
 * user. It goes down the path to the first part that is no folder or is missing; for a missing
 * part it tests with temporary files whether the drive refuses this name but takes another beside
 * it. What cannot be shown this way comes back as the original error.
 */
#include "Engine/Obstacle.h"

#include <errno.h>

#include "Files/PartialFiles.h"
#include "Support/Paths.h"

namespace {

// The trial file is removed at once; if that fails with a TMError, the answer is no as well.
bool canMake(const HeldFolder& drive, const QString& path) {
    try {
        drive.removeFile(PartialFiles::create(drive, path).path);
        return true;
    } catch (const TMError&) {
        return false;
    }
}

}  // namespace

TMError Obstacle::explained(const TMError& error, const HeldFolder& drive, const QString& path) {
    const int number = error.errorNumber();
    const bool isAboutPlace = number == ENOENT || number == EEXIST || number == ENOTDIR || number == ELOOP ||
                              number == EINVAL || number == EILSEQ || number == ENAMETOOLONG;
    if (!isAboutPlace) return error;
    QString other = u"name"_s;  // in the last folder that is there
    // For “A/B/c” this looks at “A”, “A/B” and “A/B/c”: after the last slash the index is -1, for
    // which left gives the whole path. Each branch returns at that point, so the loop ends.
    for (qsizetype end = path.indexOf(u'/');; end = path.indexOf(u'/', end + 1)) {
        const QString next = path.left(end);  // all of it in the end
        const auto status = drive.stat(next);
        if (status && !S_ISDIR(status->st_mode) && next != path)
            return TMError::message(text("„%1“ ist im Weg: Dort wird ein Ordner gebraucht.",
                                         "“%1” is in the way: a folder is needed there.", next));
        if (status && next != path) {
            other = next + u"/name"_s;
            continue;
        }
        if (status) return error;
        // The drive takes another name in the same place.
        const bool isName = number == ENAMETOOLONG || !canMake(drive, next);
        // If the plain name fails in the same folder too, the name is not to blame.
        if (!isName || !canMake(drive, other)) return error;
        return TMError::message(text("Das Dateisystem der Platte kann den Namen „%1“ nicht speichern.",
                                     "The drive's file system cannot store the name “%1”.",
                                     Paths::name(next)));
    }
}
