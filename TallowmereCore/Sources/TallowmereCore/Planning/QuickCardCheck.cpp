/*
 * Judges a volume in stages, the cheap ones first: names at the top, then hash lists, then a walk
 * through the tree that ends after a limited number of entries. The first stage that is sure gives
 * the answer. The timed variant runs the same check through one probe shared by all callers and
 * turns silence into `none`.
 */
#include "Planning/QuickCardCheck.h"

#include <QFile>
#include <QSet>
#include <filesystem>

#include "Cards/MediaTypes.h"
#include "Files/AppLog.h"
#include "MHL/OwnCopies.h"
#include "Platform/Mounts.h"
#include "Support/TimedProbe.h"

namespace {

constexpr int mostEntries = 400;

}  // namespace

bool isCardMarker(const QString& name) {
    // The comparison is case-sensitive, hence both CLIP and Clip.
    static const QSet<QString> names{u"DCIM"_s,   u"PRIVATE"_s, u"XDROOT"_s,   u"CLIP"_s, u"Clip"_s,
                                     u"M4ROOT"_s, u"SONY"_s,    u"CONTENTS"_s, u"ARRI"_s, u"SOUNDDEV"_s};
    return names.contains(name);
}

QString volumeKey(const QString& folder) {
    const auto mount = Mounts::holding(folder);
    // With the device numbers in front, such as "1:20 /Volumes/A", another device at the same path
    // gets another key. Where no mount is found, the path alone has to do.
    return mount ? u"%1:%2 "_s.arg(mount->major).arg(mount->minor) + folder : folder;
}

CardAnswer quickCardCheck(const QString& folder, bool markersOnly) {
    namespace fs = std::filesystem;
    const fs::path root = QFile::encodeName(folder).toStdString();
    const auto nameOf = [](const fs::directory_entry& entry) {
        return QFile::decodeName(entry.path().filename().c_str());
    };

    std::error_code error;
    bool hasLists = false;
    // These overloads report through `error` instead of throwing. A marker wins at once, even if a
    // hash list was seen before it.
    for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error)) {
        const QString name = nameOf(*entry);
        if (isCardMarker(name)) return CardAnswer::card;
        hasLists |= name == "ascmhl"_L1;
    }
    if (error) return CardAnswer::none;
    // Cameras write hash lists, and so do tools that seal a whole backup drive.
    if (hasLists) return OwnCopies::areOn(folder) ? CardAnswer::noCard : CardAnswer::card;
    if (markersOnly) return CardAnswer::noCard;

    // In the order in which the file system delivers them: nothing is listed that is not looked at.
    constexpr auto options = fs::directory_options::skip_permission_denied;
    const auto judge = [&](const QString& sign) {
        return OwnCopies::areOn(folder, sign) ? CardAnswer::noCard : CardAnswer::card;
    };
    QString photo;
    bool isCollection = false;
    int seen = 0;
    for (fs::recursive_directory_iterator entry(root, options, error), end;
         !error && entry != end && seen < mostEntries; entry.increment(error)) {
        const QString name = nameOf(*entry);
        std::error_code gone;  // a link may lead nowhere
        const bool isFolder = entry->is_directory(gone);
        // Hidden entries and hand-overs are passed over with all they contain, and they don't use
        // up the 400.
        if (name.startsWith(u'.') ||
            (isFolder && OwnCopies::isHandover(QFile::decodeName(entry->path().c_str())))) {
            entry.disable_recursion_pending();
            continue;
        }
        const MediaType type = MediaTypes::ofFile(name);
        const bool isSign = type.is(MediaUse::cardSign);
        if (isSign && !type.is(MediaUse::cardPhoto)) return judge(QFile::decodeName(entry->path().c_str()));
        // A photo is only remembered, since a clip later in the walk outweighs it. Any other card
        // sign has already ended the walk above.
        if (isSign && photo.isEmpty()) photo = QFile::decodeName(entry->path().c_str());
        isCollection |= type.is(MediaUse::cardClip);
        ++seen;
    }
    if (isCollection) return CardAnswer::collection;
    if (!photo.isEmpty()) return judge(photo);
    // An error ends the walk, but what was found before it still counts. Only a walk that broke
    // off without a finding gives `none`.
    return error ? CardAnswer::none : CardAnswer::noCard;
}

CardAnswer quickCardCheckWithTimeout(const QString& folder, bool markersOnly,
                                     std::chrono::duration<double> limit) {
    // Screens ask every few seconds: a volume that is stuck is left alone until it answers.
    static TimedProbe<CardAnswer> probe(memoryOfSilence);
    return probe
        .ask(
            volumeKey(folder), limit, [=] { return std::optional(quickCardCheck(folder, markersOnly)); },
            [&] { AppLog::write(u"%1 does not answer, ignored"_s.arg(folder)); })
        .value_or(CardAnswer::none);
}
