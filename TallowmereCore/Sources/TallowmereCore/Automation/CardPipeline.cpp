/*
 * Turns a card into a prepared one: scanned, planned, matched with drives and given the issues
 * that speak against copying it. The order in prepare() matters: the plan needs the scan and the
 * mount paths of the drives, the estimate of room needs the plan's folder and earlier record, and
 * the preflight needs that estimate. The scan and the look into the drives' folders run under a
 * time limit that signs of life extend, so a device that hangs does not block the preparation for
 * good. run() hands the result to CardRun.
 */
#include "Automation/CardPipeline.h"

#include <errno.h>

#include <cmath>

#include "Automation/CardRun.h"
#include "Automation/CopiesOnDisk.h"
#include "Automation/CopyTraces.h"
#include "Cards/ColorProfile.h"
#include "Cards/MediaTypes.h"
#include "Files/PartialFiles.h"
#include "Files/RawIO.h"
#include "Metadata/BWF.h"
#include "Metadata/MediaInspector.h"
#include "Planning/CardPlanner.h"
#include "Planning/DestinationPicker.h"
#include "Planning/JobFolders.h"
#include "Scan/FileScanner.h"
#include "Support/IssueCode.h"
#include "Volumes/PhysicalIdentity.h"
#include "Volumes/SystemPowerSource.h"

namespace {

using Patience = std::chrono::duration<double>;

// The scanner beats the heart as it goes, so a large card may take longer than the patience, while
// one that falls silent ends in a timeout error.
ScanResult scanCard(const QString& root, Patience patience, const CancelToken* cancel) {
    const auto scan = callWhileAlive(
        patience, [root](Heartbeat& heart) { return FileScanner().scan(root, [&] { heart.beat(); }); },
        cancel);
    if (!scan) throw TMError::io(u"read "_s + root, ETIMEDOUT);
    // The scan names the root itself ".". If that can't be read, there is nothing to plan. Other
    // unreadable entries stay in the result.
    if (scan->unreadable.contains(u"."_s)) throw TMError::io(u"open "_s + root, EIO);
    return *scan;
}

// A file of the same path with another size is not the listed one.
bool lists(const QMap<QString, quint64>& sizes, const ScannedFile& file) {
    const auto size = sizes.constFind(file.relativePath);
    return size != sizes.constEnd() && *size == file.size;
}

// Whether an earlier offload says that a file may be on the drives already. One that never finished has no
// list, and everything that lies there is its own.
bool vouches(const CardRecord& earlier, const ScannedFile& file) {
    if (earlier.isUnfinishedCopy()) return true;
    return lists(earlier.files, file) || (earlier.startedFiles && lists(*earlier.startedFiles, file));
}

// What a copy still needs of a drive, and what it gets back there: the copy begins with removing what an
// earlier one has left half-written. Only sizes are compared: the copy finds out what is really there.
struct Need {
    // `missing` is in bytes still to be written, `leftOver` in bytes that the removal sets free.
    quint64 missing = 0, leftOver = 0;
};

// Needs plan.previous, which is dereferenced here: prepare() calls it only for cards with an
// earlier record.
Need needOf(const VolumeInfo& drive, const CardPlan& plan, const ScanResult& scan, Patience patience) {
    // The answer when the folder can't be told or the drive falls silent: the whole card has to
    // fit, and nothing is gained by removing leftovers.
    const Need everything{scan.totalBytes(), 0};
    QString roll;
    try {
        roll = JobFolders::rollFolder(plan, drive.mountPath);
    } catch (const TMError&) {
        return everything;
    }
    return callWhileAlive(patience,
                          [roll, files = scan.files, earlier = *plan.previous](Heartbeat& heart) {
                              Need need;
                              for (const ScannedFile& file : files) {
                                  // A file that the earlier offload does not vouch for counts as
                                  // missing, even if one of that name lies there.
                                  const auto there = vouches(earlier, file)
                                                         ? RawIO::stat(roll + u'/' + file.relativePath)
                                                         : std::nullopt;
                                  // A file of the wrong size counts in full. Of three vouched
                                  // files of 4, 6 and 10 GB, with the first complete, the second
                                  // at 2 GB and the third absent, 16 GB are missing.
                                  if (!there || quint64(there->st_size) != file.size)
                                      need.missing += file.size;
                                  heart.beat();
                              }
                              need.leftOver = PartialFiles::bytesOfLeftOvers(roll, [&] {
                                  heart.beat();
                                  return true;
                              });
                              return need;
                          })
        .value_or(everything);
}

// Compares with the finished list alone. Files that an earlier copy had merely started on count as
// new.
qint64 newFiles(const ScanResult& scan, const CardRecord& earlier) {
    return std::count_if(scan.files.begin(), scan.files.end(),
                         [&](const ScannedFile& file) { return !lists(earlier.files, file); });
}

// Who has chosen drives is told which to connect.
void nameMissingDrives(const Project& project, const QList<QString>& never, QList<Issue>& issues) {
    QStringList names;
    for (const ProjectDestination& drive : project.destinations)
        if (!never.contains(drive.volumeUUID)) names << drive.name;
    const auto issue =
        std::ranges::find_if(issues, [](const Issue& issue) { return issue.is("no-destination"); });
    // Nothing changes if the project has chosen no drives, or if the preflight has found a
    // destination. Otherwise the text of its issue is replaced, and its code and severity stay.
    if (names.isEmpty() || issue == issues.end()) return;
    issue->message = text(u"Keine Zielplatte angeschlossen. Bitte anschließen: %1."_s,
                          u"No destination drive is connected. Please connect: %1."_s, names.join(u", "_s));
}

// A drive that is too full for the card keeps it from no others, as long as there are two of them.
std::optional<Issue> leaveOutFullDrives(PreparedCard& card, QList<PreflightDestination>& places,
                                        const PreflightOptions& options) {
    // card.destinations and places run in parallel: index i means the same drive in both. Whoever
    // drops a drive has to drop it from both lists, as happens below.
    QList<MountedDestination> drives;
    QList<PreflightDestination> roomy;
    QStringList identities, full;
    for (qsizetype i = 0; i < places.size(); ++i) {
        const VolumeInfo& volume = places[i].volume;
        // Without an estimate, as for a card seen for the first time, the whole card has to fit.
        const quint64 bytes = places[i].bytesToWrite.value_or(card.scan.totalBytes());
        if (volume.available < Preflight::roomFor(volume, bytes, options)) {
            full << volume.name;
            continue;
        }
        drives << card.destinations[i];
        roomy << places[i];
        identities << Preflight::physicalKey(volume, options);
    }
    // With A and B roomy and C full, C is dropped if A and B are separate devices. If they are two
    // partitions of one disk, nothing is dropped, and the preflight judges all three.
    if (full.isEmpty() || PhysicalIdentity::separateDrives(identities) < 2) return std::nullopt;
    card.destinations = drives;
    places = roomy;
    return Issue(
        Severity::warning, "space",
        text(u"Zu voll für diese Karte: %1. Sie kommt nur auf die anderen Platten."_s,
             u"Too full for this card: %1. It only goes to the other drives."_s, full.join(u", "_s)));
}

// Somebody may have connected a second drive that cannot be used.
LText onlyOneDrive(const QList<VolumeInfo>& mounted, bool allowDiskImages, const QList<QString>& never) {
    const LText one = text(
        u"Nur eine Zielplatte angeschlossen. Die Karte wird nicht grün, bis eine zweite Kopie existiert."_s,
        u"Only one destination connected. The card will not turn green until a second copy exists."_s);
    // The first such volume is enough: its name and the reason are added to the usual sentence.
    for (const VolumeInfo& volume : mounted)
        if (DestinationPicker::lacksOwnID(volume, allowDiskImages, never))
            return text(
                "%1 „%2“ hat die Kennung einer anderen Platte und zählt nicht. Neu formatiert bekommt sie eine eigene.",
                "%1 “%2” has the identifier of another drive and does not count. Formatting gives it one of its own.",
                one, volume.name);
    return one;
}

// What is wrong with the project's choice of drives.
QList<Issue> driveIssues(const Project& project, const QList<MountedDestination>& drives,
                         const PreflightResult& preflight, const QList<QString>& never) {
    QList<Issue> issues;
    if (project.destinationMode() == DestinationMode::fixed) {
        if (std::ranges::any_of(preflight.issues, [](const Issue& issue) { return issue.is("space"); }))
            issues << Issue(
                Severity::error, "fixed-full",
                text(
                    u"Die festen Zielplatten des Projekts sind voll. Zwei neue Platten anschließen; Vasterline nimmt sie für dieses Projekt."_s,
                    u"The project's fixed destination drives are full. Connect two new drives; Vasterline takes them for this project."_s));
        // Fixed drives that are not there fall into two groups, because one excluded in the
        // settings is not helped by connecting it.
        QStringList missing, excluded;
        for (const ProjectDestination& wanted : project.destinations)
            if (std::ranges::none_of(drives, [&](const MountedDestination& drive) {
                    return drive.destination.volumeUUID == wanted.volumeUUID;
                }))
                (never.contains(wanted.volumeUUID) ? excluded : missing) << wanted.name;
        // A project with three fixed drives of which two are there gets no warning. This also
        // keeps a full drive from being called missing: leaveOutFullDrives() drops one only if at
        // least two remain.
        const bool lacksOne = drives.size() < 2 && project.destinations.size() >= 2;
        if (lacksOne && !excluded.isEmpty())
            issues << Issue(
                Severity::warning, "fixed-missing",
                text(u"Feste Zielplatte ist in den Einstellungen ausgeschlossen: %1."_s,
                     u"Fixed destination is excluded in Settings: %1."_s, excluded.join(u", "_s)));
        if (lacksOne && !missing.isEmpty())
            issues << Issue(Severity::warning, "fixed-missing",
                            text(u"Feste Zielplatte fehlt: %1."_s, u"Fixed destination missing: %1."_s,
                                 missing.join(u", "_s)));
    }
    // Holds for each mode, not just for fixed drives.
    for (const MountedDestination& drive : drives)
        if (drive.destination.untrusted)
            issues << Issue(
                Severity::warning, "dest-untrusted",
                text(
                    u"„%1“ hatte Lese- oder Schreibfehler und gilt bis zur nächsten Plattenprüfung als unzuverlässig."_s,
                    u"“%1” had I/O errors and is untrusted until its next MHL check."_s,
                    drive.destination.name));
    return issues;
}

// The set drops duplicates. It has no order of its own, so the names are sorted to give the same
// list each time.
QList<QString> colorProfiles(const CardInfo& card) {
    QSet<QString> profiles;
    for (const ClipRef& clip : card.clips)
        if (const auto profile =
                clip.meta ? ColorProfile::display(clip.meta->gamma, clip.meta->primaries) : std::nullopt)
            profiles << *profile;
    QList<QString> sorted = profiles.values();
    std::ranges::sort(sorted);
    return sorted;
}

// A file without a readable header gives an empty list, which mediaFormat() turns into none.
QStringList soundFormat(const QString& file) {
    const auto sound = BWF::read(file);
    QStringList parts;
    if (!sound) return parts;
    if (sound->bitsPerSample) parts << u"%1 bit"_s.arg(*sound->bitsPerSample);
    if (sound->sampleRate) {
        // 48000 becomes "48 kHz" and 44100 becomes "44.1 kHz".
        const int decimals = *sound->sampleRate % 1000 == 0 ? 0 : 1;
        parts << u"%1 kHz"_s.arg(double(*sound->sampleRate) / 1000, 0, 'f', decimals);
    }
    if (sound->channels) parts << u"%1 ch"_s.arg(*sound->channels);
    return parts;
}

QStringList pictureFormat(const QString& file) {
    const ClipMetadata clip = MediaInspector::read(file);
    QStringList parts;
    // The readable name goes first; the codec's identifier stands in when there is none.
    if (const auto codec = clip.codecName ? clip.codecName : clip.codec) parts << *codec;
    if (clip.bitDepth) parts << u"%1 bit"_s.arg(*clip.bitDepth);
    if (clip.chromaSubsampling) parts << *clip.chromaSubsampling;
    if (clip.width && clip.height) parts << u"%1×%2"_s.arg(*clip.width).arg(*clip.height);
    // An empty optional is less than 0 in this comparison, so the value is read only when there is
    // one. 99.6 is shown as 100.
    if (clip.bitrateMbps > 0) parts << u"%1 Mbit/s"_s.arg(std::llround(*clip.bitrateMbps));
    return parts;
}

}  // namespace

PreparedCard CardPipeline::prepare(const QString& cardRoot, const std::optional<VolumeInfo>& cardVolume,
                                   const QUuid& projectID, const PlanOverrides& overrides) {
    const auto project = context->projects->project(projectID);
    if (!project) throw TMError::message(text(u"Kein Projekt"_s, u"No project"_s));

    PreparedCard card{.cardVolume = cardVolume, .cardRoot = cardRoot, .projectID = projectID};
    card.scan = scanCard(cardRoot, patience, cancel.get());
    // The backups found on the card's volume, for the warning at the end. They are dealt with
    // before the planning, because the plan and the estimates of room work from card.scan.
    QStringList notCopied;
    // The checks below are about a whole volume. They are skipped when the card is just a folder
    // on one.
    if (cardVolume && cardVolume->mountPath == cardRoot) {
        // The folder where a card was mounted can outlive it, and looks like an empty card.
        if (MediaTypes::areOfEmptyCard(card.scan.sizes())) {
            // cardVolume dates from before the scan, so the volume is asked for again. If it is
            // gone or another one has taken its place, this is an error and not an empty card.
            const auto now = context->volumes->info(cardRoot);
            if (!now || now->writtenUUID() != cardVolume->writtenUUID())
                throw TMError::io(u"read "_s + cardRoot, ENODEV);
        }
        // Whoever copies a backup drive wants its cards.
        if (context->cameraDrives->hasRecordedOn(*context, *cardVolume))
            notCopied = CopiesOnDisk::leaveOut(card.scan, *context->history, cardVolume->uuid);
    }
    const QList<VolumeInfo> mounted = context->volumes->mountedVolumes();
    card.destinations = context->mountedDestinations(*project, mounted);
    QList<QString> roots;
    // One entry for each of card.destinations, in the same order; leaveOutFullDrives() relies on
    // it.
    QList<PreflightDestination> places;
    for (const MountedDestination& drive : std::as_const(card.destinations)) {
        roots << drive.volume.mountPath;
        places << PreflightDestination{drive.volume.mountPath, drive.volume};
    }

    // The planner gets a copy of the project. The stored one may change in the meantime, so
    // carryOver() is given the state before, the state after and the stored project instead of
    // overwriting it.
    Project planned = *project;
    CardPlanner planner(*context->clock, patience, cancel);
    // The planner does not know the job store. These two functions look up for it what the jobs of
    // an earlier record hold: the files here, and below the copies written to the drives of this
    // preparation.
    planner.filesOfJobs = [this](const CardRecord& record) {
        QList<ScannedFile> files;
        for (const JobState& job : CopyTraces::jobs(record, *context->jobs)) files << job.files;
        return files;
    };
    QList<VolumeInfo> drives;
    for (const MountedDestination& drive : std::as_const(card.destinations)) drives << drive.volume;
    planner.writtenCopies = [jobs = context->jobs, drives](const CardRecord& record) {
        return CopyTraces::written(CopyTraces::jobs(record, *jobs), drives);
    };
    card.plan = planner.plan(cardRoot, cardVolume, card.scan, planned, *context->history, roots, overrides);
    context->projects->mutate(projectID,
                              [&](Project& stored) { CardPlanner::carryOver(*project, planned, stored); });

    // Without an earlier record nothing can be there yet, and bytesToWrite stays empty, which
    // stands for the whole card.
    if (card.plan.previous)
        for (PreflightDestination& place : places) {
            const Need need = needOf(place.volume, card.plan, card.scan, patience);
            place.bytesToWrite = need.missing;
            // Kept by UUID for the next preparation of this card, where CardPreparation passes it
            // on to the choice of drives.
            card.missing[*place.volume.uuid] = need.missing;
            // With 50 GB free and 20 GB of leftovers, the drive counts as having 70 GB, because
            // the copy removes them before it writes.
            place.volume.available += need.leftOver;
        }
    const PreflightOptions options{.treatDiskImagesAsSeparateDevices =
                                       context->treatDiskImagesAsSeparateDevices()};
    // Has to come before the preflight, so that it judges just the drives that remain. The issue
    // is added afterwards, since card.preflight is assigned as a whole.
    const std::optional<Issue> leftOut = leaveOutFullDrives(card, places, options);
    card.preflight = Preflight(std::make_shared<SystemPowerSource>())
                         .run(cardRoot, cardVolume, card.scan, places, options);
    nameMissingDrives(*project, context->global().neverDestination, card.preflight.issues);
    // leaveOutFullDrives() never brings the number down to one, so a single drive here means that
    // no second one was usable from the start.
    if (card.destinations.size() == 1)
        card.preflight.issues << Issue(Severity::warning, "one-destination",
                                       onlyOneDrive(mounted, context->treatDiskImagesAsSeparateDevices(),
                                                    context->global().neverDestination));
    // Looks at `planned` and not at the project as loaded, so it goes by the choice of drives as
    // it is after planning.
    card.preflight.issues << driveIssues(planned, card.destinations, card.preflight,
                                         context->global().neverDestination);
    if (leftOut) card.preflight.issues << *leftOut;
    if (!notCopied.isEmpty())
        card.preflight.issues << Issue(
            Severity::warning, "copies-left-out",
            text("Auf „%1“ liegen auch Sicherungen. Sie werden nicht mitkopiert: %2.",
                 "“%1” also holds backups. They are not copied with it: %2.", cardVolume->name,
                 notCopied.join(u", "_s)));
    card.colorProfiles = colorProfiles(card.plan.card);
    if (card.plan.previous) card.newFiles = newFiles(card.scan, *card.plan.previous);
    card.mediaFormat = mediaFormat(card.plan, cardRoot);
    return card;
}

PipelineResult CardPipeline::run(const PreparedCard& card, const PipelineOptions& options) {
    return CardRun(*this, card, options).run();
}

std::optional<QString> CardPipeline::mediaFormat(const CardPlan& plan, const QString& cardRoot) {
    if (plan.card.clips.isEmpty()) return std::nullopt;
    // Only the first clip is looked at; it speaks for the card.
    const QString file = cardRoot + u'/' + plan.card.clips.first().mediaPath;
    const bool isWave = MediaTypes::ofFile(file).is(MediaUse::waveHeader);
    // A wave file is read on whatever kind of card it lies. Other files are inspected only on
    // video cards.
    if (!isWave && plan.card.kind != CardKind::video) return std::nullopt;
    // Captured by value, so that the reading does not depend on this method's variables.
    const auto parts =
        callWithin(devicePatience, [=] { return isWave ? soundFormat(file) : pictureFormat(file); });
    // No answer in time and an empty list both end as none.
    return parts && !parts->isEmpty() ? std::optional(parts->join(u" · "_s)) : std::nullopt;
}
