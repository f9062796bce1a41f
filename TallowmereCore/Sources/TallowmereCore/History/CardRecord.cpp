/*
 * Draws all verdicts about a card from its record: whether it may be formatted, is backed up,
 * still needs attention or should be hidden, and which text explains that. Nothing is stored, so
 * an answer follows each change of status, copies or issues. Most verdicts rest on the number of
 * separate drives with proved copies. isSafeOn, isBackedUpOn and isOpenOn take that number as a
 * parameter, so that other methods can ask what would hold with more drives or with other copies
 * counted.
 */
#include "History/CardRecord.h"

#include "Cards/MediaTypes.h"
#include "History/History.h"
#include "Support/IssueCode.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

// Goes by the code alone: unlike an open issue, a blocking one still blocks after it was
// acknowledged.
bool blocks(const Issue& issue) {
    return CardRecord::blockingCodes().contains(issue.code);
}

bool saysUnfinished(const Issue& issue) {
    return issue.is("incomplete-clip") || issue.is("zero-byte");
}

// `counts` picks the copies by their state. Their identities are compared rather than the copies
// counted, since two copies may be on one drive.
template <class Counts>
qsizetype drivesWith(const QList<VerifiedCopy>& copies, Counts counts) {
    QStringList identities;
    for (const VerifiedCopy& copy : copies)
        if (counts(copy.state())) identities << copy.physicalIdentity;
    return PhysicalIdentity::separateDrives(identities);
}

}  // namespace

// Takes the path in the volume off the end of the roll's path: "/Volumes/A/Day/Roll" with
// "Day/Roll" gives "/Volumes/A". The slash in front keeps "MyDay/Roll" from matching. None without
// a path in the volume.
std::optional<QString> VerifiedCopy::mountPath() const {
    const QString below = u'/' + pathInVolume.value_or(QString());
    if (below.size() == 1 || !rollPath.endsWith(below)) return std::nullopt;
    return rollPath.chopped(below.size());
}

const QSet<QString>& CardRecord::blockingCodes() {
    // Built once, as blocks() asks for it with every issue.
    static const QSet<QString> codes = IssueCode::forbiddingFormatting();
    return codes;
}

bool CardRecord::safeToFormat() const {
    return isSafeOn(driveCount());
}

// Stricter than isBackedUpOn: the status has to be verified, the card read twice and no issue
// open.
bool CardRecord::isSafeOn(qsizetype drives) const {
    return status == CardStatus::verified && isBackedUpOn(drives) && secondReadDone &&
           std::none_of(issues.begin(), issues.end(), [](const Issue& issue) { return issue.isOpen(); });
}

// Only proved copies count here; wasSafeToFormat is content with all that are not damaged.
qsizetype CardRecord::driveCount() const {
    return drivesWith(copies, [](CopyState copy) { return copy == CopyState::proved; });
}

std::optional<LText> CardRecord::doubtfulDrives() const {
    if (status != CardStatus::verified || driveCount() >= 2) return std::nullopt;
    // Erased, the first one would not have its id any more.
    const auto mayComeBack = [](const VerifiedCopy& first, const VerifiedCopy& later) {
        // An unset `provedAs` would sort before every other, so it is ruled out first. Being
        // strict, the comparisons also keep a copy from being paired with itself.
        return first.provedAs && first.provedAs < later.provedAs && first.verifiedAt < later.verifiedAt &&
               PhysicalIdentity::haveSameTable(first.physicalIdentity, first.physicalIdentity,
                                               first.volumeUUID.value_or(QString()));
    };
    for (const VerifiedCopy& first : copies)
        for (const VerifiedCopy& later : copies)
            if (first.state() == CopyState::proved && later.state() == CopyState::proved &&
                PhysicalIdentity::doubtfulSerial(first.physicalIdentity, later.physicalIdentity) &&
                mayComeBack(first, later))
                return text(
                    "„%1“ und „%2“ melden dieselbe Seriennummer und zählen als eine Platte. Bitte „%1“ noch einmal anschließen.",
                    "“%1” and “%2” report the same serial number and count as one drive. Please connect “%1” once more.",
                    first.volumeName, later.volumeName);
    return std::nullopt;
}

bool CardRecord::isBackedUp() const {
    return isBackedUpOn(driveCount());
}

// Any status but failed will do, so a card can be backed up before it is safe to format.
bool CardRecord::isBackedUpOn(qsizetype drives) const {
    return drives >= 2 && status != CardStatus::failed && !holdsMore() &&
           std::none_of(issues.begin(), issues.end(), blocks);
}

bool CardRecord::wasSafeToFormat() const {
    return isSafeOn(drivesWith(copies, [](CopyState copy) { return copy != CopyState::damaged; }));
}

bool CardRecord::isOpen() const {
    return isOpenOn(driveCount());
}

// A card that is backed up but not safe, say for want of the second read, is open only if it has
// an error. While it is being copied it is not open.
bool CardRecord::isOpenOn(qsizetype drives) const {
    const auto isError = [](const Issue& issue) { return issue.severity == Severity::error; };
    return status != CardStatus::copying && !isSafeOn(drives) &&
           (!isBackedUpOn(drives) || std::ranges::any_of(issues, isError));
}

// With one proved drive the question is put for two: if the card would no longer be open then,
// another drive is all that is missing and the card is not needed. Without a proved copy it is.
bool CardRecord::needsItsCard() const {
    if (wasSafeToFormat()) return false;
    const qsizetype drives = driveCount();
    return status != CardStatus::verified || drives == 0 || isOpenOn(drives + 1);
}

// Issues without a path name no clip and are left out.
QSet<QString> CardRecord::unfinishedClips() const {
    QSet<QString> clips;
    for (const Issue& issue : issues)
        if (issue.path && saysUnfinished(issue)) clips << *issue.path;
    return clips;
}

// Tries the verdict on a copy of the record from which the issues of unfinished clips are removed.
// True if there were some and nothing else keeps the card open.
bool CardRecord::awaitsRestoredClip() const {
    CardRecord restored = *this;
    // That such a clip can't be played is no other problem.
    const auto isOfClip = [clips = unfinishedClips()](const Issue& issue) {
        return saysUnfinished(issue) ||
               (issue.is("clip-defective") && issue.path && clips.contains(*issue.path));
    };
    // The removal has to come first: isOpen() judges what is left.
    return restored.issues.removeIf(isOfClip) > 0 && !restored.isOpen();
}

// Hiding ends by itself when something happens afterwards. Hidden at event 40 with 2 drives, the
// card shows again if its copy began at 40 or later, if a copy was proved at 40 or later, or if
// fewer than 2 drives count.
bool CardRecord::isHidden() const {
    const auto isLater = [&](const VerifiedCopy& copy) { return copy.provedAs >= hidden->event; };
    return hidden && begunAs.value_or(0) < hidden->event && driveCount() >= hidden->drives &&
           std::ranges::none_of(copies, isLater);
}

// Cameras write their small files again, so a started copy may have met a newer one than `files`
// lists. Footage is not expected to change.
bool CardRecord::mayBeNewer(const QString& path) const {
    return startedFiles && startedFiles->contains(path) && !MediaTypes::isFootage(path);
}

// A card that came back with new clips, whose copy was stopped.
bool CardRecord::holdsMore() const {
    // While this is true, isBackedUpOn says no, however many drives hold the earlier files.
    return startedFiles && !includes(files, *startedFiles);
}

// The first reason that applies is given, so the order ranks them: too few drives come before
// issues, blocking issues before those that only need to be acknowledged.
std::optional<LText> CardRecord::notSafeReason() const {
    if (safeToFormat()) return std::nullopt;
    if (status == CardStatus::failed) return LText{u"Kopie fehlgeschlagen"_s, u"copy failed"_s};
    if (const qsizetype count = driveCount(); count < 2) {
        return text("Erst %1 von 2 Kopien geprüft", "only %1 of 2 copies verified", count);
    }
    if (const auto issue = std::find_if(issues.begin(), issues.end(), blocks); issue != issues.end()) {
        if (!issue->is("incomplete-clip")) return issue->message;
        return LText{u"Unfertiger Clip auf der Karte. In der Kamera wiederherstellen."_s,
                     u"Unfinished clip on the card. Restore it in the camera."_s};
    }
    if (!secondReadDone) {
        return LText{u"Zweites Lesen der Karte fehlt"_s, u"second read of the card missing"_s};
    }
    if (std::any_of(issues.begin(), issues.end(), [](const Issue& issue) { return issue.isOpen(); })) {
        return LText{u"Hinweise noch nicht bestätigt"_s, u"notices not yet acknowledged"_s};
    }
    // Left for a status that is not verified yet, or for a card that holds more than was copied.
    return LText{u"noch nicht fertig"_s, u"not finished yet"_s};
}

std::optional<LText> CardRecord::noReportReason() const {
    if (!reportFiles.isEmpty()) return std::nullopt;
    if (status == CardStatus::verified) {
        return LText{u"Der Bericht ist noch nicht geschrieben. Die Kopien sind geprüft."_s,
                     u"The report has not been written yet. The copies are verified."_s};
    }
    if (status == CardStatus::copying) {
        return LText{u"Der Bericht kommt, sobald die Karte kopiert und geprüft ist."_s,
                     u"The report follows as soon as the card is copied and verified."_s};
    }
    // A partial card that does have copies gets the last text.
    if (status == CardStatus::partial && copies.isEmpty()) {
        return LText{
            u"Noch kein Bericht: Die Kopie wurde abgebrochen. Er entsteht, sobald die Karte fertig kopiert und geprüft ist."_s,
            u"No report yet: the copy was stopped. It is written once the card is fully copied and verified."_s};
    }
    return LText{u"Kein Bericht: Die Kopie konnte nicht starten oder nicht fertig werden."_s,
                 u"No report: the copy could not start or finish."_s};
}

// A verified record without files is none: its copy did finish.
bool CardRecord::isUnfinishedCopy() const {
    return files.isEmpty() && copies.isEmpty() && status != CardStatus::verified;
}

QSet<QString> CardRecord::reportVersions() const {
    // Kept in a variable because both iterators below have to come from the same list. The set
    // drops hashes that occur twice.
    const QList<QString> hashes = reportSHA256.values() + reportPages.value_or(QList<QString>());
    return {hashes.begin(), hashes.end()};
}

// The current copies come first. The verdicts above read `copies` alone, so earlier ones never
// count as drives.
QList<VerifiedCopy> CardRecord::allCopies() const {
    QList<VerifiedCopy> all = copies;
    for (const EarlierCopy& earlier : earlierCopies.value_or(QList<EarlierCopy>())) all << earlier.copy;
    return all;
}
