/*
 * Puts together the note under a waiting card that has a known backup: a title, then one line for
 * each copy and a conclusion, or a single line as long as there is no result.
 */
#include "Components/KnownBackupNote.h"

#include "Design/Fmt.h"

std::optional<QStringList> KnownBackupNote::lines(const CardState& card) {
    const auto record = card.knownBackup();
    // A queued card gets no note, even with a record.
    if (!record || card.stage != PipelineStage::waiting || card.queued) return std::nullopt;
    QStringList lines{BackupCheck::title(record->roll).current()};
    if (!card.backup)
        return lines << ui(u"Vasterline schaut nach, ob die Kopien noch auf den Platten liegen …"_s,
                           u"Checking whether the copies are still on the drives …"_s);

    for (const BackupCheck::Copy& copy : card.backup->copies) {
        const QString date = Fmt::dateTime(copy.copiedAt);
        lines += BackupCheck::line(copy, date, date).current();
    }
    return lines << card.backup->conclusion().current();
}

KnownBackupNote::Level KnownBackupNote::level(const CardState& card) {
    if (card.alreadySafe()) return Level::ok;
    // Without a result the level is info, not a warning.
    return card.backup && card.backup->dataMissing() ? Level::warn : Level::info;
}
