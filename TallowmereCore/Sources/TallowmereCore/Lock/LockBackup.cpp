/*
 * Keeps the sectors that a lock replaces as two raw files and a JSON record in one folder, and
 * recognises the card they belong to. Reading gives the sectors back only when their sizes and
 * hashes agree with the record. To judge a card, the locked sectors are computed anew from the
 * saved ones, so that a card left between the two states is known too.
 */
#include "Lock/LockBackup.h"

#include "Files/WholeFile.h"
#include "Hashing/Hashing.h"
#include "Platform/Mounts.h"
#include "Projects/FolderTemplate.h"
#include "Support/JSON.h"
#include "Support/ReadFile.h"
#include "Volumes/VolumeFolder.h"

namespace CardLock {

namespace {

const QString headFile = u"anfang_34_sektoren.bin"_s;
const QString tailFile = u"ende_33_sektoren.bin"_s;
const QString recordFile = u"sperre.json"_s;
// The head takes 34 × 512 = 17,408 bytes and the tail 16,896, far below this limit of 1 MiB.
constexpr qint64 largestFile = 1 << 20;

// Old and new sectors may alternate in any order, as after a write that stopped, but a sector that
// is itself half old and half new fails. Sizes must be multiples of 512, or the last slice would
// run over the end.
bool isMixOf(const QByteArray& found, const QByteArray& one, const QByteArray& other) {
    if (found.size() != one.size() || found.size() != other.size()) return false;
    for (qsizetype at = 0; at < found.size(); at += sectorSize) {
        const auto sector = [at](const QByteArray& bytes) {
            return QByteArrayView(bytes).sliced(at, sectorSize);
        };
        if (sector(found) != sector(one) && sector(found) != sector(other)) return false;
    }
    return true;
}

}  // namespace

bool SavedCard::isOurs(const Sectors& found) const {
    if (found.head.size() != sectors.head.size()) return false;
    // Without its ids, only a card that is locked completely can be told from others.
    if (!backup.diskGUID && backup.lockedHeadSHA256 && SHA256::hex(found.head) != *backup.lockedHeadSHA256)
        return false;
    // Ids missing from the record are taken from the card itself and so prove nothing, hence the
    // hash check before.
    const Sectors locked =
        lockedSectors(sectors.head, backup.layout, backup.diskGUID.value_or(diskGUIDOf(found.head)),
                      backup.partitionGUID.value_or(partitionGUIDOf(found.head)));
    return isMixOf(found.head, sectors.head, locked.head) &&
           (!backup.tailWritten || isMixOf(found.tail, sectors.tail, locked.tail));
}

QString backupFolder(const QString& parent, const QString& roll, const QUuid& record) {
    // Eight digits of the record's id keep two rolls of the same name apart, as in
    // "Kartensperre/A001_1A2B3C4D".
    const QString id = record.toString(QUuid::WithoutBraces).toUpper().first(8);
    return u"%1/Kartensperre/%2_%3"_s.arg(parent, FolderTemplate::sanitize(roll), id);
}

void writeBackup(const SavedCard& card, const QString& folder, const std::optional<QString>& volumeUUID) {
    const HeldFolder place = VolumeFolder::make(folder, {Mounts::driveRoot(folder), volumeUUID});
    WholeFile::save(place, headFile, card.sectors.head);
    WholeFile::save(place, tailFile, card.sectors.tail);
    // Written last: in a new folder, a record means that both sector files were saved before it.
    WholeFile::save(place, recordFile, jsonText(toJSON(card.backup, DateForm::iso8601)));
}

SavedCard readBackup(const QString& folder) {
    const auto read = [&](const QString& name) { return readFile(folder + u'/' + name, largestFile); };
    SavedCard card{.backup = fromJSON<Backup>(parseJSON(read(recordFile)), DateForm::iso8601),
                   .sectors = {read(headFile), read(tailFile)}};
    // The tail has to be there even when the lock did not write it.
    if (card.sectors.head.size() != headSectors * sectorSize ||
        card.sectors.tail.size() != tailSectors * sectorSize ||
        SHA256::hex(card.sectors.head) != card.backup.headSHA256 ||
        SHA256::hex(card.sectors.tail) != card.backup.tailSHA256)
        throw LockError(LockError::Kind::io, text("Sicherung der Partitionstabelle ist beschädigt (SHA-256).",
                                                  "Partition table backup is damaged (SHA-256)."));
    return card;
}

}  // namespace CardLock
