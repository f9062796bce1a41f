/*
 * Puts together the description of a card from its scan, from what CardListing makes of it, and
 * from a few files that are read on the card itself. The order of the steps matters: sidecars are
 * attached to the clips before the camera is read from them, the family's usual names only fill
 * what is still empty, and the clip names come after the letter and roll of Sony's folders, which
 * they may replace. The steps work on one CardInfo and append to its issues. Reading may end
 * early, so a missing value means "not known" and not "not there".
 */
#include "Planning/CardInspector.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "Cards/MediaTypes.h"
#include "Metadata/SonyModels.h"
#include "Metadata/SonyXML.h"
#include "Planning/CardListing.h"
#include "Planning/ClipNames.h"
#include "Planning/ContainerCheck.h"
#include "Planning/SonyMediaProfile.h"
#include "Planning/SoundDevice.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"

namespace {

// What only the files themselves tell.
struct Readings {
    QHash<QString, SonyClipMeta> sidecars;  // by their paths
    QHash<QString, LText> defects;          // by the paths of the clips
    // Read only from cards of the Sony families.
    std::optional<SonyMediaProfile::Info> profile;
    // Read only from cards of sound recorders.
    std::optional<QString> recorder;
};

bool isSony(CardFamily family) {
    return family == CardFamily::sonyXDCAM || family == CardFamily::sonyXAVCS;
}

// Gives what was read until then when the card stops answering.
Readings read(const QString& root, const ScanResult& scan, const CardListing& listing,
              std::chrono::duration<double> patience) {
    // Lock and results live together on the heap, and the reading function holds a share in them.
    // So it can still write there when the card answers late and read() has long returned.
    struct Shared {
        std::mutex lock;
        Readings readings;
    };
    const auto shared = std::make_shared<Shared>();
    callWhileAlive(patience, [=](Heartbeat& heart) {
        // Takes a pointer to the member, so one function serves both fields. The value is read
        // from the card before the call, and therefore outside the lock.
        const auto keep = [&](auto member, const auto& value) {
            const std::lock_guard guard(shared->lock);
            shared->readings.*member = value;
            heart.beat();
        };
        if (isSony(listing.family)) {
            QList<QString> paths;
            for (const ScannedFile& file : scan.files) paths << file.relativePath;
            keep(&Readings::profile, SonyMediaProfile::read(root, paths));
        }
        if (listing.family == CardFamily::sound) keep(&Readings::recorder, SoundDevice::read(root, scan));
        for (const ClipRef& clip : listing.clips) {
            const bool hasMeta = isSony(listing.family) && clip.sidecarPath;
            const auto meta = hasMeta ? SonyXML::parseFile(root + u'/' + *clip.sidecarPath) : std::nullopt;
            // A beat after each file shows that the card still answers. A card with many clips may
            // so take longer than the patience in total, as long as no single step does.
            heart.beat();
            const auto defect = ContainerCheck::problem(root + u'/' + clip.mediaPath);
            heart.beat();
            // Locked only after both files are read. Otherwise a card that hangs in the middle of
            // a read would also hold up the caller, who needs the same lock below.
            const std::lock_guard guard(shared->lock);
            if (meta) shared->readings.sidecars.insert(*clip.sidecarPath, *meta);
            if (defect) shared->readings.defects.insert(clip.mediaPath, *defect);
        }
    });
    // Reading may still be going on after the patience has run out, so the copy is made under the
    // lock.
    const std::lock_guard guard(shared->lock);
    return shared->readings;
}

Issue warning(IssueCode code, const LText& message, const std::optional<QString>& path = std::nullopt,
              bool requiresAck = false) {
    return Issue(Severity::warning, code, message, path, requiresAck);
}

// The first clip that names a model, a maker or a serial number decides for the card. The media
// profile only steps in for a model that no sidecar gave.
void readCamera(const Readings& readings, CardInfo& card) {
    QStringList serials;
    for (const ClipRef& clip : std::as_const(card.clips)) {
        if (!clip.meta) continue;
        if (!card.modelRaw) card.modelRaw = clip.meta->modelName;
        if (!card.manufacturer) card.manufacturer = clip.meta->manufacturer;
        if (clip.meta->serial) serials << *clip.meta->serial;
    }
    card.model = SonyModels::shortName(card.modelRaw);
    // Taken before the sorting, so it is the first clip's number and not the smallest. From 7002,
    // 7001, 7002 the card gets 7002, while the message lists "7001, 7002".
    if (!serials.isEmpty()) card.serial = serials.first();
    serials.removeDuplicates();
    serials.sort();
    if (serials.size() >= 2)
        card.issues << warning(
            "multiple-serials",
            text(u"Auf der Karte sind Clips von mehreren Kameras (%1)."_s,
                 u"The card holds clips from several cameras (%1)."_s, serials.join(u", "_s)));
    if (!isSony(card.family) || !readings.profile) return;
    card.systemId = readings.profile->systemId;
    // The system's identifier is kept either way, but a model from the sidecars is not replaced by
    // the profile's.
    if (card.modelRaw) return;
    card.modelRaw = readings.profile->modelRaw;
    card.model = SonyModels::shortName(card.modelRaw);
    if (!card.manufacturer) card.manufacturer = u"Sony"_s;
}

// Adds what the family alone tells, and leaves alone what the metadata has already given.
void fillIn(CardInfo& card) {
    const auto fill = [](std::optional<QString>& field, const QString& value) {
        if (!field) field = value;
    };
    switch (card.family) {
        case CardFamily::red:
            return fill(card.manufacturer, u"RED"_s);
        case CardFamily::arri:
            return fill(card.manufacturer, u"ARRI"_s);
        case CardFamily::braw:
            return fill(card.manufacturer, u"Blackmagic Design"_s);
        case CardFamily::gopro:
            return fill(card.model, u"GoPro"_s);
        case CardFamily::dji:
            return fill(card.model, u"DJI"_s);
        case CardFamily::sound:
            // Not a fill but a replacement: the recorder's name becomes the model, and when none
            // was read, the model is empty too.
            card.model = card.device;
            return;
        default:
            return;
    }
}

// The one single letter that stands in every name: "SC1_A_T1" and "SC2_A_T3" are camera A. In
// "DJI_20261220120001_0001_D", it tells the kind of clip.
std::optional<QString> commonLetter(const QList<ClipRef>& clips) {
    // Absent means that no clip has been seen yet, while an empty set means that the names have
    // nothing in common. Without this difference, the first intersection would empty everything.
    // {A} from "SC1_A_T1" and {A, B} from "SC2_A_B" leave A; two letters left over give no answer.
    std::optional<QSet<QString>> common;
    for (const ClipRef& clip : clips) {
        if (clip.name.startsWith(u"DJI_"_s, Qt::CaseInsensitive)) return std::nullopt;
        QSet<QString> letters;
        for (const QString& part : clip.name.split(u'_'))
            if (part.size() == 1 && part[0] >= u'A' && part[0] <= u'Z') letters.insert(part);
        common = common ? common->intersect(letters) : letters;
    }
    return common && common->size() == 1 ? std::optional(*common->begin()) : std::nullopt;
}

bool liesInDCIM(const QString& path) {
    // The slash in front lets a path that begins with "DCIM/" match, while "MYDCIM/" still does
    // not.
    return (u'/' + path).contains(u"/DCIM/"_s, Qt::CaseInsensitive);
}

// Cameras number whatever they record into DCIM in one series, photos and clips of every kind. So the number
// that one kind lacks may be another's. These are the last four digits of all names there.
QSet<qint64> sharedNumbers(const ScanResult& scan) {
    static const QRegularExpression lastFour(u"[0-9]{4}\\z"_s);
    QSet<qint64> numbers;
    for (const ScannedFile& file : scan.files) {
        const MediaType type = MediaTypes::ofFile(file.relativePath);
        if (!liesInDCIM(file.relativePath) || !(type.is(MediaUse::cardPhoto) || type.is(MediaUse::cardClip)))
            continue;
        const auto match = lastFour.match(QFileInfo(file.relativePath).completeBaseName());
        // "DJI_0007" gives 7; a name that ends in fewer than four digits gives nothing.
        if (match.hasMatch()) numbers.insert(match.captured().toInt());
    }
    return numbers;
}

void readNames(const CardListing& listing, const ScanResult& scan, CardInfo& card) {
    std::optional<ParsedClipName> first;
    QStringList rolls;
    QList<ClipRef> own, inDCIM, others;
    // Clips are sorted into the two groups before guests are skipped: a guest has no say in the
    // letter and the rolls, but its number still counts when gaps are looked for.
    for (const ClipRef& clip : std::as_const(card.clips)) {
        (liesInDCIM(clip.mediaPath) ? inDCIM : others) << clip;
        if (listing.guests.contains(clip.mediaPath)) continue;  // says nothing about the card's own camera
        own << clip;
        const auto parsed = ClipNames::parse(clip.name);
        if (!parsed) continue;
        if (!first) first = parsed;
        rolls << parsed->roll();
    }
    if (first) {
        card.letterFromNames = first->letter;
        card.rollFromNames = first->roll();
    } else if (!card.letterFromNames && listing.isFromCamera) {
        // A lone letter in a name means little by itself, so it is used only on a card that a
        // camera has surely written, and only if the folders gave no letter.
        card.letterFromNames = commonLetter(own);
    }
    rolls.removeDuplicates();
    rolls.sort();
    if (rolls.size() >= 2)
        card.issues << Issue(Severity::info, "multiple-rolls",
                             text(u"Die Clips tragen mehrere Rollennummern: %1."_s,
                                  u"Clips carry several roll numbers: %1."_s, rolls.join(u", "_s)));
    card.clipNumberGaps = ClipNames::gaps(others);
    // Suppose the clips in DCIM are 1 and 4, so 2 and 3 are missing. If a photo there ends in
    // 0002, only 3 remains. The scan is searched for such numbers only when there is a gap at all.
    if (QList<qint64> gaps = ClipNames::gaps(inDCIM); !gaps.isEmpty()) {
        const QSet<qint64> taken = sharedNumbers(scan);
        // sharedNumbers() keeps four digits, so a longer number is cut down to the same length:
        // 10003 is looked up as 3.
        gaps.removeIf([&](qint64 number) { return taken.contains(number % 10'000); });
        card.clipNumberGaps << gaps;
        // The gaps of the two groups were put one after the other, and the message needs them in
        // order.
        std::ranges::sort(card.clipNumberGaps);
    }
    if (!card.clipNumberGaps.isEmpty())
        card.issues << warning(
            "clip-gap",
            text(u"Lücke in der Clipnummerierung: %1 fehlen."_s, u"Gap in clip numbering: %1 missing."_s,
                 ClipNames::describe(card.clipNumberGaps)),
            std::nullopt, true);
}

// A camera that loses its power leaves a clip or a photo without a size. Its pictures are still on the card,
// for as long as nobody formats it.
void findEmptyFiles(const CardListing& listing, const ScanResult& scan, CardInfo& card) {
    for (const ScannedFile& file : scan.files) {
        const QString& path = file.relativePath;
        // Sony's markers are empty by design and hidden files are none of the user's recordings,
        // so neither is reported.
        if (file.size > 0 || Paths::name(path).startsWith(u'.') || CardInspector::isEmptyMarker(path))
            continue;
        const MediaType type = MediaTypes::ofFile(path);
        // Outside of DCIM, it may be the preview of a clip.
        const bool isPhoto = type.is(MediaUse::cardPhoto) && liesInDCIM(path);
        // An empty clip must be acknowledged. An empty double is only worth a note, since it is
        // not the recording itself.
        if (type.is(MediaUse::cardClip) && !listing.doubles.contains(path))
            card.issues << warning(
                "zero-byte", text(u"Leerer Clip (0 Byte): %1"_s, u"Empty clip (zero bytes): %1"_s, path),
                path, true);
        else
            card.issues << Issue(isPhoto ? Severity::warning : Severity::info, "zero-byte-file",
                                 text(u"Leere Datei (0 Byte): %1"_s, u"Empty file (zero bytes): %1"_s, path),
                                 path, isPhoto);
    }
}

void findIncompleteClips(const ScanResult& scan, const Readings& readings, CardInfo& card) {
    // These are known by their file type alone, so they are found even if the card fell silent
    // before anything was read.
    for (const ScannedFile& file : scan.files) {
        if (MediaTypes::ofFile(file.relativePath).is(MediaUse::unfinished))
            card.issues << warning(
                "incomplete-clip",
                text(
                    u"Unfertige Aufnahme gefunden (%1). In der Kamera wiederherstellen und die Karte erneut kopieren."_s,
                    u"Unfinished recording found (%1). Restore it in the camera and copy the card again."_s,
                    file.relativePath),
                file.relativePath, true);
    }
    // Only clips that were reached before the card fell silent can have an entry. No entry means
    // that nothing was found, not that the clip is complete.
    for (const ClipRef& clip : std::as_const(card.clips)) {
        const auto defect = readings.defects.constFind(clip.mediaPath);
        if (defect != readings.defects.constEnd())
            card.issues << warning(
                "incomplete-clip",
                text(
                    u"Clip %1 ist unvollständig (%2). In der Kamera wiederherstellen und die Karte erneut kopieren."_s,
                    u"Clip %1 is incomplete (%2). Restore it in the camera and copy the card again."_s,
                    clip.name, *defect),
                clip.mediaPath, true);
    }
}

}  // namespace

CardInfo CardInspector::inspect(const QString& root, const ScanResult& scan,
                                std::chrono::duration<double> patience) {
    // Needs only the scan. Its family decides what read() looks for, and its clips tell which
    // files are opened.
    const CardListing listing(scan);
    const Readings readings = read(root, scan, listing, patience);

    CardInfo card;
    card.root = root;
    card.family = listing.family;
    card.confident = listing.confident;
    card.letterFromNames = listing.letter;
    card.rollFromNames = listing.roll;
    // A recorder's name comes from its files, a camera's from the names in the listing.
    card.device = listing.family == CardFamily::sound ? readings.recorder : listing.device;
    card.clips = listing.clips;
    card.issues = listing.issues;
    for (ClipRef& clip : card.clips) {
        const auto meta = readings.sidecars.constFind(clip.sidecarPath.value_or(QString()));
        if (meta == readings.sidecars.constEnd()) continue;
        clip.meta = *meta;
        // The folders look like those of other Sony cards; only the codec in the metadata tells
        // the difference. One such clip is enough to change the family of the whole card.
        if (meta->videoCodec && meta->videoCodec->contains(u"OCN", Qt::CaseInsensitive))
            card.family = CardFamily::sonyVeniceXOCN;
    }
    // Set only now, because the sidecars may just have changed the family.
    card.kind = kind(card.family);

    readCamera(readings, card);
    fillIn(card);
    readNames(listing, scan, card);
    findEmptyFiles(listing, scan, card);
    findIncompleteClips(scan, readings, card);
    if (card.family == CardFamily::unknown)
        card.issues << Issue(Severity::info, "unknown-card",
                             text(u"Kartentyp nicht erkannt. Die Karte wird trotzdem vollständig kopiert."_s,
                                  u"Card type not recognized. The card is still copied completely."_s));
    return card;
}

// The two full names count in any folder, other .ind files only below PRIVATE/SONY at the top of
// the card: "PRIVATE/SONY/X.IND" is a marker, "DCIM/X.IND" is not.
bool CardInspector::isEmptyMarker(const QString& relativePath) {
    const QString name = Paths::name(relativePath).toLower();
    return name == u"sonycard.ind" || name == u"discmeta.xml.ind" ||
           (name.endsWith(u".ind"_s) && relativePath.startsWith(u"PRIVATE/SONY/"_s, Qt::CaseInsensitive));
}
