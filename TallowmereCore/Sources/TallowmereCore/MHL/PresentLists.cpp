/*
 * Reads the hash lists of a roll folder once, in the constructor, and answers later questions from
 * memory; only areReferredTo goes back to the disk. Lists of the chain file are kept apart from
 * strays, those that the chain does not name. A list that cannot be read is logged and left out,
 * so one broken file does not stop the rest.
 */
#include "MHL/PresentLists.h"

#include "Files/AppLog.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

// The number at the beginning of a list's name.
qint64 numberOf(const QString& list) {
    // "0012_A001.mhl" gives 12. A name without leading digits gives 0, as does a number too large
    // for 64 bits, and so sorts to the front.
    qsizetype digits = 0;
    while (digits < list.size() && list[digits] >= u'0' && list[digits] <= u'9') ++digits;
    return QStringView(list).left(digits).toLongLong();
}

std::optional<MHLGeneration> readList(const QString& folder, const QString& name, qint64 sequence) {
    const auto file = MHLChain::file(folder, name);
    if (!file) return std::nullopt;
    try {
        return MHLReader::read(*file, sequence);
    } catch (const TMError& error) {
        AppLog::write(u"hash list %1 left out: %2"_s.arg(*file, error.description()));
        return std::nullopt;
    }
}

}  // namespace

PresentLists::PresentLists(const QString& root, const QStringList& ofSource,
                           const std::function<void()>& onList)
    : root(root) {
    const QString folder = MHLLocation::folder(root);
    names = MHLChain::looseLists(folder);
    // Stable, so lists with the same number keep the order in which they were found.
    std::stable_sort(names.begin(), names.end(),
                     [](const QString& a, const QString& b) { return numberOf(a) < numberOf(b); });

    QMap<QString, MHLGeneration> lists;
    const auto read = [&](const QString& name, qint64 sequence) {
        // Called before the reading, so lists that turn out to be unreadable count as well.
        if (onList) onList();
        if (const auto list = readList(folder, name, sequence)) lists.insert(name, *list);
    };
    const QList<MHLChain::Entry> chain = MHLChain::load(folder).inOrder();
    QList<MHLGeneration> chained, strays;
    for (const MHLChain::Entry& entry : chain) {
        read(entry.path, entry.sequence);
        if (lists.contains(entry.path)) chained << lists[entry.path];
    }
    for (const QString& name : std::as_const(names)) {
        const bool isStray =
            std::ranges::none_of(chain, [&](const MHLChain::Entry& entry) { return entry.path == name; });
        if (isStray) {
            read(name, numberOf(name));
            if (lists.contains(name)) strays << lists[name];
            // Without any chain entries the strays are the history itself, not leftovers. Lists
            // that the source has too were brought along and do not count either.
            isLittered |= !chain.isEmpty() && !ofSource.contains(name);
        }
        if (ofSource.contains(name)) continue;
        // Goes through the lists in the order of their numbers, and an entry that is there already
        // is not replaced. That makes it the first one for its path. An unreadable list gives no
        // files here.
        for (const MHLFileEntry& file : lists.value(name).files)
            if (const QString key = MHLReader::key(file.path); !firstOnes.contains(key))
                firstOnes.insert(key, file);
    }
    for (const MHLGeneration& list : std::as_const(lists)) patterns << list.ignorePatterns;
    patterns.removeDuplicates();
    // Without a chain the strays take its place, so a folder that has only loose lists still has
    // expectations.
    ofChain = MHLReader::expectedHashes(chain.isEmpty() ? strays : chained);
    all = MHLReader::expectedHashes(strays + chained);
}

std::optional<MHLFileEntry> PresentLists::first(const QString& path) const {
    const auto entry = firstOnes.constFind(MHLReader::key(path));
    return entry == firstOnes.constEnd() ? std::nullopt : std::optional(*entry);
}

// Climbs from the folder above the root up to the mount point, and looks in the "ascmhl" folder of
// each. References are compared by file name alone, not by their path.
bool PresentLists::areReferredTo() const {
    const auto mount = Mounts::holding(root);
    const QString drive = mount ? mount->mountPoint : u"/"_s;
    for (QString above = root; above != drive && above.size() > 1;) {
        above = Paths::parent(above);
        const QString folder = Paths::child(above, u"ascmhl"_s);
        for (const QString& name : MHLChain::looseLists(folder)) {
            // Only the references are used, so the number does not matter.
            const auto list = readList(folder, name, 0);
            if (list && std::ranges::any_of(list->references, [&](const QString& reference) {
                    return names.contains(Paths::name(reference));
                }))
                return true;
        }
    }
    return false;
}
