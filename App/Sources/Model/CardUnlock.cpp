#include "Design/Fmt.h"
#include "Lock/CardLock.h"
#include "Model/CardRecords.h"
#include "Support/InBackground.h"

void CardRecords::unlockCard(const CardRecord& record, std::function<void(const QString&)> done) {
    if (!record.lockBackupPath)
        return done(
            ui(u"Keine Sicherung der Partitionstabelle gefunden."_s, u"No partition table backup found."_s));
    const auto unlock = [context = controller.context(), record]() -> std::optional<LText> {
        const QList<VolumeInfo> volumes = context->volumes->mountedVolumes();
        const auto card = std::ranges::find_if(volumes, [&](const VolumeInfo& volume) {
            return volume.uuid && volume.uuid == record.cardVolumeUUID && !volume.isRootFileSystem;
        });
        if (card == volumes.end())
            return text(u"Bitte die Karte %1 einstecken."_s, u"Please insert card %1."_s, record.roll);
        try {
            CardLock::unlock(*record.lockBackupPath, *card, std::nullopt, context->volumes);
        } catch (const CardLock::LockError& error) {
            return error.message();
        } catch (const std::exception& error) {
            const QString reason = errorDescription(error);
            return LText{reason, reason};
        }
        context->history->modifyReported(
            record.id, [&](CardRecord& stored) { stored.unlockedAt = context->clock->now(); });
        return std::nullopt;
    };
    inBackground(
        this, unlock, [this, id = record.id, done = std::move(done)](const std::optional<LText>& failure) {
            if (failure) return done(failure->current());
            emit changed();
            controller.recheckBackups(0);  // the card is on the first page again
            renewReport(id);
            done(ui(
                u"Entsperrt. Die Karte ist wieder im Originalzustand und kann in der Kamera formatiert werden."_s,
                u"Unlocked. The card is back in its original state and can be formatted in the camera."_s));
        });
}
