/*
 * Judges the outcome of a day's check, in words for a single copy through finding(), and as a yes
 * or no for the whole day through passed() and the stricter complete().
 */
#include "Reports/DayCloseResult.h"

LText DayCloseResult::CopyCheck::finding() const {
    if (isFolderGone) return text("Ordner fehlt auf der Platte", "folder missing on the drive");
    if (problem) return *problem;
    if (!result) return {};
    // A file can be in both lists.
    const auto different = QSet(result->mismatched.begin(), result->mismatched.end())
                               .unite(QSet(result->sizeMismatch.begin(), result->sizeMismatch.end()));
    if (!different.isEmpty() || !result->missing.isEmpty())
        return text("%1 abweichend, %2 fehlend", "%1 mismatched, %2 missing", different.size(),
                    result->missing.size());
    if (!result->chainProblems.isEmpty())
        return text("Prüflisten beschädigt: %1", "Checksum lists damaged: %1",
                    result->chainProblems.join(u", "_s));
    // Also reached by a result without any damage, so ask only about a check that has failed.
    return text("keine Datei geprüft", "no file was checked");
}

QList<DayCloseResult::CopyCheck> DayCloseResult::connectedChecks() const {
    QList<CopyCheck> found;
    for (const CopyCheck& check : checks)
        if (check.root) found << check;
    return found;
}

// A drive that is away does not fail the day while another copy of its cards was found: with one
// of two drives connected and fine, passed() is true and complete() false.
bool DayCloseResult::passed() const {
    const auto isFine = [](const CopyCheck& check) {
        return check.root ? check.passed() : !check.isFolderGone;
    };
    return !isStopped && !connectedChecks().isEmpty() && std::all_of(checks.begin(), checks.end(), isFine) &&
           crossMismatches.isEmpty() && uncheckedCards.isEmpty();
}

bool DayCloseResult::complete() const {
    return passed() && notConnected.isEmpty();
}
