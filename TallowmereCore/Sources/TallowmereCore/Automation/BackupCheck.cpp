/*
 * Judges whether the copies named in a card's record are still on their drives, and puts the
 * result into words. The checks go through BackupLook, which calls state() for each copy and then
 * corrects the answers by what the disks tell. state() looks at files only on a connected volume,
 * with limited patience, and otherwise falls back on what the record already knows. The verdicts
 * and texts work on the finished states alone and ask no disk, so they are as old as the check
 * they belong to.
 */
#include "Automation/BackupCheck.h"

#include "Automation/BackupLook.h"
#include "Files/RawIO.h"
#include "History/History.h"
#include "Support/TimedProbe.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

using State = BackupCheck::State;

bool isPresent(const BackupCheck::Copy& copy) {
    return copy.state.kind == State::Kind::present;
}

// Counts the files that are absent or have another size; contents are not read. Another size is
// excused where the record says that the file may be newer, absence never is. Of 200 files with 3
// absent and 1 of an unexcused size, 4 of 200 are missing. A record without files would come out
// as present here, so the caller has to sort it out first.
State look(const QString& folder, const CardRecord& record) {
    const QMap<QString, quint64>& files = record.files;
    qint64 missing = 0;
    for (auto file = files.begin(); file != files.end(); ++file) {
        const auto status = RawIO::stat(folder + u'/' + file.key());
        if (!status || (quint64(status->st_size) != *file && !record.mayBeNewer(file.key()))) ++missing;
    }
    if (missing == 0) return {.kind = State::Kind::present};
    return {.kind = State::Kind::missing, .missing = missing, .of = files.size()};
}

// A cloned drive is known by the same ids. The number may also be that of another enclosure.
bool mayBeTwin(const VolumeInfo& volume, const VerifiedCopy& copy) {
    // The table has to be known as the same and the serial known as different. If either can't be
    // told, the drive is not called a twin. The UUID is read without a test, so the copy must have
    // one.
    return PhysicalIdentity::haveSameTable(volume.physicalIdentity, copy.physicalIdentity, *copy.volumeUUID)
               .value_or(false) &&
           !PhysicalIdentity::haveSameSerial(volume.physicalIdentity, copy.physicalIdentity).value_or(true);
}

LText missingText(const State& state) {
    // Also true for 0 of 0, the state of a record that lists no files, so no text speaks of "0 of
    // 0 files".
    if (state.missing == state.of)
        return text("Dateien fehlen auf der Platte", "files are missing on the drive");
    return text("%1 von %2 Dateien fehlen auf der Platte", "%1 of %2 files are missing on the drive",
                state.missing, state.of);
}

LText stateText(const State& state) {
    switch (state.kind) {
        case State::Kind::present:
            return text("Dateien vorhanden", "files present");
        case State::Kind::notConnected:
            return text("nicht angeschlossen, kann gerade nicht geprüft werden",
                        "not connected, cannot be checked right now");
        case State::Kind::damaged:
            return text("beschädigte Dateien gefunden", "damaged files were found");
        case State::Kind::replaced:
            return text("neu formatiert oder eine andere Platte mit diesem Namen",
                        "erased since, or another drive with this name");
        case State::Kind::missing:
            break;
    }
    return state.mayBeTwin ? text("%1, oder dies ist eine andere Platte mit derselben Kennung",
                                  "%1, or this is another drive with the same identifier", missingText(state))
                           : missingText(state);
}

}  // namespace

BackupCheck BackupCheck::check(const CardRecord& record, const QList<VolumeInfo>& volumes) {
    return BackupLook::at({record}, volumes).first();
}

BackupCheck BackupCheck::checkAndNote(const CardRecord& record, const QList<VolumeInfo>& volumes,
                                      History& history) {
    return BackupLook::atAndNote({record}, volumes, history).first();
}

BackupCheck::State BackupCheck::state(const VerifiedCopy& copy, const CardRecord& record,
                                      const QList<VolumeInfo>& volumes) {
    // An empty list of volumes is allowed: the answer then comes from the record alone, which
    // BackupLook uses for a drive that went during the look.
    for (const VolumeInfo& volume : volumes) {
        if (!copy.volumeUUID || volume.uuid != copy.volumeUUID) continue;
        // Damage found by a check outweighs a look, which compares only sizes and could call the
        // damaged file present.
        if (copy.state() == CopyState::damaged) return {.kind = State::Kind::damaged};
        // Without a list of files there is nothing to compare, and look() would find nothing
        // missing.
        if (record.files.isEmpty()) return {.kind = State::Kind::missing};
        // The path within the volume is joined to the present mount path, so a copy is found even
        // if its drive is mounted elsewhere than before.
        const QString folder =
            copy.pathInVolume ? volume.mountPath + u'/' + *copy.pathInVolume : copy.rollPath;
        // Hundreds of records may lie on a drive that hangs: it is asked once.
        static TimedProbe<State> drives(std::chrono::minutes(5));
        // The lambda copies what it needs, since the probe may outlast the patience of this call.
        const auto answer =
            drives.ask(volume.mountPath, devicePatience, [=] { return std::optional(look(folder, record)); });
        // One that was gone and is back has to pass a check first.
        const bool isBack = answer && answer->kind == State::Kind::present && copy.damagedAt;
        if (isBack) return {.kind = State::Kind::damaged};
        // No answer in time becomes the default state, notConnected: a slow drive must not be
        // reported as having lost files.
        State state = answer.value_or(State());
        state.mayBeTwin = state.kind == State::Kind::missing && mayBeTwin(volume, copy);
        return state;
    }
    // What was found stays so while its drive is away.
    switch (copy.state()) {
        case CopyState::proved:
            break;
        case CopyState::damaged:
            return {.kind = State::Kind::damaged};
        case CopyState::gone:
            return {.kind = State::Kind::missing, .missing = record.files.size(), .of = record.files.size()};
    }
    // A proved copy on an absent drive is notConnected: neither present nor lost.
    return {};
}

// Needs two different volumes and also two separate drives: two present copies on two partitions
// of one disk are two volumes but one drive, so they don't suffice. Without a UUID the drive's
// name stands for the volume, and two such copies with the same name count once.
bool BackupCheck::safe() const {
    QSet<QString> volumes;
    QStringList identities;
    for (const Copy& copy : copies) {
        if (!isPresent(copy)) continue;
        volumes << copy.volumeUUID.value_or(copy.driveName);
        identities << copy.physicalIdentity;
    }
    return recordSafe && volumes.size() >= 2 && PhysicalIdentity::separateDrives(identities) >= 2;
}

bool BackupCheck::dataMissing() const {
    QStringList left;  // a copy counts while its drive is away
    for (const Copy& copy : copies)
        if (isPresent(copy) || copy.state.kind == State::Kind::notConnected) left << copy.physicalIdentity;
    // The first condition demands a real loss, so copies that are merely away, or were too few
    // from the start, raise no alarm. With two copies and one missing, one is left and the answer
    // is true. With three on separate drives and one missing, two are left and it is false.
    return left.size() < copies.size() && PhysicalIdentity::separateDrives(left) < 2;
}

QSet<QString> BackupCheck::completeVolumes() const {
    QSet<QString> complete;
    for (const Copy& copy : copies)
        if (copy.volumeUUID && isPresent(copy)) complete << *copy.volumeUUID;
    return complete;
}

LText BackupCheck::conclusion() const {
    // The order matters: if two good copies remain of three, the card is safe though one is lost.
    // The last text is for what can't be decided yet, such as two copies whose drives are both
    // away.
    if (safe())
        return text("Auf der Karte ist nichts Neues, es gibt nichts zu kopieren.",
                    "Nothing new on the card, nothing to copy.");
    if (dataMissing())
        return text("Karte nicht formatieren: Es sind nicht mehr zwei vollständige Kopien da.",
                    "Do not format the card: there are no longer two complete copies.");
    return text("Vor dem Formatieren beide Platten anschließen, dann prüft Vasterline die Kopien.",
                "Connect both drives before formatting, then Vasterline checks the copies.");
}

LText BackupCheck::title(const QString& roll) {
    return text("Schon doppelt gesichert und geprüft als %1.", "Already backed up twice and verified as %1.",
                roll);
}

LText BackupCheck::line(const Copy& copy, const QString& dateDE, const QString& dateEN) {
    return text("%1 · kopiert %2 · %3", "%1 · copied %2 · %3", copy.driveName, LText{dateDE, dateEN},
                stateText(copy.state));
}
