/*
 * Gathers all that stands against copying a card, as errors that block and warnings that do not.
 * For each destination run looks at room, writing, file system and place, then compares the
 * destinations with each other and looks at names, power and the entries of the scan. The checks
 * add to one list in a Check and do not stop each other, so a user sees the problems together.
 * Whether two volumes share a drive is decided by the keys from physicalKey.
 */
#include "Preflight/Preflight.h"

#include <QDir>
#include <cmath>
#include <limits>

#include "Preflight/WriteTest.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/Text.h"
#include "Volumes/PhysicalIdentity.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

// This is 2 to the power of 32. The largest file on FAT32 is one byte smaller, so a file of
// exactly this size is already too large.
constexpr quint64 fatFileLimit = 4'294'967'296;

class Check {
public:
    void add(Severity severity, IssueCode code, const LText& message,
             const std::optional<QString>& path = std::nullopt) {
        issues << Issue(severity, code, message, path);
    }

    // With the default reserve a drive of 1000 GB keeps 20 GB free, so a card of 500 GB needs 520
    // GB.
    void space(const VolumeInfo& volume, quint64 bytes, const PreflightOptions& options) {
        const quint64 needed = Preflight::roomFor(volume, bytes, options);
        if (volume.available < needed) {
            add(Severity::error, "space",
                text("Zu wenig Platz auf „%1“: %2 frei, %3 nötig (mit 2 % Reserve).",
                     "Not enough space on “%1”: %2 free, %3 needed (incl. 2 % reserve).", volume.name,
                     ByteFormat::string(volume.available), ByteFormat::string(needed)));
            // Beyond this point at least the card's bytes are available, as roomFor never gives
            // less than them. The unsigned subtraction below depends on that and would wrap around
            // without it.
            return;
        }
        // An unknown capacity of zero can't be divided by.
        if (volume.capacity == 0) return;
        const double freeAfter = double(volume.available - bytes) / double(volume.capacity);
        if (freeAfter >= options.nearlyFullFraction) return;
        // With 4.5 % left this says 95, rounded down. The limit of 99 keeps a drive filled to the
        // last byte from being called 100 % full.
        const int percent = std::min(99, int(std::floor((1 - freeAfter) * 100)));
        add(Severity::warning, "nearly-full",
            text(
                "„%1“ ist mit dieser Karte zu %2 % voll. Fast volle Platten schreiben oft viel langsamer. Bald eine neue Platte nehmen.",
                "“%1” is %2 % full with this card. Nearly full drives often write much slower. Use a new drive soon.",
                volume.name, QString::number(percent)));
    }

    void writing(const PreflightDestination& destination) {
        const QString& name = destination.volume.name;
        // A read-only volume is not put to the write test, which would only report the same
        // trouble again.
        if (destination.volume.isReadOnly) {
            add(Severity::error, "readonly", text("„%1“ ist schreibgeschützt.", "“%1” is read-only.", name));
        } else if (const auto error = writeTest(destination.folder,
                                                {destination.volume.mountPath, destination.volume.uuid})) {
            add(Severity::error, "write-test",
                text("Testdatei auf „%1“ ließ sich nicht schreiben: %2",
                     "Could not write a test file on “%1”: %2", name, *error));
        }
    }

    void fileSystem(const VolumeInfo& volume, const ScanResult& scan) {
        if (!volume.isFAT32()) return;
        // The first file that is too large stands for all of them. The general warning follows in
        // either case, so such a card brings both.
        const auto large = std::find_if(scan.files.begin(), scan.files.end(),
                                        [](const ScannedFile& file) { return file.size >= fatFileLimit; });
        if (large != scan.files.end())
            add(Severity::error, "fat32-4gb",
                text("„%1“ ist FAT32 und kann Dateien ab 4 GB nicht speichern (%2).",
                     "“%1” is FAT32 and cannot hold files of 4 GB or more (%2).", volume.name,
                     large->relativePath),
                large->relativePath);
        add(Severity::warning, "fs-fat32",
            text("„%1“ ist FAT32. Besser exFAT verwenden.", "“%1” is FAT32. Use exFAT instead.",
                 volume.name));
    }

    void place(const QString& source, const std::optional<VolumeInfo>& sourceVolume,
               const PreflightDestination& destination, const PreflightOptions& options) {
        // Cleaning removes trailing slashes and ".." parts, so two spellings of a path compare
        // alike. Nesting is then tested both ways, as either folder may hold the other.
        const QString card = QDir::cleanPath(source), folder = QDir::cleanPath(destination.folder);
        const VolumeInfo& volume = destination.volume;
        if (Paths::liesIn(folder, card) || Paths::liesIn(card, folder))
            add(Severity::error, "nested",
                text("Ziel und Quelle liegen ineinander.", "Source and destination are nested."));
        // Where the source's volume is unknown, this comparison is left out and only the paths can
        // show a conflict.
        if (sourceVolume && PhysicalIdentity::shareADrive(Preflight::physicalKey(*sourceVolume, options),
                                                          Preflight::physicalKey(volume, options)))
            add(Severity::error, "dest-on-source",
                text("„%1“ liegt auf demselben Laufwerk wie die Quelle.",
                     "“%1” is on the same drive as the source.", volume.name));
        if (volume.isInternal)
            add(Severity::warning, "dest-internal",
                text("„%1“ ist ein internes Laufwerk.", "“%1” is an internal drive.", volume.name));
    }

    void separateDrives(const QList<PreflightDestination>& destinations, const PreflightOptions& options) {
        QStringList keys;
        for (const PreflightDestination& destination : destinations)
            keys << Preflight::physicalKey(destination.volume, options);
        // Each pair is looked at once. Three destinations on one drive therefore give three
        // errors, for 1 and 2, 1 and 3, and 2 and 3.
        for (qsizetype i = 0; i < keys.size(); ++i)
            for (qsizetype j = i + 1; j < keys.size(); ++j)
                if (PhysicalIdentity::shareADrive(keys[i], keys[j]))
                    add(Severity::error, "same-physical",
                        Preflight::onOneDrive(destinations[i].volume, destinations[j].volume));
    }

    void entries(const ScanResult& scan) {
        if (!scan.symlinks.isEmpty())
            add(Severity::warning, "symlinks",
                text("%1 symbolische Links werden nicht verfolgt.", "%1 symbolic links are not followed.",
                     QString::number(scan.symlinks.size())));
        // The count covers all the entries but the text names three at most. first must not be
        // asked for more than the list holds, hence the minimum.
        if (!scan.unreadable.isEmpty())
            add(Severity::error, "unreadable",
                text("%1 Einträge der Quelle sind nicht lesbar: %2", "%1 source entries are unreadable: %2",
                     QString::number(scan.unreadable.size()),
                     QStringList(scan.unreadable.first(std::min<qsizetype>(3, scan.unreadable.size())))
                         .join(u", "_s)));
    }

    QList<Issue> issues;
};

}  // namespace

// Warnings do not count here, so a result with nothing but warnings is still ok.
bool PreflightResult::ok() const {
    return std::none_of(issues.begin(), issues.end(),
                        [](const Issue& issue) { return issue.severity == Severity::error; });
}

PreflightResult Preflight::run(const QString& source, const std::optional<VolumeInfo>& sourceVolume,
                               const ScanResult& scan, const QList<PreflightDestination>& destinations,
                               const PreflightOptions& options) const {
    Check check;
    // No return follows: the checks that need no destination still run and add what they find.
    if (destinations.isEmpty())
        check.add(Severity::error, "no-destination", text("Kein Ziel gewählt.", "No destination selected."));
    for (const PreflightDestination& destination : destinations) {
        // Zero bytes to write is a value of its own and stays zero. Only an absent one stands for
        // the whole card.
        check.space(destination.volume, destination.bytesToWrite.value_or(scan.totalBytes()), options);
        check.writing(destination);
        check.fileSystem(destination.volume, scan);
        check.place(source, sourceVolume, destination, options);
    }
    check.separateDrives(destinations, options);
    check.issues << nameConflicts(scan);
    // The power source is used without a test, so a Preflight must be made with one.
    if (power->isOnBattery())
        check.add(Severity::warning, "battery",
                  text("Der Mac läuft auf Akku.", "The Mac is running on battery."));
    check.entries(scan);
    return {check.issues};
}

QList<Issue> Preflight::nameConflicts(const ScanResult& scan) {
    Check check;
    QHash<QString, QString> known;  // by the name as a drive without upper and lower case compares it
    const auto look = [&](const QString& path) {
        // "A001.MXF" and "a001.mxf" get one key, as do two spellings of an accented letter.
        const QString key = Text::composed(path).toLower();
        const auto first = known.constFind(key);
        if (first == known.constEnd())
            known.insert(key, path);
        else if (*first != path)
            check.add(
                Severity::error, "name-conflict",
                text(
                    "Namenskonflikt: „%1“ und „%2“ unterscheiden sich nur in Groß-/Kleinschreibung oder Unicode-Form.",
                    "Name conflict: “%1” and “%2” differ only in case or Unicode form.", *first, path),
                path);
    };
    for (const ScannedFile& file : scan.files) look(file.relativePath);
    // Folders share the table with the files, so a file and a folder can conflict too.
    for (const QString& folder : scan.directories) look(folder);
    return check.issues;
}

quint64 Preflight::roomFor(const VolumeInfo& volume, quint64 bytes, const PreflightOptions& options) {
    const auto reserve = quint64(options.reserveFraction * double(volume.capacity));
    // Near the top of the range the sum would wrap to a small number and make a full drive look
    // roomy. The bytes alone are then the answer.
    return bytes > std::numeric_limits<quint64>::max() - reserve ? bytes : bytes + reserve;
}

bool Preflight::areTwins(const VolumeInfo& a, const VolumeInfo& b) {
    const QSet<QString> disks(a.physicalDisks.begin(), a.physicalDisks.end());
    const QSet<QString> others(b.physicalDisks.begin(), b.physicalDisks.end());
    // Both lists of disks must be known and have nothing in common, else it could be one drive
    // seen twice. Tables that can't be compared do not make twins.
    return !disks.isEmpty() && !others.isEmpty() && !disks.intersects(others) &&
           PhysicalIdentity::haveSameTable(a.physicalIdentity, b.physicalIdentity, {}).value_or(false);
}

LText Preflight::onOneDrive(const VolumeInfo& a, const VolumeInfo& b) {
    // Twins go first, as they are separate drives and the other message would be wrong for them.
    // This only picks the words; that the two count as one must be settled by the caller.
    if (areTwins(a, b))
        return text(
            "„%1“ und „%2“ haben dieselbe Kennung und gelten als eine Platte. Hier neu formatiert, bekommt „%2“ eine eigene.",
            "“%1” and “%2” have the same identifier and count as one drive. Formatting “%2” here gives it one of its own.",
            a.name, b.name);
    return text("„%1“ und „%2“ liegen auf derselben physischen Platte. Das zählt nur als eine Kopie.",
                "“%1” and “%2” are on the same physical drive. That counts as one copy only.", a.name,
                b.name);
}

// An image counts as the drive that holds its file, unless the options make it a device of its
// own. The call repeats itself, so an image inside an image leads to the outermost holder. When no
// holder is found, the volume's own identity is used.
QString Preflight::physicalKey(const VolumeInfo& volume, const PreflightOptions& options) {
    if (volume.isDiskImage && !options.treatDiskImagesAsSeparateDevices && volume.diskImagePath)
        if (const auto holder = SystemVolumeProvider().volumeFor(*volume.diskImagePath))
            return physicalKey(*holder, options);
    return volume.physicalIdentity;
}
