/*
 * Decides whether a whole disk may be erased, and erases it. Both plan() and erase() go through
 * examine(), which first refuses by what is known of the volumes, then by partitions that no
 * volume list shows, and last searches the volumes on the disk folder by folder. plan() packs the
 * findings into a Plan for the user; erase() examines again and formats only if the drive is the
 * same and nothing was added since. Among the helpers an empty Refusal means no objection, and the
 * first objection ends the examination.
 */
#include "Workflow/DriveFormatter.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>

#include "Files/JSONStore.h"
#include "MHL/OwnCopies.h"
#include "Planning/CameraClips.h"
#include "Planning/DestinationPicker.h"
#include "Planning/QuickCardCheck.h"
#include "Platform/Disks.h"
#include "Platform/DriveReader.h"
#include "Platform/DriveWriter.h"
#include "Platform/Mounts.h"
#include "Platform/Subfolders.h"
#include "Scan/FileScanner.h"
#include "Volumes/DiskUtil.h"

namespace {

using Refusal = std::optional<LText>;

constexpr std::chrono::seconds formattingLimit(600);
constexpr qsizetype sampleSize = 8;
// 1 GiB. An EFI partition of 200 MiB passes as the system's own, while one of 2 GiB with the same
// type is treated like any other and has to be mounted and searched.
constexpr quint64 largestSystemPartition = 1 << 30;
constexpr quint64 ownGrowth = 64 << 20;  // of a file system that nobody writes to

// Also the answer to a cancel and to an eject during the search. Because the text promises that
// nothing was formatted, it may only be returned before format() is called.
LText changed() {
    return text(
        "Die Platte hat sich seit dem Öffnen geändert oder ist nicht mehr da. Nichts wurde formatiert. Bitte neu öffnen.",
        "The drive changed since the dialog opened or is gone. Nothing was formatted. Please open it again.");
}

LText silent(const QString& name) {
    return text("„%1“ antwortet nicht und lässt sich nicht prüfen.",
                "“%1” does not answer and cannot be checked.", name);
}

// What can be told without reading the volume.
Refusal refuseUnread(const VolumeInfo& volume, const TallowmereContext& context) {
    const QString& name = volume.name;
    if (volume.isRootFileSystem || volume.isInternal)
        return text("„%1“ ist ein internes Laufwerk.", "“%1” is an internal drive.", name);
    // Disk images are left out of this test and have their own below, which depends on a setting.
    if (!volume.isDiskImage && DestinationPicker::looksLikeCard(volume))
        return text("„%1“ ist eine Karte oder steckt in einem Kartenleser. Karten formatiert nur die Kamera.",
                    "“%1” is a card or sits in a card reader. Only the camera formats cards.", name);
    // Empty for a volume without an identifier, which then skips the two tests that look it up.
    const auto& uuid = volume.writtenUUID();
    if (uuid && DestinationPicker::isKnownCard(*uuid))
        return text("„%1“ wurde schon als Karte kopiert. Karten formatiert nur die Kamera.",
                    "“%1” was copied as a card before. Only the camera formats cards.", name);
    if (volume.isTimeMachine)
        return text("„%1“ ist ein Time-Machine-Backup.", "“%1” is a Time Machine backup.", name);
    if (volume.isDiskImage && !context.treatDiskImagesAsSeparateDevices())
        return text("„%1“ ist ein Disk-Image.", "“%1” is a disk image.", name);
    if (!Mounts::isExternal(volume.mountPath))
        return text("„%1“ ist kein externes Laufwerk.", "“%1” is not an external drive.", name);
    if (uuid && context.global().neverDestination.contains(*uuid))
        return text("„%1“ ist in den Einstellungen als „nie als Ziel“ markiert.",
                    "“%1” is marked “never a destination” in Settings.", name);
    // Any number but one is refused, zero included. examine() and plan() rely on this when they
    // take the first disk without looking.
    if (volume.physicalDisks.size() != 1)
        return text("„%1“ liegt auf mehreren Platten (RAID). Vasterline formatiert das nicht.",
                    "“%1” spans several disks (RAID). Vasterline does not format it.", name);
    return std::nullopt;
}

// Partitions that systems make for themselves, where nobody keeps anything.
bool isSystemPartition(const DiskInfo& part) {
    static const QSet<QString> types{
        u"c12a7328-f81f-11d2-ba4b-00a0c93ec93b"_s, u"0xef"_s,  // EFI
        u"e3c9e316-0b5c-4db8-817d-f92df00215ae"_s,             // reserved by Microsoft
    };
    static const QSet<QString> frames{u"0x5"_s, u"0xf"_s, u"0x85"_s};  // hold other partitions
    // A partition of unknown type is not taken for a system's, so it leads to a refusal if it is
    // not mounted.
    if (!part.partitionType) return false;
    const QString type = part.partitionType->toLower();
    // The size limit does not apply to frames: they are as large as the partitions inside them.
    return frames.contains(type) || (types.contains(type) && part.size <= largestSystemPartition);
}

// What lies on the disk and is in no list of volumes, because it is not mounted or belongs to the system.
Refusal refuseUnseen(const QString& disk, const QList<VolumeInfo>& seen) {
    const auto disks = Disks::current();
    QList<DiskInfo> parts = disks->on(disk);
    // A disk without a partition table can carry its file system directly. Then the disk itself is
    // what is mounted, and it has to pass the same tests as a partition.
    if (const auto whole = disks->describe(disk); whole && whole->mountPath) parts << *whole;
    for (const DiskInfo& part : std::as_const(parts)) {
        const QString name = part.volumeName.value_or(part.name);
        if (!part.mountPath) {
            // Only unmounted system partitions are passed over. A mounted one goes on to the tests
            // below and must be among the volumes that get searched.
            if (isSystemPartition(part)) continue;
            return text(
                "Auf derselben Platte liegt „%1“. Das ist nicht eingehängt und lässt sich nicht prüfen, darum formatiert Vasterline diese Platte nicht.",
                "“%1” lies on the same disk. It is not mounted and cannot be checked, so Vasterline does not format this disk.",
                name);
        }
        if (!Mounts::isExternal(*part.mountPath))
            return text("„%1“ ist kein externes Laufwerk.", "“%1” is not an external drive.", name);
        // Mounted, but not in the list that examine() searches: nobody would look into it, so it
        // is refused like a drive that gives no answer.
        if (std::ranges::none_of(
                seen, [&](const VolumeInfo& volume) { return volume.mountPath == part.mountPath; }))
            return silent(name);
    }
    return std::nullopt;
}

// What the search found on one volume.
struct VolumeContent {
    Refusal refusal;
    // Incomplete when there is a refusal, because the search stops at that point.
    DriveFormatter::Content content;
};

// The search for footage on one volume. It owns all that it needs: a thread that is stuck in the drive
// outlives it.
struct ContentSearch {
    VolumeInfo volume;
    QStringList copies;   // recorded roll folders, below the volume's root; an empty path may be anywhere
    QStringList started;  // those of copies that never finished
    std::optional<QString> project;  // that backs up to the volume

    // The paths from the history and the quick look at the top come first, as they can refuse
    // without a walk through the whole volume.
    VolumeContent run(Heartbeat& heart, const CancelToken& cancel) const {
        VolumeContent searched;
        searched.refusal = refuseKnown(heart);
        if (!searched.refusal) searched.refusal = searchFolders(searched.content, heart, cancel);
        return searched;
    }

    // examine() builds each search again after reading the drive and compares the two. A
    // difference means that the history or the projects have changed meanwhile.
    bool operator==(const ContentSearch&) const = default;

private:
    Refusal refuseKnown(Heartbeat& heart) const {
        // A recorded copy forbids formatting as soon as its path exists. One that never finished
        // must also hold something, since an empty folder left behind loses nobody's footage.
        if (std::ranges::any_of(copies, [&](const QString& path) { return isThere(path); }) ||
            std::ranges::any_of(started, [&](const QString& path) { return holdsFiles(path, heart); }))
            return text(
                "Auf „%1“ liegen laut Verlauf Kopien von Karten. Vasterline formatiert diese Platte nicht. Bitte im Finder prüfen und selbst löschen, wenn sie nicht mehr gebraucht werden.",
                "According to the history, “%1” holds copies of cards. Vasterline does not format it. Check it in Finder and delete them yourself if they are no longer needed.",
                volume.name);
        heart.beat();
        switch (quickCardCheck(volume.mountPath, true)) {
            case CardAnswer::card:
                return text("Auf „%1“ liegen Kameraordner. Eine Karte wird nie formatiert.",
                            "“%1” holds camera folders. A card is never formatted.", volume.name);
            case CardAnswer::none:
                return unreadable(volume.mountPath);
            // A collection is no objection yet: searchFolders() goes through all of it and decides
            // by the hash lists and clips it finds.
            case CardAnswer::noCard:
            case CardAnswer::collection:
                return std::nullopt;
        }
        return std::nullopt;
    }

    bool isThere(const QString& path) const {
        struct stat status;
        if (path.isEmpty()) return true;
        const QByteArray full = QFile::encodeName(volume.mountPath + u'/' + path);
        // lstat does not follow links, so a link that leads nowhere still counts as there. Only a
        // missing path is a no; after any other error, such as denied access, the copy is assumed
        // to exist.
        return lstat(full.constData(), &status) == 0 || (errno != ENOENT && errno != ENOTDIR);
    }

    // Even a file that was never finished may be all that is left of a clip.
    bool holdsFiles(const QString& path, Heartbeat& heart) const {
        if (path.isEmpty()) return true;
        if (!isThere(path)) return false;
        // The list of excluded names is emptied so that no folder is passed over for its name.
        // What the scan skipped or could not read counts as content too, because it may be
        // footage.
        const ScanResult found = FileScanner{.excludedDirectoryNames = {}}.scan(
            volume.mountPath + u'/' + path, [&heart] { heart.beat(); });
        return !found.files.isEmpty() || !found.skipped.isEmpty() || !found.symlinks.isEmpty() ||
               !found.unreadable.isEmpty();
    }

    // Looks into every folder: for hash lists, and for clips. Some cameras record to plain drives and make no
    // folders of their own, and maybe nobody has copied that yet.
    Refusal searchFolders(DriveFormatter::Content& content, Heartbeat& heart,
                          const CancelToken& cancel) const {
        struct Folder {
            QString path;
            bool isOurs = false;  // handed over to editors, or thrown away
        };
        // Used as a stack: the folder added last is read next, which avoids recursion however deep
        // the tree is.
        QList<Folder> folders{{volume.mountPath}};
        QString clip;
        while (!folders.isEmpty()) {
            // The token is cancelled when the drive is to be let go, and the search must then stop
            // touching it.
            if (cancel.isCancelled()) return changed();
            const auto [folder, isOurs] = folders.takeLast();
            // Begins and ends with a slash. With the volume at /Volumes/A, the top gives "/" and
            // /Volumes/A/Day1 gives "/Day1/", so a clip there becomes "/Day1/x.mov" and loses its
            // first slash when it is stored for the message.
            const QString below = folder.mid(volume.mountPath.size()) + u'/';
            const auto note = [&](const QString& name) {
                // The volume's id is part of the number, so that equal paths on two volumes of the
                // disk stay apart when holdsMore() compares them.
                content << qHash(QString(volume.id() + below + name));
            };
            // Kept apart from clip until the folder is listed completely, because the handover
            // note that makes its clips harmless may come after them.
            QString first;
            bool hasNote = false;
            const Subfolders inside(folder, [&](const QString& name) {
                note(name);
                hasNote |= name == OwnCopies::handoverNote;
                if (clip.isEmpty() && first.isEmpty() && CameraClips::isOne(below + name))
                    first = below + name;
            });
            heart.beat();
            // Handed on to all folders below, so clips anywhere under a handover do not count.
            // Their names still go into the content, and a hash list there still forbids
            // formatting.
            const bool countsNothing = isOurs || Subfolders::isSystems(folder, volume.mountPath) ||
                                       (hasNote && OwnCopies::isHandover(folder));
            // The first clip is kept for the message, but the search goes on: a hash list or an
            // unreadable folder found later gives the refusal instead, and the content has to be
            // complete.
            if (clip.isEmpty() && !countsNothing) clip = first.mid(1);
            for (const QString& name : inside.names) {
                if (name.toLower() == QLatin1String("ascmhl")) return holdsBackups();
                note(name);
                folders << Folder{folder + u'/' + name, countsNothing};
            }
            // Comes after the names, so a hash list seen before the error still gives its own
            // reason. The system's folders are often closed to programs and may fail.
            if (inside.error != 0 && !Subfolders::isSystems(folder, volume.mountPath))
                return unreadable(folder);
        }
        if (clip.isEmpty()) return std::nullopt;
        return text(
            "Auf „%1“ liegen Aufnahmen wie auf einer Karte: %2. Bitte im Finder prüfen und selbst löschen, wenn sie nicht mehr gebraucht werden.",
            "“%1” holds clips like a card: %2. Check them in Finder and delete them yourself if they are no longer needed.",
            volume.name, clip);
    }

    LText holdsBackups() const {
        if (project)
            return text("„%1“ enthält Sicherungen des Projekts „%2“.", "“%1” holds backups of project “%2”.",
                        volume.name, *project);
        return text(
            "Auf „%1“ liegen Sicherungen mit MHL. Bitte im Finder prüfen und selbst löschen, wenn sie nicht mehr gebraucht werden.",
            "“%1” holds backups with MHL. Check them in Finder and delete them yourself if they are no longer needed.",
            volume.name);
    }

    LText unreadable(const QString& folder) const {
        return text(
            "„%1“ lässt sich nicht ganz lesen (%2). Dort können Sicherungen liegen, darum formatiert Vasterline diese Platte nicht.",
            "“%1” cannot be read completely (%2). There may be backups, so Vasterline does not format it.",
            volume.name, folder);
    }
};

// The roll folders of copies that never finished. They have no hash lists, and the history has no copies of
// them. Where the copy's job can't be read, nobody knows on which drives it was begun, only in which folder.
QStringList startedCopies(const QString& volumeUUID, const TallowmereContext& context) {
    QStringList paths;
    // A copy whose path is unknown is added as an empty string. isThere() and holdsFiles() answer
    // yes to that, so the drive is refused rather than the copy overlooked.
    for (const DestinationState& copy : context.startedCopies(volumeUUID))
        paths << copy.pathInVolume().value_or(QString());
    // These records go into the search of whichever volume is asked about. A folder of the same
    // name on another drive can therefore lead to a refusal, but only if it holds something.
    for (const CardRecord& record : context.history->cards())
        if (record.status != CardStatus::verified && record.rollFolder && !record.rollFolder->isEmpty())
            paths << record.rollFolder->join(u'/');
    return paths;
}

ContentSearch searchOf(const VolumeInfo& volume, const TallowmereContext& context) {
    ContentSearch search{.volume = volume};
    // One that shares its id may hold those copies, too.
    const auto& uuid = volume.writtenUUID();
    // Without an identifier nothing can be looked up in the history, and only what lies on the
    // volume itself decides.
    if (!uuid) return search;
    search.copies = context.history->copyPathsByVolume().value(*uuid);
    search.started = startedCopies(*uuid, context);
    // The first project that backs up to this volume lends its name to the message in
    // holdsBackups().
    for (const Project& project : context.projects->projects())
        for (const ProjectDestination& drive : project.destinations)
            if (!search.project && drive.volumeUUID == volume.uuid) search.project = project.name;
    return search;
}

// What lies on the disk of a volume, if nothing there forbids to erase it.
struct Examined {
    QList<VolumeInfo> others;
    DriveFormatter::Content content;
};
// Ordered from cheap to costly: lookups in memory, then the list of partitions, then the walk
// through each volume. The chosen volume needs an identifier here, as isSameDrive() could not
// recognise it later without one.
std::variant<Examined, LText> examine(const VolumeInfo& volume, const DriveFormatter& formatter) {
    const TallowmereContext& context = *formatter.context;
    // Then nobody knows any longer which volumes are cards, and where a copy was begun.
    if (JSONStore::essentialDataLost() || context.history->seen.loss())
        return text(
            "Verlauf oder Projekte ließen sich nicht laden. Darum lässt sich nicht prüfen, ob auf „%1“ Kopien von Karten liegen.",
            "The history or the projects could not be loaded, so it cannot be checked whether “%1” holds copies of cards.",
            volume.name);
    if (const auto refusal = refuseUnread(volume, context)) return *refusal;
    if (!volume.writtenUUID())
        return text(
            "„%1“ hat keine Kennung (UUID). Ohne sie ist nicht sicher, dass die richtige Platte gelöscht wird, darum formatiert Vasterline sie nicht.",
            "“%1” has no identifier (UUID). Without it nobody can be sure that the right drive is erased, so Vasterline does not format it.",
            volume.name);
    const QString disk = volume.physicalDisks.first();
    QList<VolumeInfo> others = context.volumes->mountedVolumes();
    // Asks whether the disk is among those of the other volume, not whether it is the only one. A
    // RAID that merely uses this disk is thus kept in the list, and refuseUnread() turns it down.
    others.removeIf([&](const VolumeInfo& other) {
        return other.mountPath == volume.mountPath || !other.physicalDisks.contains(disk);
    });
    for (const VolumeInfo& other : std::as_const(others))
        if (const auto refusal = refuseUnread(other, context)) return *refusal;

    const QList<VolumeInfo> all = QList{volume} + others;
    if (const auto refusal = refuseUnseen(disk, all)) return *refusal;
    DriveFormatter::Content content;
    QList<ContentSearch> searches;
    // All searches are built before the first one runs, so the comparison at the end covers the
    // whole time spent reading.
    for (const VolumeInfo& one : all) searches << searchOf(one, context);
    for (const ContentSearch& search : std::as_const(searches)) {
        const auto cancel = std::make_shared<CancelToken>();
        const DriveReader reader(search.volume.mountPath, [cancel] { cancel->cancel(); });
        // Search and token are captured by value, since the thread may still hang in the drive
        // after this function has returned. Patience is measured from the last sign of life, so a
        // large drive may take long as long as it keeps answering.
        const auto answer = callWhileAlive(
            formatter.patience, [search, cancel](Heartbeat& heart) { return search.run(heart, *cancel); });
        if (!answer) return silent(search.volume.name);
        if (answer->refusal) return *answer->refusal;
        content += answer->content;
    }
    // On a full drive that took minutes, in which a card may have been copied there.
    for (const ContentSearch& search : std::as_const(searches))
        if (searchOf(search.volume, context) != search) return changed();
    return Examined{others, content};
}

// Whether something has come onto the disk since the user was told what is there.
bool holdsMore(const Examined& now, const VolumeInfo& volume, const DriveFormatter::Plan& plan) {
    const auto used = [](const VolumeInfo& volume, const QList<VolumeInfo>& others) {
        quint64 sum = volume.used();
        for (const VolumeInfo& other : others) sum += other.used();
        return sum;
    };
    const QSet<size_t> agreed(plan.content.begin(), plan.content.end());
    return std::ranges::any_of(now.content, [&](size_t entry) { return !agreed.contains(entry); }) ||
           used(volume, now.others) > used(plan.volume, plan.otherVolumes) + ownGrowth;
}

// Hidden names are not asked for and so do not appear. Sorting comes before the cut, so the same
// folder gives the same eight names each time.
QStringList sampleOf(const QString& folder) {
    QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    names.sort();
    return names.mid(0, sampleSize);
}

bool isSameDrive(const VolumeInfo& now, const DriveFormatter::Plan& plan) {
    const VolumeInfo& then = plan.volume;
    // Presence is tested first, because two missing identifiers would compare as equal. The disk
    // list must be exactly the planned disk, as that is what format() erases.
    return now.writtenUUID() && now.writtenUUID() == then.writtenUUID() &&
           now.physicalDisks == QList{plan.wholeDisk} && now.capacity == then.capacity &&
           now.deviceSerial == then.deviceSerial && now.physicalIdentity == then.physicalIdentity &&
           (now.isDiskImage || !DestinationPicker::looksLikeCard(now));
}

// Sets, so that the order in which the volumes are listed does not matter in erase().
QSet<QString> idsOf(const QList<VolumeInfo>& volumes) {
    QSet<QString> ids;
    for (const VolumeInfo& volume : volumes) ids << volume.id();
    return ids;
}

}  // namespace

std::variant<DriveFormatter::Plan, DriveFormatter::Refusal> DriveFormatter::plan(const VolumeInfo& volume,
                                                                                 const DriveFormat& format,
                                                                                 const QString& projectName,
                                                                                 qint64 number) const {
    const auto answer = examine(volume, *this);
    // Inside the member functions Refusal is the struct's own type, the plain text, and not the
    // optional of the same name that the helpers above use.
    if (const auto* refusal = std::get_if<Refusal>(&answer)) return *refusal;
    // The sample is only shown to the user, so a drive that does not list its top in time gives an
    // empty one and no refusal.
    return Plan{.volume = volume,
                .wholeDisk = volume.physicalDisks.first(),
                .fileSystem = format.fileSystem,
                .newName = format.name(projectName, number),
                .otherVolumes = std::get<Examined>(answer).others,
                .usedBytes = volume.used(),
                .sample = callWithin(patience, [path = volume.mountPath] { return sampleOf(path); })
                              .value_or(QStringList()),
                .content = std::get<Examined>(answer).content};
}

std::optional<DriveFormatter::Refusal> DriveFormatter::erase(const Plan& plan,
                                                             const CancelToken& cancel) const {
    const auto disks = Disks::current();
    const quint64 medium = disks->medium(plan.wholeDisk);  // before the checks: they hold for this one
    // Read afresh from the mount path, where another drive may be by now. isSameDrive() settles
    // that before the long examination starts.
    const auto now = context->volumes->info(plan.volume.mountPath);
    if (!now || !isSameDrive(*now, plan)) return changed();
    const auto answer = examine(*now, *this);
    if (const auto* refusal = std::get_if<Refusal>(&answer)) return *refusal;
    const auto& examined = std::get<Examined>(answer);
    const QList<VolumeInfo> volumes = QList{*now} + examined.others;
    // Volumes may neither join nor leave the disk, and nothing may be writing to any of them. The
    // cancel is asked last, after the minutes of reading; from here on it has no effect, as
    // format() does not get the token.
    if (idsOf(examined.others) != idsOf(plan.otherVolumes) || holdsMore(examined, *now, plan) ||
        std::ranges::any_of(volumes, &DriveWriter::isOn, &VolumeInfo::mountPath) || cancel.isCancelled())
        return changed();

    const auto failure =
        disks->format(plan.wholeDisk, medium, plan.fileSystem, plan.newName, formattingLimit);
    // Done after a failure as well, because a format that broke off may already have changed the
    // disk, and what was remembered about it no longer holds.
    DiskUtil::forget(plan.wholeDisk);
    if (!failure) return std::nullopt;
    return text("Formatieren fehlgeschlagen: %1", "Formatting failed: %1", failure->trimmed());
}
