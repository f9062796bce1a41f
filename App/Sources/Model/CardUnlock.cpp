/*
 * Unlocks a card from the backup of its partition table and tells the caller in a text how it
 * went. The card is looked for among the mounted volumes and unlocked in the background. Only
 * after success does the history get the time, and the main thread then signals the change, has
 * the backups rechecked and renews the report. Without a backup path the answer comes at once.
 */
#include "Design/Fmt.h"
#include "History/CardComparison.h"
#include "Lock/CardLock.h"
#include "Model/CardRecords.h"
#include "Planning/CardListing.h"
#include "Scan/FileScanner.h"
#include "Support/InBackground.h"
#include "Support/TimedCall.h"

namespace {

// Cards of one batch can have the same UUID: their clips tell them apart. A locked card still has its own,
// unless somebody has emptied it on a computer.
std::optional<VolumeInfo> cardOf(const CardRecord& record, const QList<VolumeInfo>& volumes) {
    std::optional<VolumeInfo> empty;
    for (const VolumeInfo& volume : volumes) {
        if (!volume.uuid || volume.uuid != record.cardVolumeUUID || volume.isRootFileSystem) continue;
        const auto scan = callWhileAlive(devicePatience, [path = volume.mountPath](Heartbeat& heart) {
            return FileScanner().scan(path, [&heart] { heart.beat(); });
        });
        if (!scan) continue;  // it does not answer, and could not be unlocked either
        // Any answer but another settles it at once. An empty card is only remembered, because a
        // later volume with the same UUID may hold the clips of the record. Of several empty ones
        // the last is taken.
        if (CardComparison::of(record, *scan).answer != CardComparison::Answer::another) return volume;
        if (CardListing(*scan).clips.isEmpty()) empty = volume;
    }
    return empty;
}

}  // namespace

void CardRecords::unlockCard(const CardRecord& record, std::function<void(const QString&)> done) {
    if (!record.lockBackupPath)
        return done(
            ui(u"Keine Sicherung der Partitionstabelle gefunden."_s, u"No partition table backup found."_s));
    // Returns what went wrong; an empty optional means that the card is unlocked.
    const auto unlock = [context = controller.context(), record]() -> std::optional<LText> {
        const auto card = cardOf(record, context->volumes->mountedVolumes());
        if (!card) return text(u"Bitte die Karte %1 einstecken."_s, u"Please insert card %1."_s, record.roll);
        try {
            CardLock::unlock(*record.lockBackupPath, *card, std::nullopt, context->volumes);
        } catch (const CardLock::LockError& error) {
            return error.message();
        } catch (const std::exception& error) {
            const QString reason = errorDescription(error);
            // Such an error has one text, which serves for both languages.
            return LText{reason, reason};
        }
        context->history->modifyReported(
            record.id, [&](CardRecord& stored) { stored.unlockedAt = context->clock->now(); });
        return std::nullopt;
    };
    inBackground(
        this, unlock, [this, id = record.id, done = std::move(done)](const std::optional<LText>& failure) {
            // A failure ends here: the history was not touched, so there is nothing to signal or
            // renew.
            if (failure) return done(failure->current());
            emit changed();
            controller.recheckBackups(0);  // the card is on the first page again
            renewReport(id);
            done(ui(
                u"Entsperrt. Die Karte ist wieder im Originalzustand und kann in der Kamera formatiert werden."_s,
                u"Unlocked. The card is back in its original state and can be formatted in the camera."_s));
        });
}
