#include "History/CardRecord.h"

#include "Volumes/PhysicalIdentity.h"

namespace {

qsizetype driveCount(const CardRecord& card) {
    QStringList identities;
    for (const VerifiedCopy& copy : card.copies) identities << copy.physicalIdentity;
    return PhysicalIdentity::separateDrives(identities);
}

bool blocks(const Issue& issue) {
    return CardRecord::blockingCodes().contains(issue.code);
}

}  // namespace

const QSet<QString>& CardRecord::blockingCodes() {
    static const QSet<QString> codes{QStringLiteral("incomplete-clip"),
                                     QStringLiteral("clip-defective"),
                                     QStringLiteral("second-read-mismatch"),
                                     QStringLiteral("source-changed"),
                                     QStringLiteral("verify-failed"),
                                     QStringLiteral("dest-write"),
                                     QStringLiteral("source-count"),
                                     QStringLiteral("previous-changed"),
                                     QStringLiteral("zero-byte"),
                                     QStringLiteral("second-read-hung")};
    return codes;
}

bool CardRecord::safeToFormat() const {
    return status == CardStatus::verified && driveCount(*this) >= 2 && secondReadDone &&
           std::none_of(issues.begin(), issues.end(),
                        [](const Issue& issue) { return blocks(issue) || issue.isOpen(); });
}

std::optional<LText> CardRecord::notSafeReason() const {
    if (safeToFormat()) return std::nullopt;
    if (status == CardStatus::failed)
        return LText{QStringLiteral("Kopie fehlgeschlagen"), QStringLiteral("copy failed")};
    if (const qsizetype count = driveCount(*this); count < 2) {
        return LText{QStringLiteral("Erst %1 von 2 Kopien geprüft").arg(count),
                     QStringLiteral("only %1 of 2 copies verified").arg(count)};
    }
    if (const auto issue = std::find_if(issues.begin(), issues.end(), blocks); issue != issues.end()) {
        if (issue->code != QLatin1String("incomplete-clip")) return issue->message;
        return LText{QStringLiteral("Unfertiger Clip auf der Karte. In der Kamera wiederherstellen."),
                     QStringLiteral("Unfinished clip on the card. Restore it in the camera.")};
    }
    if (!secondReadDone) {
        return LText{QStringLiteral("Zweites Lesen der Karte fehlt"),
                     QStringLiteral("second read of the card missing")};
    }
    if (std::any_of(issues.begin(), issues.end(), [](const Issue& issue) { return issue.isOpen(); })) {
        return LText{QStringLiteral("Hinweise noch nicht bestätigt"),
                     QStringLiteral("notices not yet acknowledged")};
    }
    return LText{QStringLiteral("noch nicht fertig"), QStringLiteral("not finished yet")};
}

std::optional<LText> CardRecord::noReportReason() const {
    if (!reportFiles.isEmpty()) return std::nullopt;
    if (status == CardStatus::verified) {
        return LText{QStringLiteral("Der Bericht ist noch nicht geschrieben. Die Kopien sind geprüft."),
                     QStringLiteral("The report has not been written yet. The copies are verified.")};
    }
    if (status == CardStatus::copying) {
        return LText{QStringLiteral("Der Bericht kommt, sobald die Karte kopiert und geprüft ist."),
                     QStringLiteral("The report follows as soon as the card is copied and verified.")};
    }
    if (status == CardStatus::partial && copies.isEmpty()) {
        return LText{
            QStringLiteral("Noch kein Bericht: Die Kopie wurde abgebrochen. Er entsteht, sobald die "
                           "Karte fertig kopiert und geprüft ist."),
            QStringLiteral("No report yet: the copy was stopped. It is written once the card is fully "
                           "copied and verified.")};
    }
    return LText{QStringLiteral("Kein Bericht: Die Kopie konnte nicht starten oder nicht fertig werden."),
                 QStringLiteral("No report: the copy could not start or finish.")};
}

bool CardRecord::isUnfinishedCopy() const {
    return files.isEmpty() && copies.isEmpty() && status != CardStatus::verified;
}
