/*
 * Decides whether a card may be locked by comparing its record with the drives that hold the
 * copies and with what the card holds now. The drives are looked at first, one after the other,
 * then each rule that fails adds its reason. Nothing stops at the first failure, so the user sees
 * the reasons together.
 */
#include "Files/RawIO.h"
#include "Lock/CardLock.h"
#include "Platform/Mounts.h"
#include "Scan/Fingerprint.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeFolder.h"

namespace CardLock {

namespace {

// Both start as false, so a default value stands for a drive that fails the conditions.
struct CopyOnDrive {
    bool isComplete = false;
    bool hasPapers = false;  // its hash list and a report
};

bool exists(const QString& path) {
    return RawIO::stat(path).has_value();
}

// A drive that has gone or does not answer holds nothing.
CopyOnDrive look(const VerifiedCopy& copy, const CardRecord& record) {
    // Copy and record are captured by value, so the work does not depend on the caller's objects.
    const auto found = callWhileAlive(devicePatience, [copy, record](Heartbeat& heart) {
        const QString root = Mounts::driveRoot(copy.rollPath).value_or(u"/"_s);
        try {
            VolumeFolder::require(copy.rollPath, {root, copy.volumeUUID});
        } catch (const TMError&) {
            return CopyOnDrive();
        }
        // Compares sizes, not contents. The beat before each file shows progress within a long
        // list.
        const auto holds = [&](const QString& path, quint64 size) {
            heart.beat();
            const auto status = RawIO::stat(copy.rollPath + u'/' + path);
            return status && quint64(status->st_size) == size;
        };
        // The record's reports may lie on several drives; one counts here only if it is on the
        // drive of this copy.
        const auto isReport = [&](const QString& file) { return Paths::liesIn(file, root) && exists(file); };
        CopyOnDrive found{.isComplete = true};
        // Ends at the first file that is missing or has another size.
        for (auto file = record.files.begin(); found.isComplete && file != record.files.end(); ++file)
            found.isComplete = holds(file.key(), *file);
        found.hasPapers =
            copy.mhlFile && exists(*copy.mhlFile) && std::ranges::any_of(record.reportFiles, isReport);
        return found;
    });
    return found.value_or(CopyOnDrive());
}

bool hasIssue(const CardRecord& record, bool (*isOne)(const Issue&)) {
    return std::ranges::any_of(record.issues, isOne);
}

}  // namespace

QList<LText> conditions(const CardRecord& record, const std::optional<VolumeInfo>& cardVolume,
                        const std::optional<ScanResult>& cardScan) {
    QList<LText> reasons;
    // Unlike a check that throws, this one notes the reason and goes on.
    const auto require = [&](bool holds, const LText& reason) {
        if (!holds) reasons << reason;
    };
    QList<CopyOnDrive> copies;
    // Keeps the order of record.copies, which the loop over the papers below relies on to name the
    // drive.
    for (const VerifiedCopy& copy : record.copies) copies << look(copy, record);

    require(record.status == CardStatus::verified && record.driveCount() >= 2,
            text("keine zwei geprüften Kopien auf getrennten Platten",
                 "no two verified copies on separate drives"));
    require(record.secondReadDone &&
                !hasIssue(record, [](const Issue& issue) { return issue.is("second-read-mismatch"); }),
            text("Karte nicht ein zweites Mal fehlerfrei gelesen",
                 "card not read a second time without differences"));
    require(cardScan.has_value(), text("Karte nicht lesbar", "card not readable"));
    // Without a scan this passes, so an unreadable card gives one reason and not two.
    require(!cardScan || cardScan->sizes() == record.files,
            text("Dateien auf der Karte weichen von der Kopie ab", "files on the card differ from the copy"));
    // all_of is true for an empty list, so having no copies has to be ruled out separately.
    require(!copies.isEmpty() && std::ranges::all_of(copies, &CopyOnDrive::isComplete),
            text("Dateien auf einer Zielplatte fehlen oder haben eine andere Größe",
                 "files on a destination are missing or differ in size"));
    // An error blocks even when it is no longer open, and so does an issue with one of the
    // blocking codes.
    require(!hasIssue(record,
                      [](const Issue& issue) {
                          return issue.severity == Severity::error || issue.isOpen() ||
                                 CardRecord::blockingCodes().contains(issue.code);
                      }),
            text("Fehler oder unbestätigte Hinweise", "errors or unacknowledged warnings"));
    for (qsizetype index = 0; index < copies.size(); ++index)
        require(copies[index].hasPapers,
                text("Prüfliste oder Bericht fehlt auf „%1“", "Checksum list or report missing on “%1”",
                     record.copies[index].volumeName));
    const auto uuid = cardVolume ? cardVolume->uuid : std::nullopt;
    // A record without a UUID accepts any card here and leaves the decision to the fingerprint. If
    // the record has one, a card that is not mounted or has no UUID counts as a different card.
    const bool isSameCard = !record.cardVolumeUUID || uuid == record.cardVolumeUUID;
    require(isSameCard, text("andere Karte (UUID)", "different card (UUID)"));
    // The UUID goes into the fingerprint, so the comparison is left out when the UUID is already
    // wrong.
    require(!isSameCard || !cardScan || Fingerprint::compute(*cardScan, uuid) == record.fingerprint,
            text("Karte hat sich seit der Kopie verändert (Fingerabdruck)",
                 "card changed since the copy (fingerprint)"));
    require(!record.isLocked(), text("Karte ist schon gesperrt", "card is already locked"));
    return reasons;
}

}  // namespace CardLock
