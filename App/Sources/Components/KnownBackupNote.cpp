#include "Components/KnownBackupNote.h"

#include "Design/Fmt.h"

std::optional<QStringList> KnownBackupNote::lines(const CardState& card) {
    const auto record = card.knownBackup();
    if (!record || card.stage != PipelineStage::waiting || card.queued) return std::nullopt;
    QStringList lines{BackupCheck::title(record->roll).current()};
    if (!card.backup)
        return lines << ui(u"Vasterline schaut nach, ob die Kopien noch auf den Platten liegen …"_s,
                           u"Checking whether the copies are still on the drives …"_s);

    for (const BackupCheck::Copy& copy : card.backup->copies) {
        const QString date = Fmt::dateTime(copy.copiedAt);
        lines += BackupCheck::line(copy, date, date).current();
    }
    if (card.backup->safe())
        lines += ui(u"Auf der Karte ist nichts Neues, es gibt nichts zu kopieren."_s,
                    u"Nothing new on the card, nothing to copy."_s);
    else if (card.backup->dataMissing())
        lines += ui(u"Karte nicht formatieren: Es sind nicht mehr zwei vollständige Kopien da."_s,
                    u"Do not format the card: there are no longer two complete copies."_s);
    else
        lines += ui(u"Vor dem Formatieren beide Platten anschließen, dann prüft Vasterline die Kopien."_s,
                    u"Connect both drives before formatting, then Vasterline checks the copies."_s);
    return lines;
}

KnownBackupNote::Level KnownBackupNote::level(const CardState& card) {
    if (card.alreadySafe()) return Level::ok;
    return card.backup && card.backup->dataMissing() ? Level::warn : Level::info;
}
